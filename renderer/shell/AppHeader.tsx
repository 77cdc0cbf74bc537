import type { TFunction } from 'i18next';
import type { CSSProperties } from 'react';
import { useTranslation } from 'react-i18next';
import type { FolderWire } from '../../shared/records';
import type { Space } from '../../shared/session';
import type { View } from '../data/views';
import { type Brand, BrandLockup } from '../parts/Brand';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import { Hint } from '../ui/Tooltip';

/** The strip moves the window where the system draws no title bar of its own; what takes clicks is exempt. */
export const DRAG = { WebkitAppRegion: 'drag' } as CSSProperties;
export const NO_DRAG = { WebkitAppRegion: 'no-drag' } as CSSProperties;

const IS_MAC = navigator.platform.includes('Mac');

export function AppHeader({
  view,
  space,
  folders,
  canGoBack,
  onBack,
  onNewRecording,
  collapsed,
  brand,
}: {
  view: View;
  space: Space;
  folders: FolderWire[];
  canGoBack: boolean;
  onBack: () => void;
  onNewRecording: () => void;
  collapsed: boolean;
  brand: Brand;
}) {
  const { t } = useTranslation();
  return (
    <header className="titlebar" style={DRAG}>
      <div className="titlebar-brand" data-mac={IS_MAC || undefined}>
        {!collapsed && <BrandLockup brand={brand} />}
      </div>
      <div className="titlebar-page">
        <Hint text={t('common.back')}>
          <Button
            variant="ghost"
            size="icon-sm"
            style={NO_DRAG}
            aria-label={t('common.back')}
            disabled={!canGoBack}
            onClick={onBack}
          >
            <Icon name="chevron-left" />
          </Button>
        </Hint>
        <div className="titlebar-title">{viewTitle(view, space, folders, t)}</div>
        <button
          type="button"
          className="new-recording"
          style={NO_DRAG}
          title={t('nav.newRecording')}
          aria-current={view.kind === 'new-recording' ? 'page' : undefined}
          onClick={onNewRecording}
        >
          <span className="new-recording-tile">
            <Icon name="mic" />
          </span>
          <span className="new-recording-text">{t('nav.newRecording')}</span>
        </button>
      </div>
    </header>
  );
}

const TITLE_KEYS: Record<Exclude<View['kind'], 'session' | 'folder'>, string> = {
  'new-recording': 'nav.newRecording',
  people: 'nav.people',
  person: 'nav.person',
  organisations: 'nav.organisations',
  organisation: 'nav.organisation',
  projects: 'nav.projects',
  project: 'nav.project',
  search: 'nav.search',
  settings: 'nav.settings',
  'relation-types': 'nav.relationTypes',
  'study-home': 'nav.studyHome',
  'study-progress': 'nav.progress',
};

export function viewTitle(view: View, space: Space, folders: FolderWire[], t: TFunction): string {
  if (view.kind === 'session') return t(space === 'study' ? 'nav.session' : 'nav.meeting');
  if (view.kind !== 'folder') return t(TITLE_KEYS[view.kind]);
  if (view.root) return t(`space.${space}`);
  if (view.inbox) return t('nav.inbox');
  if (view.favorites) return t('nav.favorites');
  if (view.id === null) return t('nav.allSessions');
  return folders.find((folder) => folder.id === view.id)?.name ?? t('nav.folder');
}
