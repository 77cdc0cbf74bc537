import { rm } from 'node:fs/promises';
import {
  type EncodedPacket,
  EncodedPacketSink,
  EncodedVideoPacketSource,
  FilePathSource,
  FilePathTarget,
  Input,
  Output,
  WEBM,
  WebMOutputFormat,
} from 'mediabunny';
import { moveIntoPlace } from '../../core/files';

/**
 * A source sends the same picture again at least twice a second, but a busy computer takes its time for
 * it; what ends earlier has ended.
 */
const PICTURE_STAYS_SEC = 15;

/**
 * A recorder writes WebM without duration and index, so no player can jump in it. This copies its
 * pictures, unchanged, into a file with both, and answers the duration in seconds. The old file
 * stays as it is until the new one is whole; it may end anywhere, as after a crash. The last picture
 * is shown until `recordedSec`, when the recorder was stopped.
 */
export async function makeSeekable(path: string, recordedSec = 0): Promise<number> {
  const newPath = `${path}.tmp`;
  try {
    const durationSec = await copyVideo(path, newPath, recordedSec);
    await moveIntoPlace(newPath, path);
    return durationSec;
  } catch (error) {
    await rm(newPath, { force: true });
    throw error;
  }
}

async function copyVideo(from: string, to: string, recordedSec: number): Promise<number> {
  const input = new Input({ source: new FilePathSource(from), formats: [WEBM] });
  try {
    const track = await input.getPrimaryVideoTrack();
    const codec = await track?.getCodec();
    if (!track || !codec) throw new Error('no video found');

    const output = new Output({
      format: new WebMOutputFormat(),
      target: new FilePathTarget(to),
    });
    const video = new EncodedVideoPacketSource(codec);
    output.addVideoTrack(video);
    await output.start();
    const decoderConfig = (await track.getDecoderConfig()) ?? undefined;
    let last: EncodedPacket | null = null;
    for await (const packet of new EncodedPacketSink(track).packets()) {
      if (last) await video.add(last, { decoderConfig });
      last = packet;
    }
    let endSec = 0;
    if (last) {
      const staysSec = recordedSec - last.timestamp;
      const duration = Math.max(last.duration, staysSec <= PICTURE_STAYS_SEC ? staysSec : 0);
      await video.add(last.clone({ duration }), { decoderConfig });
      endSec = last.timestamp + duration;
    }
    await output.finalize();
    return endSec;
  } finally {
    input.dispose();
  }
}
