import { platform } from '../platform';

/** A program of its own that only shows dialogs, one after another, and writes down each answer. */
const { app, dialogs, windows } = platform;
const folder = process.argv[2]!;

await app.start();
const window = windows.open({ query: {}, width: 900, height: 700 });
await new Promise<void>((resolve) => window.on('ready-to-show', resolve));

const filters = [{ name: 'Word', extensions: ['docx'] }];
const answers = [
  await dialogs.save({ title: 'Save it', defaultName: `${folder}/old.docx`, filters }, window),
  await dialogs.save({ defaultName: 'never' }, window),
  await dialogs.open({ title: 'Pick one', kind: 'folder' }, window),
  await dialogs.open({ kind: 'file', filters }, window),
];
console.error(`answers ${JSON.stringify(answers)}`);
