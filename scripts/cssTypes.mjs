import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { preprocessCSS, resolveConfig } from 'vite';

// Tells the type check which classes each CSS module has, so that a wrong name fails it. The types lie
// in a folder of their own, which `rootDirs` in tsconfig.base.json lays over the sources.

const FOLDER = 'node_modules/.cache/css-types';

const config = await resolveConfig({ configFile: 'vite.renderer.config.ts' }, 'build');
rmSync(FOLDER, { recursive: true, force: true });
for (const name of readdirSync('renderer', { recursive: true })) {
  if (!name.endsWith('.module.css')) continue;
  const file = join('renderer', name);
  const { modules = {} } = await preprocessCSS(
    readFileSync(file, 'utf8'),
    join(process.cwd(), file),
    config,
  );
  const classes = Object.keys(modules).map(
    (local) => `  readonly ${JSON.stringify(local)}: string;\n`,
  );
  const types = join(FOLDER, `${file}.d.ts`);
  mkdirSync(dirname(types), { recursive: true });
  writeFileSync(types, `declare const styles: {\n${classes.join('')}};\nexport default styles;\n`);
}
