import { useTranslation } from 'react-i18next';
import { useNavigate } from '../data/navigation';
import { Section } from '../parts/Section';
import { Button } from '../ui/Button';

export function RelationTypesCard() {
  const { t } = useTranslation();
  const { open } = useNavigate();
  return (
    <Section
      id="relations"
      title={t('settings.relations.title')}
      help={t('settings.relations.help')}
      action={
        <Button variant="neutral" size="sm" onClick={() => open({ kind: 'relation-types' })}>
          {t('settings.relations.manage')}
        </Button>
      }
    />
  );
}
