import { useId } from 'react';
import { useTranslation } from 'react-i18next';
import type { FolderWire } from '../../shared/records';
import type { TextKey } from '../../shared/translations';
import { useFolders } from '../data/useFolders';
import { Input, Label } from '../ui/fields';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../ui/Select';
import styles from './CourseChoice.module.css';

const NEW_COURSE = 'new';

export interface ChosenCourse {
  /** Empty: a new course, of the name that was typed. */
  courseId: string;
  courseName: string;
}

export function CourseChoice({
  courseId,
  courseName,
  label = 'gamification.add.course',
  disabled,
  onChange,
}: ChosenCourse & {
  label?: TextKey;
  disabled?: boolean;
  onChange: (changes: Partial<ChosenCourse>) => void;
}) {
  const { t } = useTranslation();
  const courses = useCourses();
  const isKnown = courses.some(({ id }) => id === courseId);
  const id = useId();
  return (
    <div className="field">
      <Label htmlFor={id}>{t(label)}</Label>
      <div className={styles.course}>
        <Select
          value={isKnown ? courseId : NEW_COURSE}
          disabled={disabled}
          onValueChange={(chosen) => onChange({ courseId: chosen === NEW_COURSE ? '' : chosen })}
        >
          <SelectTrigger id={id}>
            <SelectValue />
          </SelectTrigger>
          <SelectContent position="popper" align="start">
            <SelectItem value={NEW_COURSE}>{t('gamification.add.newCourse')}</SelectItem>
            {courses.map((course) => (
              <SelectItem key={course.id} value={course.id}>
                {course.name}
              </SelectItem>
            ))}
          </SelectContent>
        </Select>
        {!isKnown && (
          <Input
            value={courseName}
            disabled={disabled}
            maxLength={128}
            aria-label={t('gamification.add.courseNamePlaceholder')}
            placeholder={t('gamification.add.courseNamePlaceholder')}
            onChange={({ target }) => onChange({ courseName: target.value })}
          />
        )}
      </div>
    </div>
  );
}

/** Only folders that hold what one puts there: others fill themselves. */
export function useCourses(): FolderWire[] {
  const { folders } = useFolders();
  return (folders ?? []).filter(({ kind, space }) => kind === 'manual' && space === 'study');
}
