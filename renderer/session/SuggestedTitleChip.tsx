import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { invoke } from '../data/bridge';
import { sessionsBus } from '../data/sessionsBus';
import { ToolButton } from '../parts/ToolButton';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import styles from './header.module.css';

/** A better title that waits for the user, because somebody chose the present one. */
export function SuggestedTitleChip({
  sessionId,
  suggestion,
}: {
  sessionId: string;
  suggestion: string;
}) {
  const { t } = useTranslation();
  const [isBusy, setIsBusy] = useState(false);
  const settle = (request: Promise<unknown>) => {
    setIsBusy(true);
    // Settled, the suggestion is gone from the session, and this with it.
    request.then(
      () => sessionsBus.emit(sessionId),
      () => setIsBusy(false),
    );
  };
  return (
    <p className={styles.suggestion}>
      <Icon name="sparkles" />
      <span>
        {t('session.suggestedTitle.label')} <b>{suggestion}</b>
      </span>
      <Button
        variant="neutral"
        size="xs"
        disabled={isBusy}
        onClick={() => settle(invoke('sessions:updateTitle', { sessionId, title: suggestion }))}
      >
        {t('session.suggestedTitle.apply')}
      </Button>
      <ToolButton
        icon="x"
        title={t('session.suggestedTitle.dismiss')}
        disabled={isBusy}
        onClick={() => settle(invoke('sessions:setSuggestedTitle', { sessionId, title: '' }))}
      />
    </p>
  );
}
