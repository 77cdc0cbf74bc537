import { memo, useEffect, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { FolderWire } from '../../shared/records';
import type { Space } from '../../shared/session';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import { Hint } from '../ui/Tooltip';
import { FolderLensReconcileDialog } from './FolderLensReconcileDialog';
import { FolderTree } from './FolderTree';
import { NavRow } from './NavRow';
import { PrimaryNav } from './PrimaryNav';
import { Resizer } from './Resizer';
import { SessionPane } from './SessionPane';
import { SidebarPanes } from './SidebarPanes';
import { SpaceToggle } from './SpaceToggle';
import './sidebar.css';
import { useSessionItems } from '../data/sessionItems';
import type { View } from '../data/views';
import { MAX_SIDEBAR_WIDTH, MIN_SIDEBAR_WIDTH } from './sidebarLayout';
import { useFolderDrops } from './useFolderDrops';

export interface SidebarProps {
  view: View;
  onSelect: (view: View) => void;
  space: Space;
  onSwitchSpace: (space: Space) => void;
  /** The product mode holds the window in one space. */
  spaceLocked: boolean;
  collapsed: boolean;
  onToggleCollapsed: () => void;
  width: number;
  onWidthChange: (width: number) => void;
  /** Those of the active space. */
  folders: FolderWire[];
  selectedFolderId: string | null;
  onSelectFolder: (folderId: string) => void;
  onOpenRoot: () => void;
  onOpenFavorites: () => void;
  onFoldersChanged: () => Promise<void>;
}

export const Sidebar = memo(function Sidebar(props: SidebarProps) {
  const { view, onSelect, space, collapsed, folders, onFoldersChanged } = props;
  const { t } = useTranslation();
  const allItems = useSessionItems();
  const items = useMemo(
    () => allItems.filter((item) => item.session.space === space),
    [allItems, space],
  );
  const [creatingFolder, setCreatingFolder] = useState(false);
  const creation = useMemo(
    () => ({
      onStartCreate: () => setCreatingFolder(true),
      onCancelCreate: () => setCreatingFolder(false),
      onCreated: async () => {
        setCreatingFolder(false);
        await onFoldersChanged();
      },
    }),
    [onFoldersChanged],
  );
  const [query, setQuery] = useState('');
  const { mismatch, closeMismatch, ...drops } = useFolderDrops(folders, onFoldersChanged);

  // The control that was pressed goes with its layout; the focus passes to the one that leads back.
  const toggle = useRef<HTMLButtonElement>(null);
  const shownCollapsed = useRef(collapsed);
  useEffect(() => {
    if (shownCollapsed.current === collapsed) return;
    shownCollapsed.current = collapsed;
    if (document.activeElement === document.body) toggle.current?.focus();
  }, [collapsed]);

  const settingsEntry = (
    <NavRow
      icon="settings"
      label={t('nav.settings')}
      active={view.kind === 'settings'}
      collapsed={collapsed}
      onClick={() => onSelect({ kind: 'settings' })}
    />
  );

  const top = (
    <div className="sidebar-top">
      {!props.spaceLocked && (
        <SpaceToggle space={space} onSwitch={props.onSwitchSpace} collapsed={collapsed} />
      )}
      <PrimaryNav
        view={view}
        onSelect={onSelect}
        space={space}
        collapsed={collapsed}
        onOpenRoot={props.onOpenRoot}
      />
      <FolderTree
        collapsed={collapsed}
        view={view}
        folders={folders}
        items={items}
        space={space}
        onSelectFolder={props.onSelectFolder}
        onOpenFavorites={props.onOpenFavorites}
        creatingFolder={creatingFolder}
        {...creation}
        onMutated={onFoldersChanged}
        dragOverFolderId={drops.dragOverFolderId}
        onDragOverFolder={drops.setDragOverFolderId}
        onDropOnFolder={drops.dropSessionOnFolder}
        onMoveFolder={drops.moveFolderUnder}
      />
    </div>
  );

  return (
    <nav className="sidebar">
      {collapsed ? (
        <>
          {top}
          <Hint text={t('sidebar.expand')} side="right">
            <button
              type="button"
              className="sidebar-expand"
              ref={toggle}
              aria-label={`${t('sidebar.expand')}: ${t('sidebar.sessionsLabel')}`}
              onClick={props.onToggleCollapsed}
            >
              <Icon name="panel-right" />
              <span>{t('sidebar.sessionsLabel')}</span>
            </button>
          </Hint>
          <footer className="sidebar-foot">{settingsEntry}</footer>
        </>
      ) : (
        <>
          <SidebarPanes
            top={top}
            bottom={
              <SessionPane
                items={items}
                folders={folders}
                selectedFolderId={props.selectedFolderId}
                view={view}
                space={space}
                query={query}
                onQueryChange={setQuery}
                onSelect={onSelect}
              />
            }
          />
          <footer className="sidebar-foot">
            {settingsEntry}
            <Hint text={t('sidebar.collapse')} side="top">
              <Button
                variant="ghost"
                size="icon-sm"
                ref={toggle}
                aria-label={t('sidebar.collapse')}
                onClick={props.onToggleCollapsed}
              >
                <Icon name="panel-left" />
              </Button>
            </Hint>
          </footer>
          <Resizer
            orientation="vertical"
            label={t('sidebar.resize')}
            value={props.width}
            min={MIN_SIDEBAR_WIDTH}
            max={MAX_SIDEBAR_WIDTH}
            // The sidebar begins at the window's edge, so the pointer's place is the width.
            onMove={(event) => props.onWidthChange(event.clientX)}
            onStep={(direction) => props.onWidthChange(props.width + direction * 16)}
          />
        </>
      )}
      {mismatch && (
        <FolderLensReconcileDialog state={mismatch} onClose={() => closeMismatch(mismatch)} />
      )}
    </nav>
  );
});
