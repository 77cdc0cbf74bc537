import { platform } from '../../../platform';
import type { CaptureSource } from '../../../shared/contracts/recording';
import { failure } from '../../../shared/failures';
import { findMainWindow, isMainWindow } from '../../core/mainWindow';
import type { ActiveRecording } from '../activeRecording';

/** Where a recording's pictures come from, as the capture window is told. */
export interface ResolvedSource {
  id: string;
  name: string;
  kind: 'desktop' | 'camera';
  /** Chosen by the user; otherwise it is the first screen. */
  pinned: boolean;
}

/** Every screen and window that can be recorded, but for Orbelo's own small ones. */
export async function listCaptureSources(): Promise<CaptureSource[]> {
  const sideWindows = platform.windows.all().filter((window) => !isMainWindow(window));
  const [sources, ...own] = await Promise.all([
    platform.screens.sources(['screen', 'window']),
    ...sideWindows.map((window) => window.captureSourceId()),
  ]);
  const others = sources.filter(({ id }) => !own.includes(id));
  return others.map(({ id, name, thumbnail }) => ({
    id,
    name,
    kind: id.startsWith('screen:') ? 'screen' : 'window',
    thumbnailDataUrl: thumbnail,
  }));
}

export async function resolveSource(
  recording: Pick<ActiveRecording, 'camera' | 'cameraDeviceId' | 'sourceId'>,
): Promise<ResolvedSource> {
  if (recording.camera) {
    const id = recording.cameraDeviceId || 'default';
    return { id, name: 'Camera', kind: 'camera', pinned: false };
  }
  return resolveScreenSource(recording.sourceId);
}

/** Without an id it is the first screen. Fails when the source isn't there. */
export async function resolveScreenSource(sourceId: string | null): Promise<ResolvedSource> {
  if (!sourceId) {
    const [screen] = await platform.screens.sources(['screen'], { thumbnails: false });
    if (!screen)
      throw failure('source-missing', 'no screen sources available (Screen Recording permission?)');
    return { id: screen.id, name: screen.name, kind: 'desktop', pinned: false };
  }
  const kind = sourceId.startsWith('screen:') ? 'screen' : 'window';
  const all = await platform.screens.sources([kind], { thumbnails: false });
  const listed = all.find(({ id }) => id === sourceId);
  const name = listed?.name ?? (await ownWindowName(sourceId));
  if (name === null)
    throw failure('source-missing', `selected capture source is unavailable: ${sourceId}`);
  return { id: sourceId, name, kind: 'desktop', pinned: true };
}

/** Of the window in which the user works; its small ones may have the focus. */
export async function mainWindowSource(): Promise<string> {
  const sourceId = await findMainWindow()?.captureSourceId();
  if (!sourceId) throw failure('source-missing', 'no window to capture');
  return sourceId;
}

/** A lecture played inside Orbelo is recorded from Orbelo's own window. */
async function ownWindowName(sourceId: string): Promise<string | null> {
  for (const window of platform.windows.all()) {
    if ((await window.captureSourceId()) === sourceId) return platform.app.name;
  }
  return null;
}
