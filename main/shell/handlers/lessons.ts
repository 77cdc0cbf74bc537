import { platform } from '../../../platform';
import { fetchAndImportLesson, flushPendingLessons } from '../../cloud/sharing/incoming';
import { listShares, revokeShare, shareLesson } from '../../cloud/sharing/shares';
import { done, emitEvent, registerHandler } from '../../core/ipc';
import { readSession } from '../../store/sessions';
import { exportLesson } from '../../study/lessons/exportLesson';
import { importLesson } from '../../study/lessons/importLesson';
import { sanitizeFilename } from '../exports/saveExport';
import { currentMainLanguage, tMain } from '../i18n';

const LONGEST_NAME = 80;

/** Lessons that go to other users, and come from them. */
export function registerLessonHandlers(): void {
  registerHandler('lesson:export', async ({ sessionId }) => {
    const { title } = await readSession(sessionId);
    const path = await platform.dialogs.save({
      title: tMain('dialog.exportLessonTitle'),
      defaultName: `${sanitizeFilename(title, 'lesson', LONGEST_NAME)}.brivana`,
      filters: [{ name: tMain('dialog.lessonFilter'), extensions: ['brivana'] }],
    });
    if (!path) return { cancelled: true };
    const saved = await exportLesson(sessionId, path);
    platform.system.revealPath(path).catch(() => {});
    return saved;
  });
  registerHandler('lesson:import', ({ path, ...options }) => importLesson(path, options));

  registerHandler('share:create', (request) =>
    shareLesson(request, currentMainLanguage(), (progress) =>
      emitEvent('share:progress', { sessionId: request.sessionId, ...progress }),
    ),
  );
  registerHandler('share:list', async () => ({ shares: await listShares() }));
  registerHandler('share:revoke', async ({ shareId }) => {
    await revokeShare(shareId);
    return done;
  });

  registerHandler('share:pending', () => ({ pending: flushPendingLessons() }));
  registerHandler('share:fetch', fetchAndImportLesson);
}
