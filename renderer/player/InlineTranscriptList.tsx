import { useVirtualizer } from '@tanstack/react-virtual';
import { type MouseEvent, memo, useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type { TranscriptWire } from '../../shared/contracts/transcription';
import { formatSec } from '../data/format';
import { wordAtPoint } from '../parts/wordAtPoint';
import styles from './player.module.css';

const ROW_PX = 44;
const REST_MS = 60;

/** Runs along with the sound; a click goes there. */
export const InlineTranscriptList = memo(function InlineTranscriptList({
  transcript: { speakers, utterances },
  currentIndex,
  onJump,
  onCorrectWord,
  className = styles.lines,
  roomAbovePx = 40,
}: {
  transcript: TranscriptWire;
  currentIndex: number;
  onJump: (sec: number) => void;
  onCorrectWord?: (word: string) => void;
  className?: string;
  /** What was said before stays in sight. */
  roomAbovePx?: number;
}) {
  const { t } = useTranslation();
  const scroller = useRef<HTMLDivElement>(null);
  const list = useVirtualizer({
    count: utterances.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => ROW_PX,
    getItemKey: (index) => utterances[index]?.id ?? index,
    overscan: 8,
    scrollPaddingStart: roomAbovePx,
  });
  useEffect(() => {
    if (currentIndex < 0) return;
    const follow = () => {
      const [wanted] = list.getOffsetForIndex(currentIndex, 'auto') ?? [];
      if (wanted !== list.scrollOffset) list.scrollToIndex(currentIndex, { align: 'start' });
    };
    // Scrolling takes longer than a frame has: a time line that is dragged goes first.
    const timer = setTimeout(follow, REST_MS);
    return () => clearTimeout(timer);
  }, [currentIndex, list]);

  const correct = (event: MouseEvent) => {
    event.preventDefault();
    onCorrectWord?.(wordAtPoint(event.clientX, event.clientY));
  };
  if (utterances.length === 0) return <p>{t('review.transcript.empty')}</p>;
  return (
    <div ref={scroller} className={className}>
      <ol style={{ height: list.getTotalSize() }}>
        {list.getVirtualItems().map(({ index, key, start }) => {
          const utterance = utterances[index];
          if (!utterance) return null;
          const { speakerId, startSec, text } = utterance;
          return (
            <li
              key={key}
              ref={list.measureElement}
              data-index={index}
              style={{ transform: `translateY(${start}px)` }}
            >
              <button
                type="button"
                aria-current={index === currentIndex || undefined}
                title={onCorrectWord && t('review.transcript.utteranceHint')}
                onClick={() => onJump(startSec)}
                onDoubleClick={correct}
                onContextMenu={correct}
              >
                <time>{formatSec(startSec)}</time>
                <b data-others={speakerId === 'spk_others' || undefined}>
                  {speakers.find(({ id }) => id === speakerId)?.label ?? speakerId}
                </b>
                <span>{text}</span>
              </button>
            </li>
          );
        })}
      </ol>
    </div>
  );
});
