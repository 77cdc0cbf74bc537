import { useEffect } from 'react';
import { useNavigate, usePlace } from '../data/navigation';
import { customThemeCss } from '../data/theme';
import { useFolders, useSelectedFolder } from '../data/useFolders';
import { useTheme } from '../data/useTheme';
import { IncomingLessons } from '../lessons/IncomingLessons';
import { AiStatusProvider } from '../parts/AiStatus';
import { YoutubePipProvider } from '../recording/lecture/YoutubePipProvider';
import { RecordingProvider } from '../recording/RecordingProvider';
import { Sidebar } from '../sidebar/Sidebar';
import { COLLAPSED_SIDEBAR_WIDTH } from '../sidebar/sidebarLayout';
import { useSidebarLayout } from '../sidebar/useSidebarLayout';
import { CelebrationOverlay } from '../study/celebrations/CelebrationOverlay';
import { cn } from '../ui/cn';
import { TitleLayer } from '../ui/TitleLayer';
import { AppHeader } from './AppHeader';
import { ConfirmDialog } from './ConfirmDialog';
import { MainContent } from './MainContent';
import { Notices } from './Notices';
import { PipelineProgressDialog } from './PipelineProgressDialog';
import styles from './Shell.module.css';

/** Title bar, sidebar and page, with what can appear over any page. */
export function Shell() {
  const { view } = usePlace();
  const { openSettings } = useNavigate();
  const theme = useTheme();
  const { collapsed, isOverPage, width, toggleCollapsed, updateWidth } = useSidebarLayout();
  useSelectionThatExists();
  return (
    <RecordingProvider>
      <AiStatusProvider onOpenSettings={openSettings}>
        <YoutubePipProvider>
          <div
            className={cn(styles.shell, isOverPage && styles.over)}
            style={{
              '--sidebar': `${collapsed || isOverPage ? COLLAPSED_SIDEBAR_WIDTH : width}px`,
              '--over': `${width}px`,
            }}
          >
            {theme.palette === 'custom' && <style>{customThemeCss(theme.custom)}</style>}
            <AppHeader collapsed={collapsed || isOverPage} />
            <Sidebar
              collapsed={collapsed}
              onToggleCollapsed={toggleCollapsed}
              width={width}
              onWidthChange={updateWidth}
            />
            <MainContent view={view} />
            <Notices />
            <PipelineProgressDialog />
            <ConfirmDialog />
            <CelebrationOverlay />
            <IncomingLessons />
            <TitleLayer />
          </div>
        </YoutubePipProvider>
      </AiStatusProvider>
    </RecordingProvider>
  );
}

/** A selected folder that was deleted, or is of another space, is let go: its id may be given to a new one. */
function useSelectionThatExists(): void {
  const { selectedFolderId } = usePlace();
  const { selectFolder } = useNavigate();
  const isKnown = useFolders().folders !== null;
  const folder = useSelectedFolder();
  useEffect(() => {
    if (isKnown && selectedFolderId && !folder) selectFolder(null);
  }, [isKnown, selectedFolderId, folder, selectFolder]);
}
