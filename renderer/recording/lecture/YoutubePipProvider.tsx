import { type ReactNode, useMemo, useState } from 'react';
import {
  type CourseRef,
  type PipOptions,
  type YoutubePip,
  YoutubePipContext,
} from '../../data/lecturePlayer';
import { lazily } from '../../ui/lazily';

const ImportYoutubeDialog = lazily(
  async () => (await import('./ImportYoutubeDialog')).ImportYoutubeDialog,
);
const YoutubePipOverlay = lazily(
  async () => (await import('./YoutubePipOverlay')).YoutubePipOverlay,
);

interface PipRequest extends PipOptions {
  /** Each request gets a player of its own. */
  number: number;
  videoId: string;
  title: string;
}

interface ImportRequest {
  number: number;
  isOpen: boolean;
  course: CourseRef | null;
}

/** Holds the one lecture player, and the dialog that brings lectures in. */
export function YoutubePipProvider({ children }: { children: ReactNode }) {
  const [player, setPlayer] = useState<PipRequest | null>(null);
  const [importing, setImporting] = useState<ImportRequest | null>(null);
  const actions = useMemo<Omit<YoutubePip, 'isRecorded'>>(() => {
    let number = 0;
    return {
      openImportDialog: (course = null) => setImporting({ number: ++number, isOpen: true, course }),
      openPip: (videoId, title, options) => {
        const request = { number: ++number, videoId, title, ...options };
        setPlayer((now) => (now?.ownsRecording ? now : request));
      },
      closePip: () => setPlayer(null),
    };
  }, []);
  const isRecorded = player?.ownsRecording ?? false;
  const pip = useMemo(() => ({ ...actions, isRecorded }), [actions, isRecorded]);
  return (
    <YoutubePipContext value={pip}>
      {children}
      {importing && (
        <ImportYoutubeDialog
          key={importing.number}
          open={importing.isOpen}
          // What an earlier dialog has still to say is not for the one that is open now.
          onOpenChange={(isOpen) =>
            setImporting((now) => (now?.number === importing.number ? { ...now, isOpen } : now))
          }
          lockedCourse={importing.course}
        />
      )}
      {player && (
        <YoutubePipOverlay
          key={player.number}
          videoId={player.videoId}
          title={player.title}
          startSec={player.startSec}
          ownsRecording={player.ownsRecording}
          lockGeometry={player.lockGeometry}
          initialLarge={player.large}
          onClose={actions.closePip}
        />
      )}
    </YoutubePipContext>
  );
}
