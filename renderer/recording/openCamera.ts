/**
 * Opens a camera for this window. All that use it at the same time get the size that the first one asked
 * for, so this asks for one that is good enough to be recorded.
 */
export function openCamera(deviceId: string | null | undefined): Promise<MediaStream> {
  return navigator.mediaDevices.getUserMedia({
    video: {
      ...(deviceId && { deviceId: { exact: deviceId } }),
      width: { ideal: 1920 },
      frameRate: { ideal: 30 },
    },
  });
}
