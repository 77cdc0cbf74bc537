import { useRef, useState } from 'react';
import type { DecisionWire, TaskItemWire } from '../../shared/contracts/sessionItems';
import type { TranscriptWire } from '../../shared/contracts/transcription';
import { sessionsBus } from '../data/sessionsBus';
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

export type Layout = 'wide' | 'split' | 'compact';

/** The recording over the whole window: its picture, and beside it what was said and came of it. */
export function SessionCinema({ onClose, ...props }: CinemaProps & { onClose: () => void }) {
  const { sessionId, clock, timeline } = props;
  const { palette } = useTheme();
  const window = useRef<HTMLDivElement>(null);
  const [tab, setTab] = useState<SidebarTab>('work');
  const [layout, setLayout] = useState<Layout>('wide');
  useSessionReviewKeys(clock, window, false);
  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent
        ref={window}
        className={styles.cinema}
        data-theme="dark"
        data-palette={palette}
        data-layout={layout}
        showCloseButton={false}
        aria-describedby={undefined}
        // Space and the arrows are the player's at once.
        onOpenAutoFocus={(event) => {
          event.preventDefault();
          window.current?.focus();
        }}
        onInteractOutside={(event) => event.preventDefault()}
      >
        <CinemaHeader
          {...props}
          {...{ layout, setLayout, onClose }}
          tab={layout === 'compact' ? null : tab}
          onTab={(next) => {
            setTab(next);
            if (layout === 'compact') setLayout('wide');
          }}
        />
        <CinemaStage {...props} onTagged={() => sessionsBus.emit(sessionId)} />
        {layout !== 'compact' && <CinemaSidebar {...props} tab={tab} />}
        <CinemaScrubber clock={clock} timeline={timeline} hasAudio={props.hasAudio} />
      </DialogContent>
    </Dialog>
  );
}
