import { useEffect, useMemo, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate, usePlace } from '../data/navigation';
import { useSessionItems } from '../data/sessionItems';
import { useSettings } from '../data/settings';
import { lockedSpace } from '../data/space';
import { useSpaceFolders } from '../data/useFolders';
import { Button } from '../ui/Button';
import { cn } from '../ui/cn';
import { rescueFocus } from '../ui/focus';
import { Icon } from '../ui/Icon';
import { CollapsedFoldersList } from './CollapsedFoldersList';
import { FoldersSection } from './FoldersSection';
import { NavRow } from './NavRow';
import { PrimaryNav } from './PrimaryNav';
import { Resizer } from './Resizer';
import { SessionPane } from './SessionPane';
import styles from './Sidebar.module.css';
import { SidebarPanes } from './SidebarPanes';
import { SpaceToggle } from './SpaceToggle';
import { MAX_SIDEBAR_WIDTH, MIN_SIDEBAR_WIDTH } from './sidebarLayout';

/** The ways to everything on the left, above the sessions. Collapsed it shows icons alone. */
export function Sidebar({
  collapsed,
  onToggleCollapsed,
  width,
  onWidthChange,
}: {
  collapsed: boolean;
  onToggleCollapsed: () => void;
  width: number;
  onWidthChange: (width: number) => void;
}) {
  const { t } = useTranslation();
  const { view, space } = usePlace();
  const { openSettings, openFavorites } = useNavigate();
  const { productMode } = useSettings();
  const folders = useSpaceFolders();
  const allItems = useSessionItems();
  const items = useMemo(
    () => allItems.filter((item) => item.session.space === space),
    [allItems, space],
  );
  const list = { folders, items, openFolderId: view.kind === 'folder' ? view.id : null };

  // The control that was pressed goes with its layout; the focus passes to the one that leads back.
  const toggle = useRef<HTMLButtonElement>(null);
  const wasPressed = useRef(false);
  const press = () => {
    wasPressed.current = true;
    onToggleCollapsed();
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: with each layout
  useEffect(() => {
    if (wasPressed.current) toggle.current?.focus({ preventScroll: true });
    else rescueFocus(); // what was chosen in a sidebar that lay over its page is gone
    wasPressed.current = false;
  }, [collapsed]);

  const favorites = (
    <div className={styles.group}>
      <NavRow
        icon="star"
        label={t('nav.favorites')}
        active={view.kind === 'folder' && view.favorites === true}
        collapsed={collapsed}
        onClick={openFavorites}
      />
    </div>
  );
  const top = (
    <div className={cn(styles.scroller, styles.top, collapsed && styles.icons)}>
      {!lockedSpace(productMode) && <SpaceToggle collapsed={collapsed} />}
      <PrimaryNav collapsed={collapsed} />
      {collapsed ? <CollapsedFoldersList {...list} /> : <FoldersSection {...list} space={space} />}
      {!collapsed && favorites}
    </div>
  );
  const settings = (
    <NavRow
      icon="settings"
      label={t('nav.settings')}
      active={view.kind === 'settings'}
      collapsed={collapsed}
      onClick={openSettings}
    />
  );

  if (collapsed) {
    return (
      <nav className={cn(styles.sidebar, styles.collapsed)} data-titles="right">
        {top}
        {favorites}
        <button
          title={t('sidebar.expand')}
          type="button"
          className={styles.expand}
          ref={toggle}
          aria-label={`${t('sidebar.expand')}: ${t('sidebar.sessionsLabel')}`}
          onClick={press}
        >
          <Icon name="panel-right" />
          <span>{t('sidebar.sessionsLabel')}</span>
        </button>
        <footer className={styles.foot}>{settings}</footer>
      </nav>
    );
  }
  return (
    <nav className={styles.sidebar} data-titles="right">
      <SidebarPanes top={top} bottom={<SessionPane items={items} folders={folders} />} />
      <footer className={styles.foot}>
        {settings}
        <Button
          title={t('sidebar.collapse')}
          variant="ghost"
          size="icon-sm"
          ref={toggle}
          aria-label={t('sidebar.collapse')}
          onClick={press}
        >
          <Icon name="panel-left" />
        </Button>
      </footer>
      <Resizer
        orientation="vertical"
        label={t('sidebar.resize')}
        value={width}
        min={MIN_SIDEBAR_WIDTH}
        max={MAX_SIDEBAR_WIDTH}
        // The sidebar begins at the window's edge, so the pointer's place is the width.
        onMove={(event) => onWidthChange(event.clientX)}
        onStep={(direction) => onWidthChange(width + direction * 16)}
      />
    </nav>
  );
}
