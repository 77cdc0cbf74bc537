import { type MouseEvent, memo, useEffect, useId, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { TranscriptWire } from '../../shared/contracts/transcription';
import { formatSec } from '../data/format';
import { leadFocusTo } from '../ui/focus';
import { TextHead } from './TextHead';
import styles from './Transcript.module.css';
import { type Turn, turnAt, turnsOf } from './turns';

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
  return (
    <section className={styles.transcript} aria-labelledby={titleId}>
      <TextHead id={titleId} title={t('kind.transcript')} />
      <Turns transcript={transcript} moment={moment} onPlay={onPlay} />
    </section>
  );
});

/** Turns that are drawn together, once they come near. */
const GROUP = 20;

function Turns({
  transcript: { speakers, utterances },
  moment,
  onPlay,
}: {
  transcript: TranscriptWire;
  moment: number | undefined;
  onPlay: (sec: number) => void;
}) {
  const turns = useMemo(() => turnsOf(utterances), [utterances]);
  const groups = useMemo(() => groupsOf(turns, speakers), [turns, speakers]);
  const shownId = moment === undefined ? undefined : turnAt(turns, moment)?.id;
  const play = ({ target }: MouseEvent) => {
    const { sec } = (target as HTMLElement).dataset;
    // Whoever selects a part of the text wants to read or copy it.
    if (sec !== undefined && getSelection()?.isCollapsed) onPlay(Number(sec));
  };
  return (
    // biome-ignore lint/a11y: the times are buttons that do the same
    <ol className={styles.turns} onClick={play}>
      {groups.map((group, index) => {
        const holdsShown = group.some(({ id }) => id === shownId);
        return (
          <TurnGroup
            key={group[0]?.id}
            turns={group}
            isFirst={index === 0}
            shownId={holdsShown ? shownId : undefined}
          />
        );
      })}
    </ol>
  );
}

type NamedTurn = Turn & { name: string | null };

/** Each turn with the name of its speaker, where another one begins. */
function groupsOf(turns: Turn[], speakers: TranscriptWire['speakers']): NamedTurn[][] {
  const labels = new Map(speakers.map(({ id, label }) => [id, label]));
  const hasSeveral = new Set(turns.map(({ speakerId }) => speakerId)).size > 1;
  const named = turns.map((turn, index) => {
    const begins = hasSeveral && turn.speakerId !== turns[index - 1]?.speakerId;
    return { ...turn, name: begins ? (labels.get(turn.speakerId) ?? turn.speakerId) : null };
  });
  const count = Math.ceil(named.length / GROUP);
  return Array.from({ length: count }, (_, at) => named.slice(at * GROUP, (at + 1) * GROUP));
}

/** Hours of speech are thousands of sentences: only those that were near the screen are drawn. */
const TurnGroup = memo(function TurnGroup({
  turns,
  isFirst,
  shownId,
}: {
  turns: NamedTurn[];
  isFirst: boolean;
  shownId: string | undefined;
}) {
  const { t } = useTranslation();
  const [wasNear, setWasNear] = useState(isFirst);
  const place = useRef<HTMLLIElement>(null);
  const shownRow = useRef<HTMLDivElement>(null);
  const isDrawn = wasNear || shownId !== undefined;
  useEffect(() => {
    if (isDrawn || !place.current) return;
    const observer = new IntersectionObserver(
      (entries) => entries.some(({ isIntersecting }) => isIntersecting) && setWasNear(true),
      { root: place.current.closest('main'), rootMargin: '1000px' },
    );
    observer.observe(place.current);
    return () => observer.disconnect();
  }, [isDrawn]);
  useEffect(() => {
    if (shownId === undefined) return;
    shownRow.current?.scrollIntoView({ block: 'center' });
    leadFocusTo(shownRow.current?.querySelector('button'));
  }, [shownId]);

  if (!isDrawn) return <li ref={place} style={{ height: roughHeight(turns) }} />;
  return (
    <li>
      {turns.map(({ id, name, startSec, sentences }) => (
        <div key={id} ref={id === shownId ? shownRow : undefined} className={styles.turn}>
          <button type="button" data-sec={startSec} title={t('session.overviewRow.jumpMoment')}>
            {formatSec(startSec)}
          </button>
          <p aria-current={id === shownId || undefined}>
            {name && <b>{name}</b>}
            {sentences.map((sentence) => (
              <span key={sentence.id} data-sec={sentence.startSec}>
                {sentence.text}{' '}
              </span>
            ))}
          </p>
        </div>
      ))}
    </li>
  );
});

const LINE_PX = 26;
const LINE_CHARS = 62;

/** Close enough for the scroll bar; what is drawn later takes its true height. */
function roughHeight(turns: NamedTurn[]): number {
  return turns.reduce((height, { sentences, name }) => {
    const chars = sentences.reduce((sum, { text }) => sum + text.length + 1, 0);
    return height + Math.ceil(chars / LINE_CHARS) * LINE_PX + (name ? 20 : 0) + 12;
  }, 0);
}
