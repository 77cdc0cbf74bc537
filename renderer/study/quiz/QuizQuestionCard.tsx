import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { FailureSentence } from '../../parts/FailureSentence';
import { normalizeInlineLatex } from '../../parts/inlineLatex';
import { Button } from '../../ui/Button';
import { Textarea } from '../../ui/fields';
import { Icon } from '../../ui/Icon';
import styles from './quiz.module.css';
import type { QuizQueueItem } from './quizRun';

/** The question on its card, and what answers it below. `userAnswer` is there once it was answered. */
export function QuizQuestionCard({
  item: { question, followUpOf },
  userAnswer,
  isGrading,
  gradeError,
  onAnswerMcq,
  onAnswerOpen,
}: {
  item: QuizQueueItem;
  userAnswer?: string;
  isGrading: boolean;
  gradeError: unknown;
  onAnswerMcq: (optionIndex: number) => void;
  onAnswerOpen: (text: string) => void;
}) {
  const { t } = useTranslation();
  const card = useRef<HTMLDivElement>(null);
  // The keyboard goes on from the question.
  useEffect(() => card.current?.focus(), []);
  return (
    <>
      <div className={styles.asked}>
        <small>{followUpOf && t('quiz.followUp')}</small>
        <div className="ruled">
          <p
            ref={question.kind === 'mcq' ? card : null}
            tabIndex={-1}
            id="quiz-question"
            className={styles.said}
          >
            {normalizeInlineLatex(question.question)}
          </p>
        </div>
      </div>
      {question.kind === 'mcq' ? (
        <div className={styles.options}>
          {question.options?.map((option, index) => (
            <button
              key={option}
              type="button"
              className={styles.option}
              disabled={userAnswer !== undefined}
              data-mark={markOf(option, index === question.correctIndex, userAnswer)}
              onClick={() => onAnswerMcq(index)}
            >
              {normalizeInlineLatex(option)}
              <OptionMark mark={markOf(option, index === question.correctIndex, userAnswer)} />
            </button>
          ))}
        </div>
      ) : (
        <OpenAnswer {...{ userAnswer, isGrading, gradeError, onAnswerOpen }} />
      )}
    </>
  );
}

type Mark = 'correct' | 'wrong' | undefined;

function markOf(option: string, isRight: boolean, userAnswer: string | undefined): Mark {
  if (userAnswer === undefined) return undefined;
  if (isRight) return 'correct';
  return option === userAnswer ? 'wrong' : undefined;
}

function OptionMark({ mark }: { mark: Mark }) {
  const { t } = useTranslation();
  if (!mark) return null;
  return (
    <>
      <Icon name={mark === 'correct' ? 'check' : 'x'} />
      <span className="visually-hidden">{t(`quiz.${mark}`)}</span>
    </>
  );
}

function OpenAnswer({
  userAnswer,
  isGrading,
  gradeError,
  onAnswerOpen,
}: {
  userAnswer?: string;
  isGrading: boolean;
  gradeError: unknown;
  onAnswerOpen: (text: string) => void;
}) {
  const { t } = useTranslation();
  const [text, setText] = useState('');
  const box = useRef<HTMLTextAreaElement>(null);
  const isAnswered = userAnswer !== undefined;
  const hasFailed = Boolean(gradeError);
  useEffect(() => box.current?.focus(), []);
  let label = t('quiz.submit');
  if (isGrading) label = t('quiz.grading');
  else if (hasFailed) label = t('quiz.retry');
  return (
    <form
      className={styles.answerBox}
      onSubmit={(event) => {
        event.preventDefault();
        onAnswerOpen(text.trim());
      }}
    >
      <Textarea
        ref={box}
        rows={4}
        aria-labelledby="quiz-question"
        placeholder={t('quiz.openAnswerPlaceholder')}
        readOnly={isAnswered || isGrading}
        value={userAnswer ?? text}
        onChange={({ target }) => setText(target.value)}
      />
      {hasFailed && <FailureSentence of={gradeError} within="quiz.gradingFailed" />}
      {!isAnswered && (
        <Button type="submit" size="sm" disabled={isGrading || !text.trim()}>
          {label}
        </Button>
      )}
    </form>
  );
}
