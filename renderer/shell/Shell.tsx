import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { ProductMode } from '../../shared/session';
import type { Settings, UiLanguage } from '../../shared/settings';
import { customThemeCss } from '../data/theme';
import { useFolders } from '../data/useFolders';
import type { Navigation } from '../data/useNavigation';
import type { ThemeControls } from '../data/useTheme';
import { AiStatusProvider } from '../parts/AiStatus';
import { brandFor } from '../parts/Brand';
import { RecordingProvider } from '../recording/context';
import { Sidebar } from '../sidebar/Sidebar';
import {
  COLLAPSED_SIDEBAR_WIDTH,
  clampSidebarWidth,
  readSidebarCollapsed,
  readSidebarWidth,
  writeSidebarCollapsed,
  writeSidebarWidth,
} from '../sidebar/sidebarLayout';
import { ConfirmDialog } from '../ui/ConfirmDialog';
import { TooltipProvider } from '../ui/Tooltip';
import { ActiveJobsToast } from './ActiveJobsToast';
import { AppHeader } from './AppHeader';
import { MainContent } from './MainContent';
import { OllamaAutostartToast } from './OllamaAutostartToast';
import { PageBoundary } from './PageBoundary';
import { PipelineProgressDialog } from './PipelineProgressDialog';
import { ZoomControl } from './ZoomControl';

const TOOLTIP_DELAY_MS = 400;

/** Title bar, sidebar and page, with what can appear over any page. */
export function Shell({
  settings,
  navigation,
  spaceLocked,
  themeControls,
  updateUiLanguage,
  updateProductMode,
}: {
  settings: Settings;
  navigation: Navigation;
  spaceLocked: boolean;
  themeControls: ThemeControls;
  updateUiLanguage: (language: UiLanguage) => void;
  updateProductMode: (mode: ProductMode) => void;
}) {
  const { view, space, selectedFolderId, selectFolder } = navigation;
  const { theme, attributes } = themeControls;
  const { collapsed, width, toggleCollapsed, updateWidth } = useSidebarLayout();

  const { folders, refreshFolders } = useFolders();
  const spaceFolders = useMemo(
    () => folders?.filter((folder) => folder.space === space) ?? [],
    [folders, space],
  );
  const activeFolder = spaceFolders.find((folder) => folder.id === selectedFolderId) ?? null;
  useEffect(() => {
    // Deleted, or of another space. Its id may be given to a new folder.
    if (folders && selectedFolderId && !activeFolder) selectFolder(null);
  }, [folders, selectedFolderId, activeFolder, selectFolder]);

  const content = useRef<HTMLElement>(null);
  const scrolled = useRef(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every view begins at its top
  useLayoutEffect(() => {
    // Scrolling costs a layout of the new page, so only a page that was scrolled is taken back.
    if (scrolled.current) content.current?.scrollTo(0, 0);
  }, [view]);

  return (
    <RecordingProvider>
      <AiStatusProvider onOpenSettings={navigation.openSettings}>
        <TooltipProvider delayDuration={TOOLTIP_DELAY_MS}>
          <div
            className="shell"
            {...attributes}
            data-sidebar={collapsed ? 'collapsed' : undefined}
            style={{ '--sidebar': `${collapsed ? COLLAPSED_SIDEBAR_WIDTH : width}px` }}
          >
            {theme.palette === 'custom' && <style>{customThemeCss(theme.custom)}</style>}
            <AppHeader
              view={view}
              space={space}
              folders={spaceFolders}
              canGoBack={navigation.canGoBack}
              onBack={navigation.goBack}
              onNewRecording={navigation.startRecording}
              collapsed={collapsed}
              brand={brandFor(settings.productMode)}
            />
            <Sidebar
              view={view}
              onSelect={navigation.setView}
              space={space}
              onSwitchSpace={navigation.switchSpace}
              spaceLocked={spaceLocked}
              collapsed={collapsed}
              onToggleCollapsed={toggleCollapsed}
              width={width}
              onWidthChange={updateWidth}
              folders={spaceFolders}
              selectedFolderId={selectedFolderId}
              onSelectFolder={navigation.openFolder}
              onOpenRoot={navigation.openRoot}
              onOpenFavorites={navigation.openFavorites}
              onFoldersChanged={refreshFolders}
            />
            <main
              className="content"
              ref={content}
              onScroll={({ currentTarget: page }) => {
                scrolled.current = page.scrollTop > 0;
                page.parentElement?.toggleAttribute('data-scrolled', page.scrollTop > 4);
              }}
            >
              <PageBoundary view={view}>
                <MainContent
                  view={view}
                  space={space}
                  settings={settings}
                  activeFolder={activeFolder}
                  folders={spaceFolders}
                  setView={navigation.setView}
                  replaceView={navigation.replaceView}
                  openFolder={navigation.openFolder}
                  themeControls={themeControls}
                  updateUiLanguage={updateUiLanguage}
                  updateProductMode={updateProductMode}
                />
              </PageBoundary>
            </main>
            <div className="notices">
              <OllamaAutostartToast />
              <ActiveJobsToast onOpenSession={navigation.openSession} />
              <ZoomControl />
            </div>
            <PipelineProgressDialog onOpenSession={navigation.openSession} />
            <ConfirmDialog />
          </div>
        </TooltipProvider>
      </AiStatusProvider>
    </RecordingProvider>
  );
}

function useSidebarLayout() {
  const [collapsed, setCollapsed] = useState(readSidebarCollapsed);
  const [width, setWidth] = useState(readSidebarWidth);
  return {
    collapsed,
    width,
    toggleCollapsed: useCallback(() => {
      writeSidebarCollapsed(!collapsed);
      setCollapsed(!collapsed);
    }, [collapsed]),
    updateWidth: useCallback((wanted: number) => {
      const next = clampSidebarWidth(wanted);
      writeSidebarWidth(next);
      setWidth(next);
    }, []),
  };
}
