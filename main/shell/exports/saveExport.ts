import { platform } from '../../../platform';
import type { ChannelReply, ChannelRequest } from '../../../shared/contracts';
import type { TextKey } from '../../../shared/translations';
import { atomicWriteFile } from '../../core/files';
import { getSettings } from '../../core/settings';
import { cut } from '../../store/foundations';
import { tMain } from '../i18n';

type SavedFile = ChannelReply<'session:exportWord'>;

const MAX_NAME = 120;
/** Disks take 255; the ending and the one of an unfinished file come on top. */
const MAX_NAME_BYTES = 200;

export async function exportWordDoc({
  markdown,
  title,
  suggestedName,
}: ChannelRequest<'session:exportWord'>): Promise<SavedFile> {
  return saveAs({
    name: sanitizeFilename(suggestedName || title),
    extension: 'docx',
    titleKey: 'dialog.saveWordTitle',
    filterKey: 'dialog.wordDocumentFilter',
    content: async () => {
      // The writer takes a moment to load, and few sessions need it.
      const { wordDocument } = await import('./wordDocument');
      return wordDocument(markdown, (await getSettings()).wordHeadingColor);
    },
  });
}

export async function exportIcsFile({
  ics,
  suggestedName,
}: ChannelRequest<'session:exportIcs'>): Promise<SavedFile> {
  return saveAs({
    name: sanitizeFilename(suggestedName || 'deadline'),
    extension: 'ics',
    titleKey: 'dialog.saveIcsTitle',
    filterKey: 'dialog.icsFilter',
    content: () => ics,
  });
}

/** Asks where, writes the file whole, and opens it with the program that the system has for it. */
async function saveAs(file: {
  name: string;
  extension: string;
  titleKey: TextKey;
  filterKey: TextKey;
  content: () => string | Buffer | Promise<Buffer>;
}): Promise<SavedFile> {
  const path = await platform.dialogs.save({
    title: tMain(file.titleKey),
    defaultName: `${file.name}.${file.extension}`,
    filters: [{ name: tMain(file.filterKey), extensions: [file.extension] }],
  });
  if (!path) return { saved: false };
  await atomicWriteFile(path, await file.content());
  platform.system.openPath(path).catch(() => {});
  return { saved: true, path };
}

/** Without what some system refuses in a file's name. `otherwise` when nothing is left. */
export function sanitizeFilename(
  name: string,
  otherwise = 'meeting-minutes',
  longest = MAX_NAME,
): string {
  const allowed = name
    .replace(/[/\\:*?"<>|]/g, '-')
    .replace(/\s+/g, ' ')
    .trim();
  let kept = cut(allowed, longest);
  while (Buffer.byteLength(kept) > MAX_NAME_BYTES) kept = cut(kept, kept.length - 1);
  return kept.trimEnd() || otherwise;
}
