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

type Group = 'notes' | 'materials' | 'export' | 'media';

const OPEN_AT_FIRST: ReadonlySet<Group> = new Set(['notes', 'materials']);

/** The page keeps what is open there: the tools change their place once the lecture can be read. */
export function useLectureTools() {
  const heading = useRef<HTMLHeadingElement>(null);
  const [open, setOpen] = useState(true);
  const [groups, setGroups] = useState(OPEN_AT_FIRST);
  const onOpenChange = (open: boolean) => {
    setOpen(open);
    setGroups(OPEN_AT_FIRST);
  };
  const onToggleGroup = (group: Group) =>
    setGroups((open) => {
      const others = new Set([...open].filter((other) => other !== group));
      return open.has(group) ? others : others.add(group);
    });
  const show = () => {
    setOpen(true);
    // In a narrow window they stand below the lecture, and come into view with the focus.
    setTimeout(() => heading.current?.focus());
  };
  return { heading, open, onOpenChange, show, groups, onToggleGroup };
}

/** What one uses beside a lecture: notes pinned to its moments, its contents, and the ways out. */
export function LectureSidebar({
  session,
  art,
  derived,
  isLive,
  playerApiRef,
  onPlay,
  tools: { heading, open, onOpenChange, groups, onToggleGroup },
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
  tools: ReturnType<typeof useLectureTools>;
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
  const group = (name: Group) => ({
    isOpen: groups.has(name),
    onToggle: () => onToggleGroup(name),
  });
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
        <h2 ref={heading} tabIndex={-1}>
          {t('lectureSidebar.title')}
        </h2>
        <ToolButton
          ref={toggle}
          icon="panel-right"
          title={t('lectureSidebar.collapse')}
          onClick={() => onOpenChange(false)}
        />
      </header>
      <SidebarGroup title={t('videoNotes.title')} {...group('notes')} maxHeight="26rem">
        <VideoNotesPanel
          sessionId={session.id}
          playerApiRef={playerApiRef}
          onSeek={onPlay}
          variant="sidebar"
          showHeading={false}
        />
      </SidebarGroup>
      <SidebarGroup title={t('study.materials.title')} {...group('materials')}>
        <ArtifactNav
          artifactTypeIds={artifactTypeIds}
          onNavigate={onNavigateArtifact}
          variant="sidebar"
        />
      </SidebarGroup>
      <SidebarGroup title={t('session.export.heading')} {...group('export')}>
        {derived.hasExportContent && <ExportTools {...{ session, art, derived }} />}
        {!isLive && <LessonTools sessionId={session.id} title={session.title} />}
      </SidebarGroup>
      {derived.hasMedia && (
        <SidebarGroup title={t('session.media.label')} {...group('media')}>
          <MediaPackRow sessionId={session.id} />
        </SidebarGroup>
      )}
    </aside>
  );
}

function SidebarGroup({
  title,
  isOpen,
  onToggle,
  maxHeight = '18rem',
  children,
}: {
  title: string;
  isOpen: boolean;
  onToggle: () => void;
  /** An open group scrolls within it. */
  maxHeight?: string;
  children: ReactNode;
}) {
  const bodyId = useId();
  return (
    <section>
      <h3>
        <button type="button" aria-expanded={isOpen} aria-controls={bodyId} onClick={onToggle}>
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
