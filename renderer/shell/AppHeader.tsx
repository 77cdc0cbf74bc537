import type { TFunction } from 'i18next';
import type { CSSProperties } from 'react';
import { useTranslation } from 'react-i18next';
import type { FolderWire, SessionListItem } from '../../shared/records';
import type { Space } from '../../shared/session';
import type { TextKey } from '../../shared/translations';
import { formatSec } from '../data/format';
import { useNavigate, usePlace } from '../data/navigation';
import { useSessionItems } from '../data/sessionItems';
import { useSettings } from '../data/settings';
import { useSpaceFolders } from '../data/useFolders';
import type { View } from '../data/views';
import { BrandLockup, brandFor } from '../parts/Brand';
import { useRecording } from '../recording/context';
import { Button } from '../ui/Button';
import { cn } from '../ui/cn';
import { Icon } from '../ui/Icon';
import styles from './AppHeader.module.css';

/** The strip moves the window where the system draws no title bar of its own; what takes clicks is exempt. */
export const DRAG = { WebkitAppRegion: 'drag' } as CSSProperties;
export const NO_DRAG = { WebkitAppRegion: 'no-drag' } as CSSProperties;

/** Its own buttons lie over the strip. */
const IS_MAC = navigator.platform.includes('Mac');

export function AppHeader({ collapsed }: { collapsed: boolean }) {
  const { t } = useTranslation();
  const { view, space, canGoBack } = usePlace();
  const { goBack } = useNavigate();
  const { productMode } = useSettings();
  const folders = useSpaceFolders();
  const sessions = useSessionItems();
  const title =
    view.kind === 'session'
      ? t(sessionTitleKey(space, sessions, view.id))
      : viewTitle(view, space, folders, t);
  return (
    <header className={styles.bar} style={DRAG}>
      <div className={cn(styles.brand, IS_MAC && styles.mac)}>
        {!collapsed && <BrandLockup brand={brandFor(productMode)} />}
      </div>
      <div className={styles.page}>
        <Button
          title={t('common.back')}
          variant="ghost"
          size="icon-sm"
          style={NO_DRAG}
          aria-label={t('common.back')}
          disabled={!canGoBack}
          onClick={goBack}
        >
          <Icon name="chevron-left" />
        </Button>
        <div className={styles.title}>{title}</div>
        <RecordingButton />
      </div>
    </header>
  );
}

/** Leads to a new recording; while one runs, it shows that from every page and leads to it. */
function RecordingButton() {
  const { t } = useTranslation();
  const { view } = usePlace();
  const { startRecording, openSession } = useNavigate();
  const { sessionInfo, paused, elapsedSec } = useRecording();
  if (!sessionInfo) {
    return (
      <button
        type="button"
        className={styles.record}
        style={NO_DRAG}
        aria-current={view.kind === 'new-recording' ? 'page' : undefined}
        onClick={startRecording}
      >
        <span className={styles.tile}>
          <Icon name="mic" />
        </span>
        {t('nav.newRecording')}
      </button>
    );
  }
  const isOnPage = view.kind === 'session' && view.id === sessionInfo.id;
  return (
    <button
      type="button"
      className={cn(styles.record, styles.running, paused && styles.paused)}
      style={NO_DRAG}
      aria-current={isOnPage ? 'page' : undefined}
      onClick={() => openSession(sessionInfo.id)}
    >
      <span className={styles.tile}>
        <Icon name="mic" />
      </span>
      <span className="sentence">{t(paused ? 'hud.paused' : 'hud.recording')}</span>
      <time>{formatSec(elapsedSec)}</time>
    </button>
  );
}

const TITLE_KEYS: Record<Exclude<View['kind'], 'session' | 'folder'>, TextKey> = {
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

/** A document or a deck of cards is a session of the study space too. */
function sessionTitleKey(space: Space, sessions: SessionListItem[], id: string): TextKey {
  if (space !== 'study') return 'nav.meeting';
  const item = sessions.find(({ session }) => session.id === id);
  const isRecorded =
    item?.session.sources.some((source) => source !== 'imported') || item?.mic.count;
  return isRecorded ? 'nav.lecture' : 'nav.session';
}

function viewTitle(
  view: Exclude<View, { kind: 'session' }>,
  space: Space,
  folders: FolderWire[],
  t: TFunction,
): string {
  if (view.kind !== 'folder') return t(TITLE_KEYS[view.kind]);
  if (view.root) return t(`space.${space}`);
  if (view.inbox) return t('nav.inbox');
  if (view.favorites) return t('nav.favorites');
  if (view.id === null) return t('nav.allSessions');
  return folders.find((folder) => folder.id === view.id)?.name ?? t('nav.folder');
}
