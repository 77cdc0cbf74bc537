/**
 * What keeps the program from starting, in one sentence: it is all that the user gets to see. The
 * browser has no codes for it, only words, and those of the file system say the same.
 */
export function folderFault(folder: string, words: string): string {
  const reason = FOLDER_FAULTS.find(([said]) => said.test(words))?.[1] ?? words;
  return `Orbelo cannot use its folder ${folder}: ${reason}.`;
}

const FOLDER_FAULTS: [RegExp, string][] = [
  [/no space|quota|is full/i, 'the disk is full'],
  [/read-?only/i, 'it is read-only'],
  [/permission|not permitted|unable to open/i, 'it may not be written to'],
];

export function browserFault(profile: string, words: string): string {
  if (/no usable sandbox/i.test(words))
    return 'Orbelo cannot show its window: the sandbox of the browser does not work here. Install the package chromium-sandbox, or allow user namespaces.';
  if (/platform failed to initialize|missing X server/i.test(words))
    return `Orbelo cannot show its window: there is no screen${named(process.env.DISPLAY)}.`;
  const refused = /SingletonLock: (.*)/.exec(words)?.[1];
  if (refused) return folderFault(profile, refused);
  return `Orbelo cannot show its window: the browser has ended.\n${words}`;
}

function named(display?: string): string {
  return display ? ` ${display}` : '';
}
