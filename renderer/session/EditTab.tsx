import type { Session } from '../../shared/session';
import { ExtractionSwitcher } from './ExtractionSwitcher';
import { PipelinePhases } from './PipelinePhases';
import type { DerivedSessionView, SessionActions, SessionPageState } from './page';
import { RawTranscriptEditor } from './RawTranscriptEditor';
import { ReduceScreenshotsPanel } from './ReduceScreenshotsPanel';
import { TrimPanel } from './TrimPanel';

/** What a session is worked over with: its phases, its readings, and its transcript line by line. */
export function EditTab({
  session,
  art,
  actions,
  derived,
  genLang,
  activeArtifactTypeIds,
  hasBothTracks,
  hasScreenshots,
  isLive,
}: {
  session: Session;
  art: SessionPageState;
  actions: SessionActions;
  derived: DerivedSessionView;
  genLang: string | undefined;
  activeArtifactTypeIds: string[] | null;
  hasBothTracks: boolean;
  hasScreenshots: boolean;
  isLive: boolean;
}) {
  const { transcript } = art;
  return (
    <>
      {derived.canTranscribe && !isLive && (
        <PipelinePhases
          {...{ session, art, actions, hasBothTracks }}
          artifactTypeIds={activeArtifactTypeIds}
        />
      )}
      {transcript && <ExtractionSwitcher session={session} art={art} genLang={genLang} />}
      {!isLive && derived.hasMedia && derived.totalSec > 0 && (
        <TrimPanel
          sessionId={session.id}
          totalSec={derived.totalSec}
          hasVideo={session.sources.includes('video')}
        />
      )}
      {!isLive && hasScreenshots && <ReduceScreenshotsPanel sessionId={session.id} />}
      {transcript && transcript.utterances.length > 0 && (
        <RawTranscriptEditor
          sessionId={session.id}
          transcript={transcript}
          setTranscript={art.setTranscript}
          onCorrectWord={art.correctWordAt}
        />
      )}
    </>
  );
}
