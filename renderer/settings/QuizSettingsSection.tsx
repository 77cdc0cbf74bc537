import { useTranslation } from 'react-i18next';
import { useSettings } from '../data/settings';
import { Section, Stamp } from '../parts/Section';
import { CheckBlock } from './CheckBlock';
import { useSaving } from './useSaving';

export function QuizSettingsSection() {
  const { t } = useTranslation();
  const { quizOpenQuestions = false } = useSettings();
  const [save, saving] = useSaving();
  return (
    <Section id="quiz" title={t('settings.quiz.title')} help={t('settings.quiz.help')}>
      <CheckBlock
        label={t('settings.quiz.openQuestions')}
        help={t('settings.quiz.openQuestionsHint')}
        checked={quizOpenQuestions}
        onChange={(next) => save({ quizOpenQuestions: next })}
      />
      <Stamp of={saving} />
    </Section>
  );
}
