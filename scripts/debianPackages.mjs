import { execFile, execFileSync } from 'node:child_process';
import {
  chmodSync,
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { nodeFileTrace } from '@vercel/nft';
import sharp from 'sharp';
import { build, runnerImport } from 'vite';
import {
  controlFile,
  copyrightFile,
  desktopEntry,
  fileTypes,
  launcher,
  removalScript,
  updateQuestion,
} from './debianFiles.mjs';
import { writeFeed } from './feed.mjs';

const ROOT = fileURLToPath(new URL('..', import.meta.url));
const ICON_SIZES = [16, 24, 32, 48, 64, 128, 256, 512];
/** The reader of PDF files finds these by their path, so no import leads there. */
const FOUND_BY_PATH = ['package.json', 'cmaps', 'legacy/build/pdf.worker.mjs'].map((path) =>
  join('node_modules/pdfjs-dist', path),
);
const SPEECH_LICENSE = 'node_modules/nodejs-whisper/cpp/whisper.cpp/LICENSE';
const NODE_LICENSE = [
  join(dirname(process.execPath), '../LICENSE'),
  '/usr/share/doc/nodejs/LICENSE',
  '/usr/share/doc/nodejs/copyright',
].find(existsSync);
const OTHER_PROCESSOR = process.arch === 'x64' ? 'arm64' : 'x64';
const FOR_OTHER_COMPUTERS = new RegExp(
  `\\.(dll|dylib|exe)$|musl|macos|linux-${OTHER_PROCESSOR}\\b`,
);

/** Puts them where the update service has them: `out/` for the main edition, a folder in it for another. */
export async function makePackages(editions) {
  if (!NODE_LICENSE)
    throw new Error(`No license lies beside ${process.execPath}, which goes along`);
  process.chdir(ROOT);
  process.env.NODE_ENV = 'production'; // else reading the settings makes it a build for developers
  // Times in a package are those of the last change, so that the same sources make the same package.
  process.env.SOURCE_DATE_EPOCH ??= timeOfLastChange();
  const work = join(ROOT, 'out/work'); // in here, the npm packages are found from it
  rmSync(work, { recursive: true, force: true });
  mkdirSync(work, { recursive: true });
  try {
    const builds = [];
    for (const edition of editions) builds.push(await buildEdition(edition, join(work, edition)));
    const files = await neededFiles(builds);
    const libraries = neededLibraries(files, work);
    await Promise.all(builds.map((built) => pack({ ...built, files, libraries })));
  } finally {
    rmSync(work, { recursive: true, force: true });
  }
}

/** In seconds. A source archive comes without Git, and its files have the time of the last commit. */
function timeOfLastChange() {
  try {
    return output('git', ['log', '-1', '--format=%ct']);
  } catch {
    return String(Math.floor(statSync('package.json').mtimeMs / 1000));
  }
}

/** Leaves `dist/` to the developer's own starts. */
async function buildEdition(edition, stage) {
  process.env.ORBELO_EDITION = edition;
  const settings = await buildSettings();
  const name = edition === 'orbelo' ? 'orbelo' : `orbelo-${edition}`;
  const program = join(stage, 'usr/lib', name);
  const buildPart = (part, folder, license = false) =>
    build({
      configFile: `vite.${part}.config.ts`,
      logLevel: 'error',
      build: { outDir: join(program, 'dist', folder), sourcemap: false, license },
    });
  await buildPart('renderer', 'renderer', { fileName: 'licenses.md' });
  await buildPart('schemas', 'bridge');
  await buildPart('bridge', 'bridge');
  await buildPart('main', 'main');
  return { ...settings, edition, name, stage, program };
}

async function buildSettings() {
  const load = async (path, define) => {
    const options = { configFile: false, logLevel: 'error', define };
    return (await runnerImport(join(ROOT, path), options)).module;
  };
  const constants = (await load('scripts/buildConstants.ts')).buildConstants();
  const { currentCapabilities, editionLabel } = await load('shared/editions.ts', constants);
  const { BRAND, BUILD } = await load('shared/build.ts', constants);
  return {
    version: BUILD.version,
    label: editionLabel(BUILD.edition),
    schemes: currentCapabilities().shareLinks ? ['brivana'] : [],
    brand: BRAND,
  };
}

/** Of the npm packages only what the main process loads: those of the windows are built into their page. */
async function neededFiles(builds) {
  const scripts = builds.flatMap(({ program }) => {
    const main = join(program, 'dist/main');
    return readdirSync(main).map((name) => join(main, name));
  });
  const { fileList } = await nodeFileTrace(scripts.filter((path) => path.endsWith('.js')));
  const packages = [...fileList].filter((file) => file.startsWith('node_modules/'));
  const licenses = packages
    .filter((file) => basename(file) === 'package.json')
    .flatMap((file) => licensesIn(dirname(file)));
  return [
    ...packages,
    ...licenses,
    SPEECH_LICENSE,
    ...FOUND_BY_PATH,
    'resources',
    'build/icon.png',
  ].filter((file) => !FOR_OTHER_COMPUTERS.test(file));
}

function licensesIn(folder) {
  const names = readdirSync(folder).filter((name) => /^(licen[cs]e|copying|notice)/i.test(name));
  return names.map((name) => join(folder, name));
}

/** Which Debian packages hold the libraries that the programs in the package are linked with. */
function neededLibraries(files, work) {
  const speech = readdirSync('resources/whisper/bin', { recursive: true });
  const programs = [...files, ...speech.map((name) => join('resources/whisper/bin', name))]
    .filter((file) => /\.node$|\.so(\.|$)|whisper-cli$/.test(file))
    .concat(process.execPath);
  const paths = programs.map((file) => resolve(file));
  mkdirSync(join(work, 'debian'));
  writeFileSync(
    join(work, 'debian/control'),
    'Source: orbelo\n\nPackage: orbelo\nArchitecture: any\n',
  );
  const own = paths.map((path) => `-l${dirname(path)}`);
  const said = output('dpkg-shlibdeps', ['-O', '--ignore-missing-info', ...own, ...paths], work);
  return said.replace('shlibs:Depends=', '');
}

async function pack({ edition, name, stage, program, files, ...about }) {
  const write = (path, content) => {
    mkdirSync(dirname(join(stage, path)), { recursive: true });
    writeFileSync(join(stage, path), content);
    if (String(content).startsWith('#!')) chmodSync(join(stage, path), 0o755);
  };
  for (const file of files) cpSync(file, join(program, file), { recursive: true });
  cpSync(process.execPath, join(program, 'node'));
  cpSync(NODE_LICENSE, join(program, 'node.license'));
  const { version } = about;
  writeFileSync(join(program, 'package.json'), JSON.stringify({ name, version, type: 'module' }));
  writeFileSync(join(program, 'packaged'), '');

  write(`usr/bin/${name}`, launcher(name));
  // Where both editions are, lessons open in the one whose entry comes first by its name: the main one.
  const entry = `${name.replace('-', '_')}.desktop`;
  write(`usr/share/applications/${entry}`, desktopEntry(name, about));
  write(`usr/share/mime/packages/${name}.xml`, fileTypes(name));
  write(`usr/share/polkit-1/actions/${name}.policy`, updateQuestion(name, about));
  write(`usr/share/doc/${name}/copyright`, copyrightFile(name, about));
  for (const size of ICON_SIZES) {
    const icon = await sharp('build/icon.png').resize(size).png().toBuffer();
    write(`usr/share/icons/hicolor/${size}x${size}/apps/${name}.png`, icon);
  }
  const architecture = output('dpkg', ['--print-architecture']);
  const kilobytes = Math.ceil(sizeOf(stage) / 1024);
  write('DEBIAN/control', controlFile(name, { ...about, architecture, kilobytes }));
  write('DEBIAN/prerm', removalScript(name));
  settle(stage);

  const folder = join('out', edition === 'orbelo' ? '' : edition);
  mkdirSync(folder, { recursive: true });
  const target = join(folder, `${name}_${version}_${architecture}.deb`);
  // Ten times faster than the usual compression, for a quarter more bytes.
  const how = ['--root-owner-group', '-Zzstd', '-z9'];
  await promisify(execFile)('dpkg-deb', [...how, '--build', stage, target]);
  console.log(`${target}  ${Math.round(statSync(target).size / 1e6)} MB`);
  await writeFeed(target);
}

function sizeOf(folder) {
  const paths = readdirSync(folder, { recursive: true });
  return paths.reduce((sum, path) => sum + statSync(join(folder, path)).size, 0);
}

/** Neither who builds it nor when makes a difference to the package. */
function settle(folder) {
  const time = Number(process.env.SOURCE_DATE_EPOCH);
  for (const path of ['', ...readdirSync(folder, { recursive: true })]) {
    const full = join(folder, path);
    chmodSync(full, statSync(full).mode & 0o100 ? 0o755 : 0o644);
    utimesSync(full, time, time);
  }
}

/** What the program says beside that is shown only when it fails. */
function output(program, args, cwd) {
  return execFileSync(program, args, { cwd, encoding: 'utf8', stdio: 'pipe' }).trim();
}
