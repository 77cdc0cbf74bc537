import type { RefObject } from 'react';
import type { SessionListItem } from '../../shared/records';
import type { PlayerApi } from '../player/playerApi';
import { SessionReview } from '../player/SessionReview';
import {
  type DerivedSessionView,
  PRIMARY,
  type SessionActions,
  type SessionPageState,
} from './page';
import { SessionTools } from './SessionTools';
import styles from './session.module.css';

const NONE: never[] = [];

/**
 * The recording, to be seen and heard, and the tools beside it. It lies in the page's `spread`: both
 * are cells of that grid, without an element around them, so that the margin line runs on.
 */
export function SessionReviewHero({
  item,
  art,
  actions,
  derived,
  isLive,
  playerApiRef,
}: {
  item: SessionListItem;
  art: SessionPageState;
  actions: SessionActions;
  derived: DerivedSessionView;
  isLive: boolean;
  playerApiRef?: RefObject<PlayerApi | null>;
}) {
  const { session, mic, systemAudio } = item;
  const isOverview = art.activeTab === 'overview';
  const showsTools = isOverview && hasToolsBeside(item) && !art.reviewExpanded;
  return (
    <>
      <div className={styles.player} data-wide={!showsTools || undefined}>
        <SessionReview
          sessionId={session.id}
          transcript={art.transcript}
          totalSec={derived.totalSec}
          hasAudio={mic.count + systemAudio.count > 0}
          seek={art.seekFromOverview}
          variant={isOverview ? 'compact' : 'full'}
          space={session.space}
          texts={{
            title: session.title,
            summary: art.summary,
            tasks: art.tasks?.items ?? NONE,
            decisions: art.decisions?.items ?? NONE,
            canEdit: derived.canEdit,
            onChanged: art.readAgain,
            notes: {
              text: art.areNotesLoaded ? art.notesText : null,
              saving: art.notesSaving,
              error: art.unreadable.notes,
              edit: art.editNotes,
              save: art.saveEdits,
            },
          }}
          isPrimaryReading={art.currentExtractionId === PRIMARY}
          isExpanded={art.reviewExpanded}
          onExpandedChange={art.setReviewExpanded}
          onCorrectWord={art.correctWordAt}
          playerApiRef={playerApiRef}
        />
      </div>
      {showsTools && (
        <aside>
          <SessionTools {...{ item, art, actions, derived, isLive }} />
        </aside>
      )}
    </>
  );
}

/** Lectures and cases have their tools elsewhere. */
export function hasToolsBeside({ session }: SessionListItem): boolean {
  return session.space === 'business';
}
