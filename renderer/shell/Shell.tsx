import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useNavigate, usePlace } from '../data/navigation';
import { useSettings } from '../data/settings';
import { lockedSpace } from '../data/space';
import { customThemeCss } from '../data/theme';
import { useFolders, useSelectedFolder, useSpaceFolders } from '../data/useFolders';
import { useTheme, type useThemedDocument } from '../data/useTheme';
import { AiStatusProvider } from '../parts/AiStatus';
import { brandFor } from '../parts/Brand';
import { RecordingProvider } from '../recording/RecordingProvider';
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
  themeAttributes,
}: {
  themeAttributes: ReturnType<typeof useThemedDocument>;
}) {
  const { view, space, selectedFolderId, canGoBack } = usePlace();
  const navigate = useNavigate();
  const { selectFolder } = navigate;
  const { productMode } = useSettings();
  const theme = useTheme();
  const { collapsed, width, toggleCollapsed, updateWidth } = useSidebarLayout();

  const { folders, refreshFolders } = useFolders();
  const spaceFolders = useSpaceFolders();
  const selectedFolder = useSelectedFolder();
  useEffect(() => {
    // Deleted, or of another space. Its id may be given to a new folder.
    if (folders && selectedFolderId && !selectedFolder) selectFolder(null);
  }, [folders, selectedFolderId, selectedFolder, selectFolder]);

  const content = useRef<HTMLElement>(null);
  const scrolled = useRef(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every view begins at its top
  useLayoutEffect(() => {
    // Scrolling costs a layout of the new page, so only a page that was scrolled is taken back.
    if (scrolled.current) content.current?.scrollTo(0, 0);
  }, [view]);

  return (
    <RecordingProvider>
      <AiStatusProvider onOpenSettings={navigate.openSettings}>
        <TooltipProvider delayDuration={TOOLTIP_DELAY_MS}>
          <div
            className="shell"
            {...themeAttributes}
            data-sidebar={collapsed ? 'collapsed' : undefined}
            style={{ '--sidebar': `${collapsed ? COLLAPSED_SIDEBAR_WIDTH : width}px` }}
          >
            {theme.palette === 'custom' && <style>{customThemeCss(theme.custom)}</style>}
            <AppHeader
              view={view}
              space={space}
              folders={spaceFolders}
              canGoBack={canGoBack}
              onBack={navigate.goBack}
              onNewRecording={navigate.startRecording}
              collapsed={collapsed}
              brand={brandFor(productMode)}
            />
            <Sidebar
              view={view}
              onSelect={navigate.open}
              space={space}
              onSwitchSpace={navigate.switchSpace}
              spaceLocked={lockedSpace(productMode) !== null}
              collapsed={collapsed}
              onToggleCollapsed={toggleCollapsed}
              width={width}
              onWidthChange={updateWidth}
              folders={spaceFolders}
              selectedFolderId={selectedFolderId}
              onSelectFolder={navigate.openFolder}
              onOpenRoot={navigate.openRoot}
              onOpenFavorites={navigate.openFavorites}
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
                <MainContent view={view} />
              </PageBoundary>
            </main>
            <div className="notices">
              <OllamaAutostartToast />
              <ActiveJobsToast onOpenSession={navigate.openSession} />
              <ZoomControl />
            </div>
            <PipelineProgressDialog onOpenSession={navigate.openSession} />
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
