import { useTranslation } from 'react-i18next';
import { ToolButton } from '../parts/ToolButton';

export function RegenButton({
  busy,
  hasItems,
  onClick,
}: {
  busy: boolean;
  hasItems: boolean;
  onClick: () => void;
}) {
  const { t } = useTranslation();
  return (
    <ToolButton
      icon="refresh"
      iconClass={busy ? 'icon-spin' : undefined}
      title={t(hasItems ? 'session.card.regenerate' : 'session.card.generate')}
      disabled={busy}
      onClick={onClick}
    />
  );
}
