import { useTranslation } from 'react-i18next';
import type { ConceptMastery, StudyQueue } from '../../../shared/contracts/study';
import { invoke } from '../../data/bridge';
import type { Changes } from '../../data/sessionsBus';
import { useLoaded } from '../../data/useLoaded';
import { cn } from '../../ui/cn';
import { type Bucket, bucketsOf, strongest, weakest } from './course';
import styles from './course.module.css';

const COLORS: Record<Bucket, string> = {
  strong: 'var(--strong)',
  fading: 'var(--fading)',
  due: 'var(--due)',
  new: 'var(--fresh)',
};

/** Where the learner stands: how well the cards are known, and which concepts least and best. */
export function FolderMasteryCard({
  folderId,
  counts,
  dependsOn,
  onReview,
}: {
  folderId: string;
  /** Undefined until the cards are counted. */
  counts: StudyQueue['counts'] | undefined;
  /** When the concepts may have been tested again. */
  dependsOn: Changes;
  onReview: (mode: 'fading' | 'due') => void;
}) {
  const { t } = useTranslation();
  const { value } = useLoaded(
    folderId,
    () => invoke('study:conceptMastery', { folderId }),
    dependsOn,
  );
  const concepts = value?.concepts ?? [];
  const hasCards = counts !== undefined && counts.total > 0;
  if (!hasCards && concepts.length === 0) return null;
  return (
    <section className={styles.mastery}>
      <h2>{t('folder.mastery.title')}</h2>
      {hasCards && <Buckets counts={counts} onReview={onReview} />}
      {concepts.length > 0 && (
        <div className={cn('margin-line', styles.concepts)}>
          <ConceptList
            title={t('folder.mastery.needsWork')}
            items={weakest(concepts)}
            emptyText={t('folder.mastery.needsWorkEmpty')}
            color={COLORS.fading}
          />
          <ConceptList
            title={t('folder.mastery.strongest')}
            items={strongest(concepts)}
            emptyText={t('folder.mastery.strongestEmpty')}
            color={COLORS.strong}
          />
        </div>
      )}
    </section>
  );
}

function Buckets({
  counts,
  onReview,
}: {
  counts: StudyQueue['counts'];
  onReview: (mode: 'fading' | 'due') => void;
}) {
  const { t } = useTranslation();
  const buckets = bucketsOf(counts);
  return (
    <>
      <div className={styles.bar}>
        {buckets.map(
          ([bucket, count]) =>
            count > 0 && (
              <i
                key={bucket}
                style={{ '--part': count, '--pen': COLORS[bucket] }}
                title={`${count} ${t(`folder.mastery.${bucket}`)}`}
              />
            ),
        )}
      </div>
      <div className={styles.buckets}>
        {buckets.map(([bucket, count]) => {
          const content = (
            <>
              <b>{count}</b>
              {t(`folder.mastery.${bucket}`)}
            </>
          );
          const style = { '--pen': COLORS[bucket] };
          const isOpen = (bucket === 'fading' || bucket === 'due') && count > 0;
          return isOpen ? (
            <button type="button" key={bucket} style={style} onClick={() => onReview(bucket)}>
              {content}
            </button>
          ) : (
            <span key={bucket} style={style}>
              {content}
            </span>
          );
        })}
      </div>
    </>
  );
}

/** Too short a bar would look like none. */
const SHORTEST_PCT = 4;

export function ConceptList({
  title,
  items,
  emptyText,
  color,
}: {
  title: string;
  items: ConceptMastery[];
  emptyText: string;
  color: string;
}) {
  return (
    <section>
      <h3>{title}</h3>
      {items.length === 0 ? (
        <p>{emptyText}</p>
      ) : (
        <ul style={{ '--pen': color }}>
          {items.map(({ concept, avgScorePct }) => {
            const percent = Math.round(avgScorePct);
            return (
              <li key={concept} title={concept}>
                <span>{concept}</span>
                <small>{percent}%</small>
                <div className="progress">
                  <span style={{ width: `${Math.max(SHORTEST_PCT, percent)}%` }} />
                </div>
              </li>
            );
          })}
        </ul>
      )}
    </section>
  );
}
