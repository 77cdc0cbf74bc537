import { useTranslation } from 'react-i18next';
import { Empty } from '../ui/messages';
import './study.css';

/** The quizzes taken so far: none, since there is no quiz to take yet. */
export function StudyProgressView() {
  const { t } = useTranslation();
  return (
    <div className="page study-page">
      <h1>{t('quiz.progress.title')}</h1>
      <Empty text={t('quiz.progress.empty')} />
    </div>
  );
}
