import { useRef, useState } from 'react';
import type { DecisionWire, TaskItemWire } from '../../shared/contracts/sessionItems';
import type { TranscriptWire } from '../../shared/contracts/transcription';
import { useTheme } from '../data/useTheme';
import { Dialog, DialogContent } from '../ui/Dialog';
import { CinemaHeader } from './CinemaHeader';
import { CinemaScrubber } from './CinemaScrubber';
import { CinemaSidebar, type SidebarTab } from './CinemaSidebar';
import { CinemaStage } from './CinemaStage';
import styles from './cinema.module.css';
import type { SessionNotes } from './NotesPane';
import type { MediaClock } from './useMediaClock';
import type { useSessionReviewAudio } from './useSessionReviewAudio';
import { useSessionReviewKeys } from './useSessionReviewKeys';
import type { useSessionReviewTimeline } from './useSessionReviewTimeline';

/** What is read beside the picture. */
export interface CinemaTexts {
  title: string;
  summary: string | null;
  tasks: TaskItemWire[];
  decisions: DecisionWire[];
  /** Only the tasks of the primary reading can be ticked and added to. */
  canEdit: boolean;
  /** Reads the tasks again. */
  onChanged: () => Promise<void>;
  notes: SessionNotes;
}

export interface CinemaProps {
  sessionId: string;
  clock: MediaClock;
  sound: ReturnType<typeof useSessionReviewAudio>;
  timeline: ReturnType<typeof useSessionReviewTimeline>;
  transcript: TranscriptWire | null;
  hasAudio: boolean;
  showsVideo: boolean;
  texts: CinemaTexts;
  onCorrectWord?: (word: string) => void;
}

export interface Sidebar {
  tab: SidebarTab;
  layout: 'wide' | 'split' | 'compact';
}

/** The recording over the whole window: its picture, and beside it what was said and came of it. */
export function SessionCinema({ onClose, ...props }: CinemaProps & { onClose: () => void }) {
  const { clock } = props;
  const { palette } = useTheme();
  const window = useRef<HTMLDivElement>(null);
  const [sidebar, setSidebar] = useState<Sidebar>({ tab: 'work', layout: 'wide' });
  useSessionReviewKeys(clock, window, false);
  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent
        ref={window}
        className={styles.cinema}
        data-theme="dark"
        data-palette={palette}
        data-layout={sidebar.layout}
        showCloseButton={false}
        aria-describedby={undefined}
        // Space and the arrows are the player's at once.
        onOpenAutoFocus={(event) => {
          event.preventDefault();
          window.current?.focus();
        }}
        onInteractOutside={(event) => event.preventDefault()}
      >
        <CinemaHeader {...props} {...{ sidebar, onClose }} onSidebar={setSidebar} />
        <CinemaStage {...props} />
        {sidebar.layout !== 'compact' && <CinemaSidebar {...props} tab={sidebar.tab} />}
        <CinemaScrubber {...props} />
      </DialogContent>
    </Dialog>
  );
}
