import { type ReactNode, type RefObject, useEffect, useId, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { Session } from '../../shared/session';
import { LessonTools } from '../lessons/LessonTools';
import { ToolButton } from '../parts/ToolButton';
import type { PlayerApi } from '../player/playerApi';
import { VideoNotesPanel } from '../player/VideoNotesPanel';
import { Icon } from '../ui/Icon';
import { ArtifactNav } from './ArtifactNav';
import styles from './LectureSidebar.module.css';
import type { DerivedSessionView, SessionPageState } from './page';
import { MediaPackRow } from './phone/MediaPackRow';
import { ExportTools } from './SessionTools';

/** What one uses beside a lecture: notes pinned to its moments, its contents, and the ways out. */
export function LectureSidebar({
  session,
  art,
  derived,
  isLive,
  playerApiRef,
  onPlay,
  open,
  onOpenChange,
  artifactTypeIds,
  onNavigateArtifact,
}: {
  session: Session;
  art: SessionPageState;
  derived: DerivedSessionView;
  isLive: boolean;
  playerApiRef: RefObject<PlayerApi | null>;
  /** Opens the player at that second, where it isn't shown yet. */
  onPlay: (sec: number) => void;
  open: boolean;
  onOpenChange: (open: boolean) => void;
  artifactTypeIds: string[];
  onNavigateArtifact: (artifactTypeId: string) => void;
}) {
  const { t } = useTranslation();
  // The button that was pressed is gone; its counterpart stands in the same place.
  const toggle = useRef<HTMLButtonElement>(null);
  const wasOpen = useRef(open);
  useEffect(() => {
    if (wasOpen.current !== open) toggle.current?.focus({ preventScroll: true });
    wasOpen.current = open;
  }, [open]);
  if (!open) {
    const expand = () => onOpenChange(true);
    return (
      <aside className={styles.rail} aria-label={t('lectureSidebar.title')}>
        <ToolButton
          ref={toggle}
          icon="panel-right"
          title={t('lectureSidebar.expand')}
          onClick={expand}
        />
        <hr />
        <ToolButton icon="upload" title={t('session.export.heading')} onClick={expand} />
        {derived.hasMedia && (
          <ToolButton icon="cloud-up" title={t('session.media.label')} onClick={expand} />
        )}
      </aside>
    );
  }
  return (
    <aside className={styles.sidebar} aria-label={t('lectureSidebar.title')}>
      <header>
        <h2>{t('lectureSidebar.title')}</h2>
        <ToolButton
          ref={toggle}
          icon="panel-right"
          title={t('lectureSidebar.collapse')}
          onClick={() => onOpenChange(false)}
        />
      </header>
      <SidebarGroup title={t('videoNotes.title')} defaultOpen maxHeight="26rem">
        <VideoNotesPanel
          sessionId={session.id}
          playerApiRef={playerApiRef}
          onSeek={onPlay}
          variant="sidebar"
          showHeading={false}
        />
      </SidebarGroup>
      <SidebarGroup title={t('study.materials.title')} defaultOpen>
        <ArtifactNav
          artifactTypeIds={artifactTypeIds}
          onNavigate={onNavigateArtifact}
          variant="sidebar"
        />
      </SidebarGroup>
      <SidebarGroup title={t('session.export.heading')}>
        {derived.hasExportContent && <ExportTools {...{ session, art, derived }} />}
        {!isLive && <LessonTools sessionId={session.id} title={session.title} />}
      </SidebarGroup>
      {derived.hasMedia && (
        <SidebarGroup title={t('session.media.label')}>
          <MediaPackRow sessionId={session.id} />
        </SidebarGroup>
      )}
    </aside>
  );
}

function SidebarGroup({
  title,
  defaultOpen = false,
  maxHeight = '18rem',
  children,
}: {
  title: string;
  defaultOpen?: boolean;
  /** An open group scrolls within it. */
  maxHeight?: string;
  children: ReactNode;
}) {
  const [isOpen, setIsOpen] = useState(defaultOpen);
  const bodyId = useId();
  return (
    <section>
      <h3>
        <button
          type="button"
          aria-expanded={isOpen}
          aria-controls={bodyId}
          onClick={() => setIsOpen(!isOpen)}
        >
          <Icon name="chevron-right" />
          <span>{title}</span>
        </button>
      </h3>
      {isOpen && (
        <div id={bodyId} className={styles.body} style={{ maxHeight }}>
          {children}
        </div>
      )}
    </section>
  );
}
