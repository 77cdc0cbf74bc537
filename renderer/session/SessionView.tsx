import { useCallback, useEffect, useMemo, useState } from 'react';
import type { SessionListItem } from '../../shared/records';
import type { Session } from '../../shared/session';
import { formatDateTime, formatSec } from '../data/format';
import { oneSession } from '../data/sessionsBus';
import { useLoaded } from '../data/useLoaded';
import { FailureLine } from '../parts/FailureLine';
import { useRecording } from '../recording/context';
import { LiveRecording } from '../recording/LiveRecording';
import { recordedSec } from '../recording/runningRecording';
import { readContents } from './contents';
import { SessionMenu } from './SessionMenu';
import { Summary } from './Summary';
import './session.css';
import { type Moment, Transcript } from './Transcript';
import { DecisionList, TaskList } from './WorkItems';
import { useTranscription } from './work';

/** The page of one session: what was said, and what the language model made of it. */
export function SessionView({ item, seekSec }: { item: SessionListItem; seekSec?: number }) {
  const { session } = item;
  const sessionId = session.id;
  const recording = useRecording();
  const isLive = recording.recording && recording.sessionInfo?.id === sessionId;
  const transcription = useTranscription(session);
  const { value: contents, error } = useLoaded(
    sessionId,
    () => readContents(sessionId),
    oneSession(sessionId),
  );
  const transcript = contents?.transcript ?? null;
  const hasSpeech = Boolean(transcript?.utterances.length);
  const hasSound = item.mic.count + item.systemAudio.count > 0;

  const [moment, setMoment] = useState<Moment | null>(null);
  useEffect(() => {
    if (seekSec !== undefined) setMoment({ sec: seekSec });
  }, [seekSec]);
  const startSecs = useMemo(
    () => new Map(transcript?.utterances.map(({ id, startSec }) => [id, startSec])),
    [transcript],
  );
  const moments = {
    startSecOf: useCallback((id?: string) => (id ? startSecs.get(id) : undefined), [startSecs]),
    onJump: useCallback((sec: number) => setMoment({ sec }), []),
  };

  const isReadable = hasSpeech && !isLive && !transcription.isBusy;
  const lists = isReadable ? (contents?.artifactTypeIds ?? []) : [];
  const hasTasks = lists.includes('tasks');
  const hasDecisions = lists.includes('decisions');
  return (
    <article className="page">
      <h1>{session.title}</h1>
      <p className="dateline">{datelineOf(session)}</p>
      <SessionMenu
        session={session}
        hasTranscript={transcript !== null}
        onTranscribeAgain={transcription.restart}
      />
      {isLive && <LiveRecording />}
      {error && <FailureLine of={error} />}
      {contents && (
        <div className={hasTasks || hasDecisions ? 'spread session-spread' : 'session-text'}>
          {isReadable && <Summary session={session} stored={contents.summary} />}
          {(hasTasks || hasDecisions) && (
            <aside className="items">
              {hasTasks && <TaskList session={session} stored={contents.tasks} {...moments} />}
              {hasDecisions && (
                <DecisionList session={session} stored={contents.decisions} {...moments} />
              )}
            </aside>
          )}
          {(hasSpeech || (hasSound && !isLive)) && (
            <Transcript
              sessionId={sessionId}
              transcript={transcript}
              work={transcription}
              moment={moment}
            />
          )}
        </div>
      )}
    </article>
  );
}

function datelineOf(session: Session): string {
  const startedAt = formatDateTime(session.startedAt);
  const durationSec = session.endedAt ? recordedSec(session, Date.parse(session.endedAt)) : 0;
  // What was never recorded, such as a sample, took no time.
  return durationSec < 1 ? startedAt : `${startedAt} · ${formatSec(durationSec)}`;
}
