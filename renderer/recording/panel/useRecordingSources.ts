import { useCallback, useEffect, useState } from 'react';
import type { CaptureSource } from '../../../shared/contracts/recording';
import { invoke } from '../../data/bridge';

export interface CameraOption {
  deviceId: string;
  label: string;
}

/** The screens, windows and cameras to choose from, and what the form has chosen of them. */
export function useRecordingSources(withScreenshots: boolean, withCamera: boolean) {
  const [sources, setSources] = useState<CaptureSource[]>([]);
  const [sourceId, setSourceId] = useState('');
  const [cameras, setCameras] = useState<CameraOption[]>([]);
  const [cameraId, setCameraId] = useState('');

  /** Answers none when they can't be listed; the last list stays shown. */
  const refreshSources = useCallback(async (): Promise<CaptureSource[]> => {
    try {
      const listed = (await invoke('recording:listSources', {})).sources;
      setSources(listed);
      return listed;
    } catch {
      return [];
    }
  }, []);

  const take = useCallback((found: MediaDeviceInfo[]): CameraOption[] => {
    const listed = found.map(({ deviceId, label }) => ({
      deviceId,
      label: label || `Camera ${deviceId.slice(0, 6)}`,
    }));
    setCameras(listed);
    setCameraId((chosen) =>
      listed.some(({ deviceId }) => deviceId === chosen) ? chosen : (listed[0]?.deviceId ?? ''),
    );
    return listed;
  }, []);

  /** The cameras by name, for which the system may ask the user first. */
  const ensureCameraList = useCallback(async (): Promise<CameraOption[]> => {
    const before = await findCameras().catch(() => []);
    if (before.length > 0 && before.every(({ label }) => label)) return take(before);
    try {
      const probe = await navigator.mediaDevices.getUserMedia({ video: true });
      for (const track of probe.getTracks()) track.stop();
      return take(await findCameras());
    } catch {
      return take(before);
    }
  }, [take]);

  useEffect(() => {
    if (withScreenshots) void refreshSources();
  }, [withScreenshots, refreshSources]);

  useEffect(() => {
    if (!withCamera) return;
    const read = () => findCameras().then(take, () => {});
    void read();
    navigator.mediaDevices.addEventListener('devicechange', read);
    return () => navigator.mediaDevices.removeEventListener('devicechange', read);
  }, [withCamera, take]);

  return {
    sources,
    sourceId,
    setSourceId,
    cameras,
    cameraId,
    setCameraId,
    refreshSources,
    ensureCameraList,
  };
}

export type RecordingSources = ReturnType<typeof useRecordingSources>;

/** Before the user has allowed the camera, a device without a name or an id stands for them all. */
async function findCameras(): Promise<MediaDeviceInfo[]> {
  const devices = await navigator.mediaDevices.enumerateDevices();
  return devices.filter(({ kind, deviceId }) => kind === 'videoinput' && deviceId);
}
