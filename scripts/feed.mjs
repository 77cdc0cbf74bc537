import { execFileSync } from 'node:child_process';
import { createHash, createPrivateKey, sign } from 'node:crypto';
import { createReadStream, readFileSync, statSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { runnerImport } from 'vite';

// `node scripts/feed.mjs out/orbelo_1.2.0_amd64.deb "What is new"` writes the feed file beside the package.

/**
 * Describes a built Debian package for the update client, signed with the maker's private key (PEM) when
 * ORBELO_UPDATE_PRIVATE_KEY_FILE names it; installed programs refuse an unsigned one. Both editions' feeds
 * have the same name, so each edition's packages lie in a folder of their own. Answers the feed's path.
 */
export async function writeFeed(packagePath, notes) {
  const { UpdateFeed, signedText, feedFileName } = await updateFeedModule();
  const [name, version, architecture] = ['Package', 'Version', 'Architecture'].map((field) =>
    execFileSync('dpkg-deb', ['--field', packagePath, field], { encoding: 'utf8' }).trim(),
  );
  const facts = {
    version,
    file: basename(packagePath),
    size: statSync(packagePath).size,
    sha512: await digestOf(packagePath),
  };
  const feed = UpdateFeed.parse({
    ...facts,
    releaseDate: new Date().toISOString(),
    notes,
    signature: signatureOf(signedText(name === 'orbelo-legal' ? 'legal' : 'orbelo', facts)),
  });
  const path = join(dirname(packagePath), feedFileName(architecture));
  writeFileSync(path, `${JSON.stringify(feed, null, 2)}\n`);
  return path;
}

/** The feed's shape stands in TypeScript, for the client too. */
async function updateFeedModule() {
  const path = fileURLToPath(new URL('../shared/updateFeed.ts', import.meta.url));
  const { module } = await runnerImport(path, { configFile: false, logLevel: 'error' });
  return module;
}

async function digestOf(path) {
  const hash = createHash('sha512');
  for await (const block of createReadStream(path)) hash.update(block);
  return hash.digest('hex');
}

function signatureOf(text) {
  const keyFile = process.env.ORBELO_UPDATE_PRIVATE_KEY_FILE;
  if (!keyFile) return '';
  return sign(null, Buffer.from(text), createPrivateKey(readFileSync(keyFile))).toString('base64');
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const [packagePath, notes] = process.argv.slice(2);
  if (!packagePath) throw new Error('usage: node scripts/feed.mjs PACKAGE.deb [NOTES]');
  console.log(await writeFeed(packagePath, notes));
}
