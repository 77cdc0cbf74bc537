import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { invoke } from '../../data/bridge';
import { useAiStatus } from '../../parts/AiStatus';
import { CardText } from '../../parts/CardText';
import { Button } from '../../ui/Button';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '../../ui/DropdownMenu';
import { Icon } from '../../ui/Icon';
import { ErrorLine } from '../../ui/messages';
import type { ReviewCard } from './review';
import styles from './review.module.css';

export const EXPLAIN_STYLES = ['eli12', 'analogy', 'math', 'exam', 'plain', 'code'] as const;

/** Has the language model say a card in other words, or write a harder one about the same. */
export function CardActions({ card }: { card: ReviewCard }) {
  const { t } = useTranslation();
  const { requireAi, reportError } = useAiStatus();
  const isAsking = useRef(false);
  const [busy, setBusy] = useState<'explain' | 'deeper' | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  const [explanation, setExplanation] = useState<string | null>(null);
  const [deeper, setDeeper] = useState<string | null>(null);

  // It may come below the window's edge.
  const answered = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (hasFailed || explanation || deeper) answered.current?.scrollIntoView({ block: 'nearest' });
  }, [hasFailed, explanation, deeper]);

  const { sessionId, itemKey, front, back } = card;
  const ask = async (
    what: 'explain' | 'deeper',
    request: (about: {
      sessionId: string;
      extractionId?: string;
      front: string;
      back: string;
    }) => Promise<void>,
  ) => {
    if (isAsking.current || !sessionId) return;
    isAsking.current = true;
    try {
      if (!(await requireAi())) return;
      setBusy(what);
      setHasFailed(false);
      const extractionId = itemKey?.split('/')[0];
      await request({ sessionId, ...(extractionId && { extractionId }), front, back });
    } catch (failure) {
      setHasFailed(!reportError(failure));
    } finally {
      isAsking.current = false;
      setBusy(null);
    }
  };
  const explain = (style?: (typeof EXPLAIN_STYLES)[number]) =>
    ask('explain', async (about) => {
      const answer = await invoke('study:explainCard', { ...about, ...(style && { style }) });
      setExplanation(answer.explanation);
    });
  const goDeeper = () =>
    ask('deeper', async (about) => setDeeper((await invoke('study:deeperCard', about)).front));

  const isBusy = busy !== null;
  return (
    <>
      <div className={styles.actions}>
        <span className={styles.split}>
          <Button variant="ghost" size="sm" disabled={isBusy} onClick={() => void explain()}>
            <Icon name="bulb" />
            {t(
              busy === 'explain'
                ? 'study.flashcardReview.explaining'
                : 'study.flashcardReview.explainDifferently',
            )}
          </Button>
          <DropdownMenu>
            <DropdownMenuTrigger asChild>
              <Button
                variant="ghost"
                size="sm"
                disabled={isBusy}
                title={t('study.flashcardReview.explainMenu')}
                aria-label={t('study.flashcardReview.explainMenu')}
              >
                <Icon name="chevron-down" />
              </Button>
            </DropdownMenuTrigger>
            <DropdownMenuContent align="start">
              {EXPLAIN_STYLES.map((style) => (
                <DropdownMenuItem key={style} onSelect={() => void explain(style)}>
                  {t(`study.flashcardReview.explainStyles.${style}`)}
                </DropdownMenuItem>
              ))}
            </DropdownMenuContent>
          </DropdownMenu>
        </span>
        <Button variant="ghost" size="sm" disabled={isBusy} onClick={() => void goDeeper()}>
          <Icon name="telescope" />
          {t(
            busy === 'deeper'
              ? 'study.flashcardReview.deepening'
              : 'study.flashcardReview.goDeeper',
          )}
        </Button>
      </div>
      <div ref={answered}>
        {hasFailed && <ErrorLine>{t('study.flashcardReview.actionFailed')}</ErrorLine>}
        <div role="status">
          {explanation && (
            <section className={styles.another}>
              <h2>{t('study.flashcardReview.anotherWay')}</h2>
              <CardText text={explanation} />
            </section>
          )}
          {deeper && (
            <p className={styles.deeper}>
              {t('study.flashcardReview.deeperAdded')}
              <b>“{deeper}”</b>
            </p>
          )}
        </div>
      </div>
    </>
  );
}
