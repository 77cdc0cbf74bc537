import { done, registerHandler } from '../../core/ipc';
import {
  addDecision,
  addTask,
  deleteDecision,
  deleteTask,
  updateDecision,
  updateSummary,
  updateTask,
  updateUtterance,
} from '../../store/itemEdits';
import {
  addVideoNote,
  listVideoNotes,
  readNotes,
  removeVideoNote,
  updateVideoNote,
  writeNotes,
} from '../../store/notes';

export function registerSessionItemHandlers(): void {
  registerHandler('transcript:updateUtterance', async ({ sessionId, utteranceId, text }) => {
    await updateUtterance(sessionId, utteranceId, text);
    return done;
  });
  registerHandler('summary:update', async ({ sessionId, text }) => {
    await updateSummary(sessionId, text);
    return done;
  });

  registerHandler('tasks:add', async ({ sessionId, ...task }) => {
    await addTask(sessionId, task);
    return done;
  });
  registerHandler('tasks:update', async ({ sessionId, taskId, patch }) => {
    await updateTask(sessionId, taskId, patch);
    return done;
  });
  registerHandler('tasks:delete', async ({ sessionId, taskId }) => {
    await deleteTask(sessionId, taskId);
    return done;
  });

  registerHandler('decisions:add', async ({ sessionId, ...decision }) => {
    await addDecision(sessionId, decision);
    return done;
  });
  registerHandler('decisions:update', async ({ sessionId, decisionId, patch }) => {
    await updateDecision(sessionId, decisionId, patch);
    return done;
  });
  registerHandler('decisions:delete', async ({ sessionId, decisionId }) => {
    await deleteDecision(sessionId, decisionId);
    return done;
  });

  registerHandler('notes:get', async ({ sessionId }) => ({ text: await readNotes(sessionId) }));
  registerHandler('notes:set', async ({ sessionId, text }) => {
    await writeNotes(sessionId, text);
    return done;
  });
  registerHandler('videoNotes:list', async ({ sessionId }) => ({
    notes: await listVideoNotes(sessionId),
  }));
  registerHandler('videoNotes:add', async ({ sessionId, seekSec, text }) => ({
    note: await addVideoNote(sessionId, seekSec, text),
  }));
  registerHandler('videoNotes:update', ({ sessionId, id, ...patch }) =>
    updateVideoNote(sessionId, id, patch),
  );
  registerHandler('videoNotes:remove', ({ sessionId, id }) => removeVideoNote(sessionId, id));
}
