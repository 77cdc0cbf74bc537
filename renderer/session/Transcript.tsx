import { type MouseEvent, memo, useDeferredValue, useEffect, useId, useMemo, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type { TranscriptWire } from '../../shared/contracts/transcription';
import { formatSec } from '../data/format';
import { TextHead } from './TextHead';
import styles from './Transcript.module.css';
import { turnAt, turnsOf } from './turns';

/**
 * What was said, to be read like a text; a click on a sentence plays it. `moment` is a second that the
 * page was asked to show.
 */
export const Transcript = memo(function Transcript({
  transcript,
  moment,
  onPlay,
}: {
  transcript: TranscriptWire;
  moment: number | undefined;
  onPlay: (sec: number) => void;
}) {
  const { t } = useTranslation();
  const titleId = useId();
  // Hours of speech are drawn once the rest of the page is there.
  const shown = useDeferredValue(transcript, null);
  return (
    <section className={styles.transcript} aria-labelledby={titleId}>
      <TextHead id={titleId} title={t('kind.transcript')} />
      {shown && <Turns transcript={shown} moment={moment} onPlay={onPlay} />}
    </section>
  );
});

function Turns({
  transcript: { speakers, utterances },
  moment,
  onPlay,
}: {
  transcript: TranscriptWire;
  moment: number | undefined;
  onPlay: (sec: number) => void;
}) {
  const { t } = useTranslation();
  const turns = useMemo(() => turnsOf(utterances), [utterances]);
  const shown = moment === undefined ? undefined : turnAt(turns, moment);
  const shownRow = useRef<HTMLLIElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new moment scrolls, also to the same turn
  useEffect(() => {
    shownRow.current?.scrollIntoView({ block: 'center' });
  }, [moment]);

  const hasSeveralSpeakers = new Set(turns.map(({ speakerId }) => speakerId)).size > 1;
  const nameOf = (speakerId: string) =>
    speakers.find(({ id }) => id === speakerId)?.label ?? speakerId;
  const play = ({ target }: MouseEvent) => {
    const { sec } = (target as HTMLElement).dataset;
    // Whoever selects a part of the text wants to read or copy it.
    if (sec !== undefined && getSelection()?.isCollapsed) onPlay(Number(sec));
  };
  return (
    // biome-ignore lint/a11y: the times are buttons that do the same
    <ol className={styles.turns} onClick={play}>
      {turns.map(({ id, speakerId, startSec, sentences }, index) => (
        <li key={id} ref={id === shown?.id ? shownRow : undefined}>
          <button type="button" data-sec={startSec} title={t('session.overviewRow.jumpMoment')}>
            {formatSec(startSec)}
          </button>
          <p aria-current={id === shown?.id || undefined}>
            {hasSeveralSpeakers && speakerId !== turns[index - 1]?.speakerId && (
              <b>{nameOf(speakerId)}</b>
            )}
            {sentences.map((sentence) => (
              <span key={sentence.id} data-sec={sentence.startSec}>
                {sentence.text}{' '}
              </span>
            ))}
          </p>
        </li>
      ))}
    </ol>
  );
}
