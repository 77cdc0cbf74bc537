import { type ComponentType, useCallback, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { languageCode } from '../../shared/choices';
import type { SessionListItem } from '../../shared/records';
import type { LanguageCode, Settings } from '../../shared/settings';
import { useLenses } from '../data/lenses';
import { useNavigate } from '../data/navigation';
import { sessionsBus } from '../data/sessionsBus';
import { useSettings } from '../data/settings';
import { lockedSpace, nextSpace } from '../data/space';
import { FailureLine } from '../parts/FailureLine';
import type { PlayerApi } from '../player/playerApi';
import { useRecording } from '../recording/context';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import { Empty } from '../ui/messages';
import { DictionaryCorrectionDialog } from './DictionaryCorrectionDialog';
import { deriveSessionView } from './derivedView';
import { EditTab } from './EditTab';
import { LectureSidebar, useLectureTools } from './LectureSidebar';
import { StudyOverviewBody } from './lecture/StudyOverviewBody';
import { openStudyTab, tabForArtifact } from './lecture/studyTabs';
import { LegalOverviewBody } from './legal/LegalOverviewBody';
import { MoveToFolderDialog } from './MoveToFolderDialog';
import { NotesDialog } from './NotesDialog';
import { OverviewBody } from './OverviewBody';
import { type OverviewKind, overviewBodyFor } from './overviewBody';
import { type OverviewProps, PRIMARY } from './page';
import { RecordingBar } from './RecordingBar';
import { SessionDetailHeader } from './SessionDetailHeader';
import { hasToolsBeside, SessionReviewHero } from './SessionReviewHero';
import { SessionTools } from './SessionTools';
import styles from './session.module.css';
import { moveToSpace, revealSession } from './sessionRequests';
import { Transcript } from './Transcript';
import { TranscriptionBar } from './TranscriptionBar';
import { useContinueRecording } from './useContinueRecording';
import { usePlayerPlace } from './usePlayerPlace';
import { useSessionActions } from './useSessionActions';
import { useSessionArtifacts } from './useSessionArtifacts';
import { useSessionMenu } from './useSessionMenu';

const OVERVIEWS: Record<OverviewKind, ComponentType<OverviewProps>> = {
  meetings: OverviewBody,
  study: StudyOverviewBody,
  legal: LegalOverviewBody,
};

/** The page of one session: what was said, and what the language model made of it. */
export function SessionDetail({ item, seekSec }: { item: SessionListItem; seekSec?: number }) {
  const { t } = useTranslation();
  const { session } = item;
  const { id: sessionId, space, status, sources } = session;
  const settings = useSettings();
  const { replaceView } = useNavigate();
  const rec = useRecording();
  const isLive = rec.recording && rec.sessionInfo?.id === sessionId;

  const hasBothTracks = item.mic.count > 0 && item.systemAudio.count > 0;
  const onlyTrack = item.systemAudio.count > 0 ? 'system' : 'mic';
  const art = useSessionArtifacts(
    sessionId,
    initialLanguage(session.language, settings),
    hasBothTracks ? 'both' : onlyTrack,
  );
  const actions = useSessionActions(session, art, t, () => {
    sessionsBus.emit();
    replaceView({ kind: 'new-recording' });
  });
  const derived = deriveSessionView({ item, settings, isActive: isLive, rec, art });

  const reading = art.extractions.find(({ id }) => id === art.currentExtractionId);
  const lens = useLenses().find(({ id }) => id === reading?.lensId);
  const activeArtifactTypeIds = lens?.artifactTypeIds ?? null;
  const genLang = art.outputLang === 'auto' ? undefined : art.outputLang;

  const [isMoving, setIsMoving] = useState(false);
  const continuing = useContinueRecording(session);
  const canContinue = (status === 'ready' || status === 'error') && sources.length > 0;
  useSessionMenu({
    continue: () => canContinue && continuing.trigger(),
    note: () => art.setNotesOpen(true),
    moveToFolder: () => setIsMoving(true),
    // Where the window can't go, the session would be out of reach.
    moveSpace: () => {
      const target = lockedSpace(settings.productMode) ?? nextSpace(space);
      if (target !== space) moveToSpace(sessionId, target);
    },
    reveal: () => revealSession(sessionId),
    // A recording that runs is neither transcribed nor deleted.
    retranscribe: () => isLive || actions.transcribe({ restart: true }),
    delete: () => isLive || actions.onClickDelete(),
  });

  const { transcript, seekTo } = art;
  const play = useCallback((sec: number) => seekTo(sec, { play: true }), [seekTo]);
  const player = usePlayerPlace({ item, art, seekSec, isLive });
  const playerApiRef = useRef<PlayerApi>(null);
  // In an imported deck of cards nobody speaks, and nothing is missing.
  const isWritten = sources.includes('imported') && !derived.hasMedia;
  const hasSpeech = Boolean(transcript?.utterances.length);
  // What was written stands there before the transcript of hours has arrived.
  const isReadable =
    art.isReadingLoaded &&
    art.areReadingsKnown &&
    (transcript ? hasSpeech || isWritten : art.summary !== null);
  const isBare =
    art.isTranscriptLoaded &&
    art.isReadingLoaded &&
    !transcript &&
    !isReadable &&
    !derived.hasMedia;
  const overview = overviewBodyFor(activeArtifactTypeIds);
  const Overview = OVERVIEWS[overview];
  const isOverview = art.activeTab === 'overview';
  const isLecture = space === 'study';
  const tools = useLectureTools();
  const showLectureTools = () => {
    art.setActiveTab('overview');
    art.setReviewExpanded(false);
    tools.show();
  };
  const lectureTools = isLecture && isOverview && !art.reviewExpanded && (
    <LectureSidebar
      {...{ session, art, derived, isLive, playerApiRef, tools }}
      onPlay={play}
      artifactTypeIds={activeArtifactTypeIds ?? []}
      onNavigateArtifact={(typeId) => openStudyTab(sessionId, tabForArtifact(typeId))}
    />
  );
  // A lecture that is read as a meeting has its tasks in the margin, and the tools below them.
  const hasOwnMargin = isReadable && overview !== 'study';
  const error = art.actionError ?? continuing.error ?? art.unreadable.transcript;
  return (
    <article className="page">
      <SessionDetailHeader
        {...{ item, art, actions, derived, genLang, activeArtifactTypeIds, isLive }}
        onContinue={canContinue && !rec.recording ? () => void continuing.trigger() : null}
        onMoveToFolder={() => setIsMoving(true)}
        onShowLectureTools={isLecture ? showLectureTools : null}
        playerToggle={player.toggle}
      />
      {error && <FailureLine of={error} />}
      {isLive && <RecordingBar />}

      {isOverview && art.isTranscriptLoaded && derived.canTranscribe && !isLive && (
        <TranscriptionBar
          {...{ session, art, actions, hasBothTracks }}
          artifactTypeIds={activeArtifactTypeIds}
        />
      )}
      {isOverview &&
        transcript &&
        !hasSpeech &&
        !isWritten &&
        !transcript.progress &&
        !art.transcribing && (
          <section className={styles.silence} aria-label={t('kind.transcript')}>
            <b>{t('pipeline.progress.emptyTitle')}</b>
            <p>{t('pipeline.progress.emptyTranscript')}</p>
          </section>
        )}
      {isOverview && isBare && canContinue && !isWritten && !isLive && !error && (
        <div className={`page-loading ${styles.bare}`}>
          <Empty text={t('failure.noSound')}>
            {!rec.recording && (
              <Button onClick={() => void continuing.trigger()}>
                <Icon name="mic" />
                {t('session.continue.button')}
              </Button>
            )}
          </Empty>
        </div>
      )}
      {/* The player has one place on both tabs, so that the sound goes on when the tab changes. */}
      <div
        className={`spread ${styles.spread}`}
        data-player={player.isVisible || undefined}
        data-alone={!(isOverview && (isReadable || player.isVisible || lectureTools)) || undefined}
      >
        {player.isVisible && (
          <SessionReviewHero {...{ item, art, actions, derived, isLive, playerApiRef }} />
        )}
        {isOverview && isReadable && (
          <Overview
            {...{ session, genLang, art, actions, derived, activeArtifactTypeIds, playerApiRef }}
            onPlay={play}
            tools={
              isLecture
                ? hasOwnMargin && lectureTools
                : !(player.isVisible && hasToolsBeside(item)) && (
                    <SessionTools {...{ item, art, actions, derived, isLive }} />
                  )
            }
          >
            {transcript && hasSpeech && (
              <Transcript transcript={transcript} moment={seekSec} onPlay={play} />
            )}
          </Overview>
        )}
        {!hasOwnMargin && lectureTools}
      </div>
      {!isOverview && (
        <EditTab
          {...{ session, art, actions, derived, genLang, activeArtifactTypeIds, hasBothTracks }}
          hasScreenshots={item.screenshots.count > 0}
          isLive={isLive}
        />
      )}

      {continuing.modals}
      {art.notesOpen && <NotesDialog art={art} />}
      <MoveToFolderDialog
        open={isMoving}
        onOpenChange={setIsMoving}
        sessionId={sessionId}
        space={space}
      />
      {art.correctOpen && transcript && (
        <DictionaryCorrectionDialog
          sessionId={sessionId}
          utterances={transcript.utterances}
          texts={
            art.currentExtractionId === PRIMARY
              ? {
                  summary: art.summary,
                  tasks: art.tasks?.items ?? [],
                  decisions: art.decisions?.items ?? [],
                }
              : null
          }
          initialWord={art.correctWord}
          onClose={() => art.setCorrectOpen(false)}
          onApplied={() => sessionsBus.emit(sessionId)}
        />
      )}
    </article>
  );
}

/** What the session itself says counts, where the user speaks that language. */
function initialLanguage(
  language = 'auto',
  { languages, lastTranscribeLanguage }: Pick<Settings, 'languages' | 'lastTranscribeLanguage'>,
): LanguageCode {
  const known = languageCode(language);
  if (known && languages.includes(known)) return known;
  return lastTranscribeLanguage ?? languages[0] ?? 'auto';
}
