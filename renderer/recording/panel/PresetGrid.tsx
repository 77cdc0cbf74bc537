import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import type { TextKey } from '../../../shared/translations';
import { type CourseRef, useYoutubePip } from '../../data/lecturePlayer';
import { cn } from '../../ui/cn';
import { Icon } from '../../ui/Icon';
import type { IconName } from '../../ui/icons';
import styles from './PresetGrid.module.css';
import type { PresetKind } from './pendingStart';

const PRESETS: Record<PresetKind | 'youtube', { label: TextKey; sub: TextKey; icon: IconName }> = {
  'video-window': {
    label: 'recording.presetVideoWindow',
    sub: 'recording.presetVideoWindowSub',
    icon: 'video',
  },
  'video-fullscreen': {
    label: 'recording.presetVideoFullscreen',
    sub: 'recording.presetVideoFullscreenSub',
    icon: 'video',
  },
  camera: { label: 'recording.presetCamera', sub: 'recording.presetCameraSub', icon: 'camera' },
  window: { label: 'recording.presetWindow', sub: 'recording.presetWindowSub', icon: 'window' },
  fullscreen: {
    label: 'recording.presetFullscreen',
    sub: 'recording.presetFullscreenSub',
    icon: 'monitor',
  },
  meeting: { label: 'recording.presetMeeting', sub: 'recording.presetMeetingSub', icon: 'users' },
  voice: { label: 'recording.presetVoice', sub: 'recording.presetVoiceSub', icon: 'mic' },
  youtube: { label: 'recording.presetYoutube', sub: 'recording.presetYoutubeSub', icon: 'import' },
};

/** One press says what to record. */
export function PresetGrid({
  starting,
  onPreset,
  youtubeCourse,
}: {
  starting: boolean;
  onPreset: (kind: PresetKind) => void;
  /** Where an imported lecture has to go. */
  youtubeCourse: CourseRef | null;
}) {
  const { openImportDialog } = useYoutubePip();
  const tiles = (...kinds: PresetKind[]) =>
    kinds.map((kind) => (
      <PresetButton key={kind} kind={kind} disabled={starting} onClick={() => onPreset(kind)} />
    ));
  return (
    <div className={styles.grid}>
      <PresetGroup id="video">{tiles('video-window', 'video-fullscreen', 'camera')}</PresetGroup>
      <PresetGroup id="screenshots">{tiles('window', 'fullscreen', 'meeting')}</PresetGroup>
      <PresetGroup id="audio" columns={1}>
        {tiles('voice')}
      </PresetGroup>
      <PresetGroup id="import" columns={1}>
        <PresetButton
          kind="youtube"
          disabled={starting}
          onClick={() => openImportDialog(youtubeCourse)}
        />
      </PresetGroup>
    </div>
  );
}

type GroupId = 'video' | 'screenshots' | 'audio' | 'import';

function PresetGroup({
  id,
  columns = 3,
  children,
}: {
  id: GroupId;
  columns?: 1 | 3;
  children: ReactNode;
}) {
  const { t } = useTranslation();
  const name = t(`recording.presetGroup.${id}`);
  return (
    <section
      className={cn(styles.group, columns === 1 && styles.single, styles[id])}
      aria-label={name}
    >
      <header>
        <h2>{name}</h2>
        {t(`recording.presetGroup.${id}Sub`)}
      </header>
      {children}
    </section>
  );
}

function PresetButton({
  kind,
  disabled,
  onClick,
}: {
  kind: keyof typeof PRESETS;
  disabled: boolean;
  onClick: () => void;
}) {
  const { t } = useTranslation();
  const { label, sub, icon } = PRESETS[kind];
  // Not `disabled`, which would take the keyboard's focus away from the tile that was pressed.
  return (
    <button
      type="button"
      className={styles.preset}
      aria-disabled={disabled}
      onClick={disabled ? undefined : onClick}
    >
      <Icon name={icon} />
      <b>{t(label)}</b>
      <span>{t(sub)}</span>
    </button>
  );
}
