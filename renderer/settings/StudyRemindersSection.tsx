import { useTranslation } from 'react-i18next';
import { useSettings } from '../data/settings';
import { Row, Section, Stamp } from '../parts/Section';
import { CheckRow } from '../ui/fields';
import { Choice } from './Choice';
import { useSaving } from './useSaving';

const HOURS = Array.from({ length: 24 }, (_, hour) => hour);

export function StudyRemindersSection() {
  const { t } = useTranslation();
  const { studyReminders = { enabled: true, hour: 19 } } = useSettings();
  const [save, saving] = useSaving();
  const change = (changed: Partial<typeof studyReminders>) =>
    save({ studyReminders: { ...studyReminders, ...changed } });
  return (
    <Section
      id="study-reminders"
      title={t('settings.reminders.title')}
      help={t('settings.reminders.help')}
    >
      <Row>
        <CheckRow
          checked={studyReminders.enabled}
          onChange={(event) => change({ enabled: event.target.checked })}
        >
          {t('settings.reminders.toggle')}
        </CheckRow>
        {studyReminders.enabled && (
          <Row>
            <span className="field-help">{t('settings.reminders.atTime')}</span>
            <Choice
              size="sm"
              label={t('settings.reminders.atTime')}
              value={String(studyReminders.hour)}
              options={HOURS.map((hour) => [String(hour), `${String(hour).padStart(2, '0')}:00`])}
              onChange={(hour) => change({ hour: Number(hour) })}
            />
          </Row>
        )}
      </Row>
      <Stamp of={saving} />
    </Section>
  );
}
