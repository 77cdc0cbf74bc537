import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { withoutSign } from '../data/format';
import { Icon } from '../ui/Icon';
import { mayShowHint, retireHint } from './audioSourceHint';
import styles from './player.module.css';

const AUTO_HIDE_MS = 12_000;

/** Who hears voices twice learns where the track is chosen. */
export function AudioSourceHint({
  isRelevant,
  isMenuOpen,
  onOpenMenu,
}: {
  /** Both tracks play at this moment. */
  isRelevant: boolean;
  isMenuOpen: boolean;
  onOpenMenu: () => void;
}) {
  const { t } = useTranslation();
  const [state, setState] = useState<'idle' | 'shown' | 'hidden'>('idle');
  useEffect(() => {
    if (state === 'idle' && isRelevant) setState(mayShowHint() ? 'shown' : 'hidden');
    if (state !== 'shown') return;
    const timer = setTimeout(() => setState('hidden'), AUTO_HIDE_MS);
    return () => clearTimeout(timer);
  }, [state, isRelevant]);
  // Whoever has found the menu needs no hint any more.
  useEffect(() => {
    if (!isMenuOpen) return;
    retireHint();
    setState('hidden');
  }, [isMenuOpen]);

  if (state !== 'shown') return null;
  const retire = () => {
    retireHint();
    setState('hidden');
  };
  return (
    <p className={styles.hint} role="status">
      {t('review.audioHint.text')}
      <button
        type="button"
        title={t('review.audioHint.tooltip')}
        onClick={() => {
          retire();
          onOpenMenu();
        }}
      >
        {withoutSign(t('review.audioHint.action'))}
      </button>
      <button
        type="button"
        title={t('review.audioHint.dismiss')}
        aria-label={t('review.audioHint.dismiss')}
        onClick={retire}
      >
        <Icon name="x" />
      </button>
    </p>
  );
}
