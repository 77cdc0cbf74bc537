import { useTranslation } from 'react-i18next';
import { FailureSentence } from '../../parts/FailureSentence';
import { Button } from '../../ui/Button';
import { Icon } from '../../ui/Icon';
import { Desk, DeskFoot } from '../Desk';
import { QuizFeedback } from './QuizFeedback';
import { QuizQuestionCard } from './QuizQuestionCard';
import { QuizResults } from './QuizResults';
import styles from './quiz.module.css';
import type { QuizRun, QuizRunOptions, QuizRunState } from './quizRun';
import { useQuizEngine } from './useQuizEngine';

/** One quiz over the whole window. `onClose` gets the promise that what was answered is kept. */
export function QuizRunnerDialog({
  onClose,
  ...options
}: QuizRunOptions & { onClose: (saved: Promise<void>) => void }) {
  const { t } = useTranslation();
  const { run, state } = useQuizEngine(options);
  const { phase, queue, index, answers, error } = state;
  const { endless, count } = options.config;
  const planned = endless ? null : Math.max(count, queue.length);
  const close = () => onClose(run.saved());

  let title = t('quiz.questionN', { n: index + 1 });
  if (phase === 'results') title = t('quiz.resultsTitle');
  else if (phase === 'generating' || phase === 'error') title = t('quiz.sectionTitle');
  else if (planned)
    title = t('quiz.questionOf', { n: Math.min(index + 1, planned), total: planned });

  return (
    <Desk
      title={title}
      aside={endless && phase !== 'results' && <span>{t('quiz.endless')}</span>}
      onClose={close}
    >
      {phase === 'generating' && (
        <>
          <p className={styles.waiting} role="status">
            <Icon name="refresh" className="icon-spin" />
            {t('quiz.generating')}
          </p>
          {/* The model may never answer: what the learner has answered is kept this way. */}
          {answers.length > 0 && (
            <DeskFoot>
              <StopButton run={run} />
            </DeskFoot>
          )}
        </>
      )}
      {phase === 'error' && (
        <>
          <FailureSentence of={error} within="quiz.generationFailed" />
          <Button variant="outline" className={styles.close} autoFocus onClick={close}>
            {t('quiz.close')}
          </Button>
        </>
      )}
      {phase === 'results' && (
        <>
          {Boolean(state.saveError) && (
            <FailureSentence of={state.saveError} within="quiz.savingFailed">
              <Button variant="outline" size="sm" onClick={run.saveAgain}>
                {t('quiz.retry')}
              </Button>
            </FailureSentence>
          )}
          <QuizResults answers={answers} onClose={close} takesFocus />
        </>
      )}
      {(phase === 'question' || phase === 'grading' || phase === 'feedback') && (
        <Question run={run} state={state} isLast={planned !== null && index + 1 >= planned} />
      )}
    </Desk>
  );
}

function Question({ run, state, isLast }: { run: QuizRun; state: QuizRunState; isLast: boolean }) {
  const { t } = useTranslation();
  const { phase, queue, index, answers, lastGrade, error, followUpQueued } = state;
  const item = queue[index]!;
  const isAnswered = phase === 'feedback';
  return (
    <>
      <QuizQuestionCard
        key={item.question.id}
        item={item}
        userAnswer={isAnswered ? answers.at(-1)!.userAnswer : undefined}
        isGrading={phase === 'grading'}
        gradeError={error}
        onAnswerMcq={run.answerMcq}
        onAnswerOpen={run.answerOpen}
      />
      {isAnswered && lastGrade && (
        <QuizFeedback item={item} grade={lastGrade} followUpQueued={followUpQueued} />
      )}
      {answers.length > 0 && (
        <DeskFoot>
          <StopButton run={run} />
          {isAnswered && (
            <Button autoFocus onClick={run.next}>
              {t(isLast ? 'quiz.finish' : 'quiz.next')}
            </Button>
          )}
        </DeskFoot>
      )}
    </>
  );
}

function StopButton({ run }: { run: QuizRun }) {
  const { t } = useTranslation();
  return (
    <Button variant="ghost" size="sm" onClick={run.finish}>
      {t('quiz.stop')}
    </Button>
  );
}
