import { useVirtualizer } from '@tanstack/react-virtual';
import { memo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { TranscriptWire } from '../../shared/contracts/transcription';
import { invoke } from '../data/bridge';
import { formatSec } from '../data/format';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import { EditableText } from './EditableText';
import styles from './RawTranscriptEditor.module.css';

const ROW_PX = 44;

/** Every line of the transcript as it was recognised, to be put right. */
export const RawTranscriptEditor = memo(function RawTranscriptEditor({
  sessionId,
  transcript,
  setTranscript,
  onCorrectWord,
}: {
  sessionId: string;
  transcript: TranscriptWire;
  setTranscript: (transcript: TranscriptWire | null) => void;
  onCorrectWord: (word: string) => void;
}) {
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useState(false);
  const { language: code } = transcript;
  const language = code
    ? t(`lang.${code}`, { defaultValue: code })
    : t('session.rawTranscriptUnknown');
  return (
    <section className={styles.raw}>
      <div className={styles.head}>
        <button type="button" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
          <Icon name="chevron-right" />
          <span className="sentence">{t('session.rawTranscript', { language })}</span>
        </button>
        <Button
          variant="neutral"
          size="sm"
          title={t('session.summarize.correctWordTooltip')}
          // The selection would be gone with the focus.
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => onCorrectWord(String(getSelection() ?? '').trim())}
        >
          <span className="sentence">{t('session.summarize.correctWord')}</span>
        </Button>
      </div>
      {isOpen && <Lines {...{ sessionId, transcript, setTranscript, onCorrectWord }} />}
    </section>
  );
});

/** Only the lines in sight are there: a day of meetings has thousands. */
function Lines({
  sessionId,
  transcript: { speakers, utterances },
  setTranscript,
  onCorrectWord,
}: {
  sessionId: string;
  transcript: TranscriptWire;
  setTranscript: (transcript: TranscriptWire | null) => void;
  onCorrectWord: (word: string) => void;
}) {
  const scroller = useRef<HTMLDivElement>(null);
  const list = useVirtualizer({
    count: utterances.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => ROW_PX,
    getItemKey: (index) => utterances[index]?.id ?? index,
    overscan: 12,
  });
  const save = async (utteranceId: string, text: string) => {
    await invoke('transcript:updateUtterance', { sessionId, utteranceId, text });
    setTranscript((await invoke('transcription:get', { sessionId })).transcript);
  };
  return (
    <div ref={scroller} className={styles.lines}>
      <ol style={{ height: list.getTotalSize() }}>
        {list.getVirtualItems().map(({ index, key, start }) => {
          const utterance = utterances[index];
          if (!utterance) return null;
          const { id, speakerId, startSec, text } = utterance;
          return (
            <li
              key={key}
              ref={list.measureElement}
              data-index={index}
              style={{ transform: `translateY(${start}px)` }}
            >
              <time>{formatSec(startSec)}</time>
              <b data-others={speakerId === 'spk_others' || undefined}>
                {speakers.find((speaker) => speaker.id === speakerId)?.label ?? speakerId}
              </b>
              <EditableText
                value={text}
                multiline
                maxLength={8192}
                onSave={(next) => save(id, next)}
                onPickWord={onCorrectWord}
              />
            </li>
          );
        })}
      </ol>
    </div>
  );
}
