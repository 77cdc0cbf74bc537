import { FilePathSource, Input, MP4, QTFF } from 'mediabunny';

export interface MediaTracks {
  hasSound: boolean;
  /** Null without a picture. */
  videoSec: number | null;
}

/** What an .mp4 or .mov file holds, by its headers. Fails when it is no such file. */
export async function readMediaTracks(path: string): Promise<MediaTracks> {
  const input = new Input({ source: new FilePathSource(path), formats: [MP4, QTFF] });
  try {
    const [sound, video] = [await input.getPrimaryAudioTrack(), await input.getPrimaryVideoTrack()];
    return { hasSound: sound !== null, videoSec: video && (await video.computeDuration()) };
  } finally {
    input.dispose();
  }
}
