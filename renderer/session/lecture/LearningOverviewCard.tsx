import { useTranslation } from 'react-i18next';
import { Icon } from '../../ui/Icon';
import { countWords, estimateStudyMinutes, mainTakeaway } from './learning';
import styles from './overview.module.css';

/** Each with the word for one of it and for several. */
const STATS = [
  ['topics', 'study.overview.topic', 'study.overview.topics'],
  ['key_concepts', 'study.overview.concept', 'study.overview.concepts'],
  ['flashcards', 'study.overview.flashcard', 'study.overview.flashcards'],
  ['open_questions', 'study.overview.openQuestion', 'study.overview.openQuestions'],
] as const;

/** What the lecture comes down to, and how much there is to learn. */
export function LearningOverviewCard({
  summary,
  countOf,
  onJump,
}: {
  summary: string | null;
  countOf: (artifactTypeId: string) => number;
  onJump: (artifactTypeId: string) => void;
}) {
  const { t } = useTranslation();
  const idea = mainTakeaway(summary);
  const stats = STATS.filter(([id]) => countOf(id) > 0);
  if (!idea && stats.length === 0) return null;
  const minutes = estimateStudyMinutes({
    summaryWords: countWords(summary),
    concepts: countOf('key_concepts'),
    flashcards: countOf('flashcards'),
    openQuestions: countOf('open_questions'),
  });
  return (
    <section className={styles.idea}>
      {idea && (
        <>
          <h2>
            <Icon name="sparkles" />
            {t('study.overview.mainIdea')}
          </h2>
          <p>{idea}</p>
        </>
      )}
      {stats.length > 0 && (
        <div className={styles.stats}>
          {stats.map(([id, one, several]) => (
            <button type="button" key={id} onClick={() => onJump(id)}>
              <b>{countOf(id)}</b> {t(countOf(id) === 1 ? one : several)}
            </button>
          ))}
          <span>
            <Icon name="clock" />
            {t('study.overview.studyTime', { minutes })}
          </span>
        </div>
      )}
    </section>
  );
}
