import { useDeferredValue, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { Session } from '../../shared/session';
import { invoke, subscribe } from '../bridge';
import { useLoaded } from '../shell/useLoaded';
import { MarkdownView } from '../study/MarkdownView';
import { Missing, Part } from './Part';
import { useReading, type Work } from './work';

/** The summary; while a new one is written, it appears in its place. */
export function Summary({ session }: { session: Session }) {
  const { t } = useTranslation();
  const work = useReading(session, 'summary');
  const { value } = useLoaded(session.id, () => invoke('summary:get', { sessionId: session.id }));
  const written = useDeferredValue(useStreamedSummary(session.id, work, value));
  const text = written || value?.text?.trim();
  return (
    <Part
      title={t('kind.summary')}
      pen="summary"
      work={work}
      isThere={Boolean(value?.text)}
      className="summary"
    >
      {text ? (
        <MarkdownView source={text} className={written && work.isBusy ? 'prose-writing' : ''} />
      ) : (
        value && (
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
  stored: object | undefined,
): string {
  const [text, setText] = useState('');
  useEffect(
    () =>
      subscribe('ai:streamDelta', (piece) => {
        if (piece.kind !== 'summary' || piece.sessionId !== sessionId) return;
        if ((piece.extractionId ?? 'primary') === 'primary')
          setText((sofar) => sofar + piece.delta);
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
