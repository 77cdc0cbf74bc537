import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { LanguageCode, Settings } from '../../../shared/settings';
import { invoke } from '../../data/bridge';
import { formatDateTime } from '../../data/format';
import type { CourseRef } from '../../data/lecturePlayer';
import { nothing } from '../../data/sessionsBus';
import { patchSettings } from '../../data/settings';
import { useLoaded } from '../../data/useLoaded';
import { useRecording } from '../context';
import { defaultTitle } from '../defaultTitle';
import { chooseImport } from '../importing';
import { CameraPickerModal } from '../pickers/CameraPickerModal';
import { SourcePickerModal } from '../pickers/SourcePickerModal';
import { ManualSetupForm } from './ManualSetupForm';
import { meetingTitleFromWindow, pickMeetingWindow } from './meetingWindows';
import { PresetGrid } from './PresetGrid';
import {
  afterStopSteps,
  type PendingStart,
  type PresetKind,
  startOfForm,
  startOfPreset,
  startRequest,
} from './pendingStart';
import { ReadyToRecordModal } from './ReadyToRecordModal';
import { RecordingControls, RecordingStatusFooter } from './RecordingControls';
import { firstOptions, type RecordingOptions } from './recordingOptions';
import { useRecordingSources } from './useRecordingSources';

export interface RecordingPanelProps {
  /** The options begin with these. */
  settings: Settings;
  /** What the recording will be read for. */
  extractLensLabel: string;
  /** Files the new session, and opens its page unless the user is busy elsewhere. */
  onSessionStarted: (sessionId: string, isAwaited?: boolean) => void;
  /** Where an imported lecture has to go. */
  youtubeCourse: CourseRef | null;
}

/** Where a recording begins, or a file that was recorded elsewhere is brought in. */
export function RecordingPanel({
  settings,
  extractLensLabel,
  onSessionStarted,
  youtubeCourse,
}: RecordingPanelProps) {
  const { t } = useTranslation();
  const recording = useRecording();
  const [chosen, setOptions] = useState(() => firstOptions(settings));
  const { value: hasSystemAudio = true } = useLoaded(
    'system audio',
    async () => (await invoke('recording:systemAudioSupported', {})).supported,
    nothing,
  );
  const options = { ...chosen, withSystemAudio: chosen.withSystemAudio && hasSystemAudio };
  const change = (patch: Partial<RecordingOptions>) =>
    setOptions((current) => ({ ...current, ...patch }));
  const choices = useRecordingSources(options.withScreenshots, options.withCamera);
  const { sources, refreshSources, cameras, ensureCameraList } = choices;
  const [pending, setPending] = useState<PendingStart | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  const [picker, setPicker] = useState<'source' | 'camera' | null>(null);
  const languages = new Set<LanguageCode>(['auto', ...settings.languages, options.language]);
  /** What the form and the dialog both let one choose. */
  const form = { options, change, languageOptions: [...languages], hasSystemAudio };

  const openReady = (start: PendingStart) => {
    setHasFailed(false);
    setPending({ ...start, withSystemAudio: start.withSystemAudio && hasSystemAudio });
  };
  const changePending = (patch: Partial<PendingStart>) =>
    setPending((current) => current && { ...current, ...patch });

  /** Some take a while to find their source: the tile that was pressed last counts. */
  const lastPreset = useRef({});
  const startPreset = async (kind: PresetKind) => {
    if (recording.starting || recording.recording) return;
    const preset = { kind };
    lastPreset.current = preset;
    if (kind === 'camera') {
      const [first] = await ensureCameraList();
      if (lastPreset.current !== preset) return;
      openReady(startOfPreset(kind, options.language, { cameraId: first?.deviceId ?? '' }));
    } else if (kind === 'meeting') {
      const { best } = pickMeetingWindow(await refreshSources());
      if (lastPreset.current !== preset) return;
      openReady(startOfPreset(kind, options.language, { sourceId: best?.id ?? '' }));
      if (!best) setPicker('source');
    } else {
      openReady(startOfPreset(kind, options.language));
    }
  };

  const titleOf = ({ meeting, sourceId }: PendingStart): string => {
    if (!meeting) return defaultTitle();
    const window = sources.find(({ id }) => id === sourceId);
    const date = formatDateTime(new Date().toISOString());
    return (
      (window && meetingTitleFromWindow(window.name)) ??
      t('recording.meetingDefaultTitle', { date })
    );
  };

  const startRecording = async (start: PendingStart) => {
    if (options.autoStop) {
      // Before the start, which changes the settings too. It begins even if this can't be kept.
      const { autoStopSec: lastAutoStopSec } = options;
      await patchSettings({ lastAutoStopSec, lastAutoStopEnabled: false }).catch(() => {});
    }
    const started = await recording.start(startRequest(start, options, titleOf(start)));
    setHasFailed(!started);
    if (!started) return;
    setPending(null);
    onSessionStarted(started.id);
  };

  const openSourcePicker = () => {
    void refreshSources();
    setPicker('source');
  };
  const openCameraPicker = () => {
    void ensureCameraList();
    setPicker('camera');
  };
  const pickSource = (id: string | null) => {
    setPicker(null);
    if (pending) changePending({ sourceId: id ?? '', requireSource: false });
    else choices.setSourceId(id ?? '');
  };
  const pickCamera = (cameraId: string) => {
    setPicker(null);
    if (pending) changePending({ cameraId });
    else choices.setCameraId(cameraId);
  };

  return (
    <>
      {!recording.recording && (
        <>
          <PresetGrid
            starting={recording.starting}
            onPreset={startPreset}
            youtubeCourse={youtubeCourse}
          />
          <ManualSetupForm
            {...form}
            choices={choices}
            openSourcePicker={openSourcePicker}
            extractLensLabel={extractLensLabel}
            onStart={() => openReady(startOfForm(options, choices))}
          />
        </>
      )}
      <RecordingControls
        onImport={() =>
          chooseImport({
            language: options.language,
            steps: afterStopSteps(options),
            onImported: onSessionStarted,
          })
        }
      />
      <RecordingStatusFooter />
      {pending && (
        <ReadyToRecordModal
          config={pending}
          changeConfig={changePending}
          {...form}
          sources={sources}
          cameras={cameras}
          starting={recording.starting}
          failure={hasFailed ? (recording.startError ?? recording.micError) : null}
          onPickSource={openSourcePicker}
          onPickCamera={openCameraPicker}
          onStart={() => void startRecording(pending)}
          onCancel={() => setPending(null)}
        />
      )}
      {picker === 'source' && (
        <SourcePickerModal
          sources={sources}
          // Nothing is chosen yet where a window has to be: then not even the primary screen.
          selectedId={
            pending?.requireSource && !pending.sourceId ? 'none' : (pending ?? choices).sourceId
          }
          suggestedIds={
            pending?.meeting ? pickMeetingWindow(sources).candidates.map(({ id }) => id) : undefined
          }
          onPick={pickSource}
          onRefresh={refreshSources}
          onClose={() => setPicker(null)}
        />
      )}
      {picker === 'camera' && (
        <CameraPickerModal
          cameras={cameras}
          selectedId={(pending ?? choices).cameraId}
          onPick={pickCamera}
          onClose={() => setPicker(null)}
        />
      )}
    </>
  );
}
