import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { EventPayload } from '../../shared/events';
import type { Session } from '../../shared/session';
import { invoke, subscribe } from '../data/bridge';
import { useNavigate } from '../data/navigation';
import { sessionsBus } from '../data/sessionsBus';
import { useSettings } from '../data/settings';
import { lockedSpace, nextSpace } from '../data/space';
import { FailureLine } from '../parts/FailureLine';
import { useRecording } from '../recording/context';
import { useLatest } from '../recording/recordingHooks';
import { askToConfirm } from '../ui/ConfirmDialog';
import { MoveToFolderDialog } from './MoveToFolderDialog';
import { NotesDialog } from './NotesDialog';

type Action = EventPayload<'menu:session'>['action'];

/** Carries out the application's Session menu, which can be used while this is on the page. */
export function SessionMenu({
  session,
  hasTranscript,
  onTranscribeAgain,
}: {
  session: Session;
  hasTranscript: boolean;
  onTranscribeAgain: () => Promise<void>;
}) {
  const { t } = useTranslation();
  const { id: sessionId, title, status, sources, space } = session;
  const { productMode } = useSettings();
  const { replaceView } = useNavigate();
  const recording = useRecording();
  const [note, setNote] = useState<string | null>(null);
  const [isMoving, setIsMoving] = useState(false);
  const [failure, setFailure] = useState<unknown>(null);
  const [isLeftEnded, setIsLeftEnded] = useState(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: what stood in the way may be over
  useEffect(() => setFailure(null), [recording.recording]);

  const actions = useLatest<Record<Action, () => unknown>>({
    async continue() {
      const canContinue = (status === 'ready' || status === 'error') && sources.length > 0;
      if (!canContinue || recording.recording) return;
      // The reason is told by the recording itself.
      setIsLeftEnded((await recording.continueRecording(sessionId)) === null);
    },
    async note() {
      setNote((await invoke('notes:get', { sessionId })).text);
    },
    moveToFolder: () => setIsMoving(true),
    async moveSpace() {
      // Where the window can't go, the session would be out of reach.
      const target = lockedSpace(productMode) ?? nextSpace(space);
      if (target === space) return;
      await invoke('sessions:setSpace', { sessionId, space: target }).then(
        () => sessionsBus.emit(sessionId),
        ignore,
      );
    },
    reveal: () => invoke('sessions:reveal', { sessionId }).catch(ignore),
    async retranscribe() {
      if (hasTranscript && !(await askToConfirm(t('session.transcribe.confirmRestart')))) return;
      await onTranscribeAgain();
    },
    async delete() {
      if (!(await askToConfirm(t('session.confirmDelete', { title })))) return;
      await invoke('sessions:delete', { sessionId, scope: 'all' });
      sessionsBus.emit();
      replaceView({ kind: 'new-recording' });
    },
  });

  useEffect(() => {
    const allow = (open: boolean) => invoke('ui:setSessionContext', { open }).catch(ignore);
    void allow(true);
    const stopListening = subscribe('menu:session', async ({ action }) => {
      setFailure(null);
      setIsLeftEnded(false);
      try {
        await actions.current[action]();
      } catch (problem) {
        setFailure(problem);
      }
    });
    return () => {
      stopListening();
      void allow(false);
    };
  }, [actions]);

  const problem =
    failure ??
    (isLeftEnded && !recording.recording && (recording.startError ?? recording.micError));
  return (
    <>
      {problem && <FailureLine of={problem} />}
      {note !== null && (
        <NotesDialog
          sessionId={sessionId}
          text={note}
          onChange={setNote}
          onClose={() => setNote(null)}
        />
      )}
      <MoveToFolderDialog
        open={isMoving}
        onOpenChange={setIsMoving}
        sessionId={sessionId}
        space={space}
      />
    </>
  );
}

function ignore(): void {}
