import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { formatSec } from '../data/format';
import { useTheme } from '../data/useTheme';
import { Button } from '../ui/Button';
import { DialogTitle } from '../ui/Dialog';
import { Icon } from '../ui/Icon';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../ui/Select';
import { SIDEBAR_TABS } from './CinemaSidebar';
import styles from './cinema.module.css';
import type { CinemaProps, Sidebar } from './SessionCinema';
import { type AudioSource, audioSourcesOf, SOURCE_KEY } from './useSessionReviewAudio';

const NEXT_LAYOUT = { wide: 'split', split: 'compact', compact: 'wide' } as const;

interface SidebarProps {
  sidebar: Sidebar;
  onSidebar: (sidebar: Sidebar) => void;
  onClose: () => void;
}

export function CinemaHeader({
  clock,
  timeline,
  sound: { source, available, choose },
  texts,
  ...props
}: CinemaProps & SidebarProps) {
  const { t } = useTranslation();
  return (
    <header className={styles.head}>
      <DialogTitle>{texts.title || t('nav.meeting')}</DialogTitle>
      <time>
        {formatSec(clock.sec)} / {formatSec(timeline.endSec)}
      </time>
      <CinemaTools
        {...{ source, available }}
        onSource={choose}
        sidebar={props.sidebar}
        onSidebar={props.onSidebar}
        onClose={props.onClose}
      />
    </header>
  );
}

/** They stay while the time runs. */
const CinemaTools = memo(function CinemaTools({
  source: chosen,
  available,
  onSource,
  sidebar: { tab, layout },
  onSidebar,
  onClose,
}: Pick<CinemaProps['sound'], 'source' | 'available'> & {
  onSource: CinemaProps['sound']['choose'];
} & SidebarProps) {
  const { t } = useTranslation();
  const { palette } = useTheme();
  const sources = audioSourcesOf(available);
  const layoutTitle = t('review.cinema.layoutTooltip', {
    hint: t(`review.cinema.layout.${layout}`),
  });
  return (
    <div className={styles.tools}>
      {sources.length > 0 && (
        <Select value={chosen ?? ''} onValueChange={(next) => onSource(next as AudioSource)}>
          <SelectTrigger
            size="sm"
            title={t('review.audio.sourceHelp')}
            aria-label={t('review.audio.sourceLabel')}
          >
            <SelectValue />
          </SelectTrigger>
          <SelectContent position="popper" data-theme="dark" data-palette={palette}>
            {sources.map((source) => (
              <SelectItem key={source} value={source}>
                {t(SOURCE_KEY[source])}
              </SelectItem>
            ))}
          </SelectContent>
        </Select>
      )}
      <div className="segmented">
        {SIDEBAR_TABS.map((one) => (
          <button
            type="button"
            key={one}
            title={t(`review.cinema.tabTooltip.${one}`)}
            aria-pressed={one === tab && layout !== 'compact'}
            onClick={() => onSidebar({ tab: one, layout: layout === 'compact' ? 'wide' : layout })}
          >
            {t(`review.cinema.tab.${one}`)}
          </button>
        ))}
      </div>
      <Button
        variant="ghost"
        size="icon-sm"
        title={layoutTitle}
        aria-label={layoutTitle}
        onClick={() => onSidebar({ tab, layout: NEXT_LAYOUT[layout] })}
      >
        <Icon name={`layout-${layout}`} />
      </Button>
      <Button
        variant="ghost"
        size="sm"
        title={t('review.cinema.closeTooltip')}
        aria-label={t('common.close')}
        onClick={onClose}
      >
        <span>{t('common.close')}</span>
        <Icon name="x" />
      </Button>
    </div>
  );
});
