import { useTranslation } from 'react-i18next';
import { invoke } from '../../data/bridge';
import { anyStudy } from '../../data/gamification';
import { useLoaded } from '../../data/useLoaded';
import { QuizHistory } from '../../study/quiz/QuizHistory';
import { Icon } from '../../ui/Icon';
import { Progress } from '../../ui/messages';
import { conceptBreakdown, latestAttempt } from './learning';
import styles from './overview.module.css';

/** What the last quiz on a lecture has shown. */
export function LearningProgressCard({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation();
  const { value } = useLoaded(
    sessionId,
    () => invoke('quiz:listAttempts', { sessionId }),
    anyStudy,
  );
  const attempts = value?.attempts ?? [];
  const latest = latestAttempt(attempts);
  if (!latest) return null;
  const percent = Math.round(latest.scorePct);
  const { correct, total } = latest;
  const { strong, needsReview } = conceptBreakdown(latest);
  return (
    <section className={styles.understanding} data-band={bandOf(percent)}>
      <h2>{t('study.progress.title')}</h2>
      <p className={styles.percent}>
        <b>{percent}</b>%<span>{t('study.progress.latest', { correct, total })}</span>
      </p>
      <Progress part={Math.max(percent, 2) / 100} label={t('study.progress.title')} />
      <div className={styles.areas}>
        {strong.length > 0 && (
          <div>
            <h3>{t('study.progress.strong')}</h3>
            <ul>
              {strong.map((concept) => (
                <li key={concept}>
                  <Icon name="check" />
                  {concept}
                </li>
              ))}
            </ul>
          </div>
        )}
        {needsReview.length > 0 && (
          <div>
            <h3>{t('study.progress.needsReview')}</h3>
            <ul>
              {needsReview.map((concept) => (
                <li key={concept}>
                  <span className="pen" />
                  {concept}
                </li>
              ))}
            </ul>
          </div>
        )}
      </div>
      <QuizHistory attempts={attempts} />
    </section>
  );
}

function bandOf(percent: number): 'good' | 'fair' | 'poor' {
  if (percent >= 80) return 'good';
  return percent >= 50 ? 'fair' : 'poor';
}
