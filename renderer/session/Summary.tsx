import { useDeferredValue, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { Session } from '../../shared/session';
import { subscribe } from '../data/bridge';
import { MarkdownView } from '../parts/MarkdownView';
import type { Contents } from './contents';
import { Missing, Part } from './Part';
import { useReading, type Work } from './work';

/** The summary; while a new one is written, it appears in its place. */
export function Summary({ session, stored }: { session: Session; stored: Contents['summary'] }) {
  const { t } = useTranslation();
  const work = useReading(session, 'summary');
  const written = useDeferredValue(useStreamedSummary(session.id, work, stored));
  const text = written || stored?.text?.trim();
  return (
    <Part
      title={t('kind.summary')}
      pen="summary"
      work={work}
      isThere={Boolean(stored?.text)}
      className="summary"
    >
      {text ? (
        <MarkdownView source={text} className={written && work.isBusy ? 'prose-writing' : ''} />
      ) : (
        stored && (
          <Missing
            work={work}
            text={t('session.summarize.noSummary')}
            busyText={t('session.summarize.summarizing')}
            action={t('session.summarize.summarizeThisMeeting')}
          />
        )
      )}
    </Part>
  );
}

/** What the language model has written so far, until it can be read as the stored summary. */
function useStreamedSummary(
  sessionId: string,
  { isBusy, error }: Work,
  stored: Contents['summary'],
): string {
  const [text, setText] = useState('');
  useEffect(
    () =>
      subscribe('ai:streamDelta', (piece) => {
        if (piece.kind !== 'summary' || piece.sessionId !== sessionId) return;
        if ((piece.extractionId ?? 'primary') === 'primary')
          setText((sofar) => (piece.restart ? '' : sofar) + piece.delta);
      }),
    [sessionId],
  );
  useEffect(() => {
    if (isBusy) setText('');
  }, [isBusy]);

  const replaced = useRef(stored);
  if (isBusy) replaced.current = stored;
  return !error && replaced.current === stored ? text : '';
}
