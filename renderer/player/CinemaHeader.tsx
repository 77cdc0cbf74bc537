import { useTranslation } from 'react-i18next';
import { formatSec } from '../data/format';
import { useTheme } from '../data/useTheme';
import { Button } from '../ui/Button';
import { DialogTitle } from '../ui/Dialog';
import { Icon } from '../ui/Icon';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../ui/Select';
import { SIDEBAR_TABS, type SidebarTab } from './CinemaSidebar';
import styles from './cinema.module.css';
import type { CinemaProps, Layout } from './SessionCinema';
import { type AudioSource, audioSourcesOf, SOURCE_KEY } from './useSessionReviewAudio';

const NEXT_LAYOUT = { wide: 'split', split: 'compact', compact: 'wide' } as const;

export function CinemaHeader({
  clock,
  timeline,
  sound,
  texts,
  tab,
  onTab,
  layout,
  setLayout,
  onClose,
}: CinemaProps & {
  /** Null while no sidebar is shown. */
  tab: SidebarTab | null;
  onTab: (tab: SidebarTab) => void;
  layout: Layout;
  setLayout: (layout: Layout) => void;
  onClose: () => void;
}) {
  const { t } = useTranslation();
  const { palette } = useTheme();
  const sources = audioSourcesOf(sound.available);
  const layoutTitle = t('review.cinema.layoutTooltip', {
    hint: t(`review.cinema.layout.${layout}`),
  });
  return (
    <header className={styles.head}>
      <DialogTitle>{texts.title || t('nav.meeting')}</DialogTitle>
      <time>
        {formatSec(clock.sec)} / {formatSec(timeline.endSec)}
      </time>
      <div className={styles.tools}>
        {sources.length > 0 && (
          <Select
            value={sound.source ?? ''}
            onValueChange={(source) => sound.choose(source as AudioSource)}
          >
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
              aria-pressed={one === tab}
              onClick={() => onTab(one)}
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
          onClick={() => setLayout(NEXT_LAYOUT[layout])}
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
    </header>
  );
}
