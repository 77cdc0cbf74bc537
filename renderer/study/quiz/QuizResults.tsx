import { useEffect, useId, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { verdictForScore } from '../../../shared/quizVerdict';
import type { QuizAnswerRecordWire as QuizAnswerRecord } from '../../../shared/records';
import { normalizeInlineLatex } from '../../parts/inlineLatex';
import { Button } from '../../ui/Button';
import { Icon } from '../../ui/Icon';
import { DeskFoot } from '../Desk';
import styles from './quiz.module.css';
import { meanScore } from './quizRun';

/**
 * How a quiz went, and every answer to look at again. With `takesFocus` they come in the place of what
 * had the focus.
 */
export function QuizResults({
  answers,
  onClose,
  takesFocus = false,
}: {
  answers: QuizAnswerRecord[];
  onClose: () => void;
  takesFocus?: boolean;
}) {
  const { t } = useTranslation();
  const heading = useRef<HTMLHeadingElement>(null);
  useEffect(() => {
    if (takesFocus) heading.current?.focus();
  }, [takesFocus]);
  const correct = answers.filter(({ verdict }) => verdict === 'correct').length;
  return (
    <>
      <div className={styles.score}>
        <ScoreRing scorePct={Math.round(meanScore(answers))} />
        <div>
          <h2 ref={heading} tabIndex={-1}>
            {t('quiz.scoreOf', { correct, total: answers.length })}
          </h2>
          <p>{t('quiz.scoreHint')}</p>
        </div>
      </div>
      <h2>{t('quiz.review')}</h2>
      <div className={styles.rows}>
        {answers.map((record) => (
          <ReviewRow key={record.question.id} record={record} />
        ))}
      </div>
      <DeskFoot>
        <Button onClick={onClose}>{t('quiz.close')}</Button>
      </DeskFoot>
    </>
  );
}

const CIRCLE = 2 * Math.PI * 44;

function ScoreRing({ scorePct }: { scorePct: number }) {
  return (
    <div className={styles.ringBox} data-mark={verdictForScore(scorePct)}>
      <svg className={styles.ring} viewBox="0 0 100 100" aria-hidden="true">
        <circle cx="50" cy="50" r="44" />
        {scorePct > 0 && (
          <circle
            cx="50"
            cy="50"
            r="44"
            strokeDasharray={`${(scorePct / 100) * CIRCLE} ${CIRCLE}`}
          />
        )}
      </svg>
      <b>{scorePct}%</b>
    </div>
  );
}

export function ReviewRow({ record }: { record: QuizAnswerRecord }) {
  const { t } = useTranslation();
  const [isOpen, setIsOpen] = useState(false);
  const id = useId();
  const { question, userAnswer, scorePct, verdict, feedback } = record;
  const expected =
    question.kind === 'mcq'
      ? question.options?.[question.correctIndex ?? 0]
      : question.expectedAnswer;
  return (
    <>
      <button
        type="button"
        className={styles.row}
        data-mark={verdict}
        aria-expanded={isOpen}
        aria-controls={isOpen ? id : undefined}
        onClick={() => setIsOpen(!isOpen)}
      >
        <i aria-hidden="true" />
        <b>{normalizeInlineLatex(question.question)}</b>
        <span>
          <span className="visually-hidden">{t(`quiz.${verdict}`)} </span>
          {Math.round(scorePct)}%
        </span>
        <Icon name="chevron-down" />
      </button>
      {isOpen && (
        <div id={id} className={styles.more}>
          <p>
            <b>{t('quiz.yourAnswer')}:</b> {normalizeInlineLatex(userAnswer)}
          </p>
          {expected && (
            <p>
              <b>{t('quiz.expectedAnswer')}:</b> {normalizeInlineLatex(expected)}
            </p>
          )}
          {feedback && <p>{normalizeInlineLatex(feedback)}</p>}
          {question.explanation && <p>{normalizeInlineLatex(question.explanation)}</p>}
        </div>
      )}
    </>
  );
}
