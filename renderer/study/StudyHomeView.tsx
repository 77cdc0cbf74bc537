import { useTranslation } from 'react-i18next';
import { useNavigate } from '../data/navigation';
import { useSpaceFolders } from '../data/useFolders';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import { Empty } from '../ui/messages';
import './study.css';

/** The landing page of the study space: the user's courses. */
export function StudyHomeView() {
  const { t } = useTranslation();
  const courses = useSpaceFolders();
  const { openFolder, startRecording } = useNavigate();
  const record = (
    <Button variant="secondary" size="sm" onClick={startRecording}>
      {t('nav.newRecording')}
    </Button>
  );
  return (
    <div className="page study-page">
      <h1>{t('nav.studyHome')}</h1>
      <h2>{t('gamification.courses.title')}</h2>
      {courses.length === 0 ? (
        <Empty text={t('gamification.courses.empty')}>{record}</Empty>
      ) : (
        <ul>
          {courses.map((course) => (
            <li key={course.id}>
              <button type="button" className="course" onClick={() => openFolder(course.id)}>
                <Icon name="graduation-cap" />
                <b>{course.name}</b>
                <Icon name="chevron-right" />
              </button>
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}
