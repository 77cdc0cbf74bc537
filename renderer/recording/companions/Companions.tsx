import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { codeOf } from '../../../shared/failures';
import { invoke } from '../../data/bridge';
import { useStore } from '../../data/createStore';
import { lazily } from '../../ui/lazily';
import { useRecording, useRecordingNotices } from '../context';
import { unfiledLecture } from '../lecture/unfiledLecture';
import { SourcePickerModal } from '../pickers/SourcePickerModal';
import { unsavedSound } from '../unsavedSound';
import { AlertToast } from './AlertToast';
import { CaptureFallbackOverlay } from './CaptureFallbackOverlay';
import styles from './Companions.module.css';
import { ImportDialog } from './ImportDialog';
import { SelfViewOverlay } from './SelfViewOverlay';
import { useQuickRecord } from './useQuickRecord';
import { useRecordingHud } from './useRecordingHud';
import { useSilenceWatchdog } from './useSilenceWatchdog';

const SilenceWarningOverlay = lazily(
  async () => (await import('./SilenceWarningOverlay')).SilenceWarningOverlay,
);

/** What goes with a recording over every page: its small window, and whatever it has to say. */
export function Companions() {
  const { t } = useTranslation();
  const recording = useRecording();
  const notices = useRecordingNotices();
  const unsaved = useStore(unsavedSound);
  const unfiledCourse = useStore(unfiledLecture);
  const { peak, usesMic, selfView, sourcePrompt } = notices;
  const { sessionInfo, paused, stop } = recording;
  useRecordingHud({ ...recording, peak, sessionId: sessionInfo?.id ?? null });
  useQuickRecord(recording);
  const watchdog = useSilenceWatchdog({
    watching: recording.recording && usesMic && !paused,
    peak,
  });
  const { restart } = watchdog;
  const isLost = codeOf(recording.micError) === 'mic-lost';
  useEffect(() => {
    if (isLost) restart(); // soon to be noticed, on whatever page
  }, [isLost, restart]);

  const isUnsaved = unsaved.size > 0;
  useEffect(() => {
    if (!isUnsaved) return;
    const stay = (event: BeforeUnloadEvent) => event.preventDefault();
    window.addEventListener('beforeunload', stay);
    return () => window.removeEventListener('beforeunload', stay);
  }, [isUnsaved]);

  const pick = (sourceId: string | null) => {
    notices.closeSourcePicker();
    invoke('recording:switchSource', { sourceId }).catch(() => {});
  };
  return (
    <>
      <div className={styles.toasts}>
        {watchdog.silenceWarning && recording.devices.length > 0 && (
          <SilenceWarningOverlay recording={recording} watchdog={watchdog} />
        )}
        {sourcePrompt && (
          <CaptureFallbackOverlay
            prompt={sourcePrompt}
            session={sessionInfo}
            notices={notices}
            stop={stop}
          />
        )}
        {isUnsaved && (
          <AlertToast
            icon="mic"
            title={t('recording.soundUnsavedTitle')}
            text={t('recording.soundUnsavedBody')}
          />
        )}
        {notices.isUnwritten && (
          <AlertToast
            icon="alert"
            title={t('recording.unwrittenTitle')}
            text={t('recording.unwrittenBody')}
            onDismiss={notices.dismissUnwritten}
          />
        )}
        {notices.videoMissing && (
          <AlertToast
            icon="video"
            title={t('recording.videoMissingTitle')}
            text={t('recording.videoMissingBody')}
            onDismiss={notices.dismissVideoMissing}
          />
        )}
        {unfiledCourse && (
          <AlertToast
            icon="folder"
            title={t('studyYoutube.unfiledTitle', { course: unfiledCourse })}
            text={t('studyYoutube.unfiledBody')}
            onDismiss={() => unfiledLecture.set(null)}
          />
        )}
      </div>
      {recording.recording && sessionInfo?.camera && !selfView.hidden && (
        <div className={styles.corner}>
          <SelfViewOverlay
            cameraDeviceId={selfView.cameraDeviceId}
            paused={paused}
            onHide={notices.hideSelfView}
          />
        </div>
      )}
      {notices.sourcePickerOpen && (
        <SourcePickerModal
          sources={notices.sources}
          selectedId={null}
          onPick={pick}
          onRefresh={notices.refreshSources}
          onClose={notices.closeSourcePicker}
        />
      )}
      <ImportDialog />
    </>
  );
}
