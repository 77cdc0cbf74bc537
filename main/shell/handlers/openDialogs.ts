import { platform } from '../../../platform';
import type { TextKey } from '../../../shared/translations';
import { registerHandler } from '../../core/ipc';
import { MEDIA_EXTENSIONS } from '../../recording/importMedia';
import { tMain } from '../i18n';

/** The dialogs in which the user chooses one file to bring in. */
export function registerOpenDialogHandlers(): void {
  registerHandler('dialog:openMedia', () =>
    chooseFile('dialog.importRecordingTitle', 'dialog.audioVideoFilter', MEDIA_EXTENSIONS),
  );
  registerHandler('dialog:openDocument', () =>
    chooseFile('dialog.importDocumentTitle', 'dialog.documentFilter', [
      'pdf',
      'txt',
      'md',
      'markdown',
    ]),
  );
  registerHandler('dialog:openAnkiDeck', () =>
    chooseFile('dialog.importAnkiTitle', 'dialog.ankiFilter', ['apkg']),
  );
  registerHandler('dialog:openLesson', ({ kind }) =>
    chooseFile(
      'dialog.importLessonTitle',
      'dialog.lessonFilter',
      ['brivana', 'zip'],
      kind ?? (process.platform === 'darwin' ? 'file-or-folder' : 'file'),
    ),
  );
}

async function chooseFile(
  titleKey: TextKey,
  filterKey: TextKey,
  extensions: string[],
  kind: 'file' | 'folder' | 'file-or-folder' = 'file',
) {
  const filePath = await platform.dialogs.open({
    title: tMain(titleKey),
    kind,
    filters: [{ name: tMain(filterKey), extensions }],
  });
  return { filePath };
}
