import { useEffect, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { TranscriptWire } from '../../shared/contracts/transcription';
import type { EventPayload } from '../../shared/events';
import { subscribe } from '../data/bridge';
import { formatSec } from '../data/format';
import { Progress } from '../ui/messages';
import { Missing, Part } from './Part';
import { turnAt, turnsOf } from './turns';
import type { Work } from './work';

/** A moment that the page was asked to show; a new object asks again. */
export interface Moment {
  sec: number;
}

export function Transcript({
  sessionId,
  transcript,
  work,
  moment,
}: {
  sessionId: string;
  transcript: TranscriptWire | null;
  work: Work;
  moment: Moment | null;
}) {
  const { t } = useTranslation();
  const isSilent = transcript?.utterances.length === 0 && !transcript.progress;
  return (
    <Part
      title={t('kind.transcript')}
      work={work}
      isThere={Boolean(transcript?.utterances.length)}
      className="transcript"
    >
      {work.isBusy && <TranscriptionProgress sessionId={sessionId} />}
      {transcript && transcript.utterances.length > 0 ? (
        <Turns transcript={transcript} moment={moment} />
      ) : isSilent && !work.isBusy ? (
        <div className="text-missing">
          <b>{t('pipeline.progress.emptyTitle')}</b>
          <p>{t('pipeline.progress.emptyTranscript')}</p>
        </div>
      ) : (
        <Missing
          work={work}
          text={t('session.card.notGenerated')}
          busyText=""
          action={t('session.transcribe.transcribe')}
        />
      )}
    </Part>
  );
}

function Turns({ transcript, moment }: { transcript: TranscriptWire; moment: Moment | null }) {
  const { speakers, utterances } = transcript;
  const turns = useMemo(() => turnsOf(utterances), [utterances]);
  const shown = moment && turnAt(turns, moment.sec);
  const shownRow = useRef<HTMLLIElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new moment scrolls, also to the same turn
  useEffect(() => {
    shownRow.current?.scrollIntoView({ block: 'center' });
  }, [moment]);

  const hasSeveralSpeakers = new Set(turns.map(({ speakerId }) => speakerId)).size > 1;
  const nameOf = (speakerId: string) =>
    speakers.find(({ id }) => id === speakerId)?.label ?? speakerId;
  return (
    <ol className="turns">
      {turns.map(({ id, speakerId, startSec, text }, index) => (
        <li key={id} ref={id === shown?.id ? shownRow : undefined}>
          <time>{formatSec(startSec)}</time>
          <p>
            {hasSeveralSpeakers && speakerId !== turns[index - 1]?.speakerId && (
              <b>{nameOf(speakerId)}</b>
            )}
            {id === shown?.id ? <mark>{text}</mark> : text}
          </p>
        </li>
      ))}
    </ol>
  );
}

/** How far the recogniser is, and what it heard last. */
function TranscriptionProgress({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation();
  const [progress, setProgress] = useState<EventPayload<'transcription:progress'> | null>(null);
  useEffect(
    () =>
      subscribe('transcription:progress', (next) => {
        if (next.sessionId === sessionId) setProgress(next);
      }),
    [sessionId],
  );
  const { doneSec = 0, totalSec = 0 } = progress ?? {};
  const line = totalSec
    ? t('session.transcribe.inProgress', { done: formatSec(doneSec), total: formatSec(totalSec) })
    : t('session.transcribe.transcribing');
  return (
    <div className="transcription-progress">
      <p className="sentence">{line}</p>
      <Progress part={totalSec ? doneSec / totalSec : 0} label={line} />
      {progress?.segment && <p className="streaming">{progress.segment.text.trim()}</p>}
    </div>
  );
}
