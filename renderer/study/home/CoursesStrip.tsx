import { useTranslation } from 'react-i18next';
import { invoke, subscribe } from '../../data/bridge';
import { anyStudy } from '../../data/gamification';
import { anyOf, type Changes } from '../../data/sessionsBus';
import { useLoaded } from '../../data/useLoaded';
import { Button } from '../../ui/Button';
import { Icon } from '../../ui/Icon';
import { Empty } from '../../ui/messages';
import styles from './CoursesStrip.module.css';
import { LedgerEntry } from './LedgerEntry';

export interface Course {
  id: string;
  name: string;
}

export function CoursesStrip({
  courses,
  onOpenCourse,
  onAddMaterial,
}: {
  courses: Course[];
  onOpenCourse: (id: string) => void;
  onAddMaterial: () => void;
}) {
  const { t } = useTranslation();
  const due = useDueCounts(courses);
  return (
    <LedgerEntry title={t('gamification.courses.title')}>
      {courses.length === 0 ? (
        <Empty text={t('gamification.courses.empty')}>
          <Button onClick={onAddMaterial}>
            <Icon name="plus" />
            {t('gamification.courses.add')}
          </Button>
        </Empty>
      ) : (
        <ul className={styles.courses}>
          {courses.map(({ id, name }) => (
            <li key={id}>
              <button type="button" className={styles.row} onClick={() => onOpenCourse(id)}>
                <Icon name="graduation-cap" />
                <b title={name}>{name}</b>
                <span>{!!due?.get(id) && t('gamification.courses.due', { n: due.get(id) })}</span>
                <Icon name="chevron-right" />
              </button>
            </li>
          ))}
          <li>
            <button type="button" className={styles.row} onClick={onAddMaterial}>
              <Icon name="plus" />
              <span className={styles.add}>{t('gamification.courses.add')}</span>
            </button>
          </li>
        </ul>
      )}
    </LedgerEntry>
  );
}

/** By course; unknown until all have answered. */
function useDueCounts(courses: Course[]): Map<string, number> | undefined {
  const ids = courses.map(({ id }) => id);
  const countDue = async (folderId: string): Promise<[string, number]> => {
    const queue = await invoke('study:queue', { folderId }).catch(() => null);
    return [folderId, queue?.counts.due ?? 0];
  };
  const load = async () => new Map(await Promise.all(ids.map(countDue)));
  return useLoaded(ids.join(), load, courseQueues).value;
}

/** A course answers with what it last knew, and tells when it has counted anew or a card falls due. */
export const courseQueues: Changes = anyOf(anyStudy, (readAgain) =>
  subscribe('folder:viewUpdated', ({ view }) => {
    if (view === 'queue') readAgain();
  }),
);
