import { rename, rm } from 'node:fs/promises';
import {
  EncodedPacketSink,
  EncodedVideoPacketSource,
  FilePathSource,
  FilePathTarget,
  Input,
  Output,
  WEBM,
  WebMOutputFormat,
} from 'mediabunny';

/**
 * A recorder writes WebM without duration and index, so no player can jump in it. This copies its
 * pictures, unchanged, into a file with both, and answers the duration in seconds. The old file
 * stays as it is until the new one is whole; it may end anywhere, as after a crash.
 */
export async function makeSeekable(path: string): Promise<number> {
  const newPath = `${path}.tmp`;
  try {
    const durationSec = await copyVideo(path, newPath);
    await rename(newPath, path);
    return durationSec;
  } catch (error) {
    await rm(newPath, { force: true });
    throw error;
  }
}

async function copyVideo(from: string, to: string): Promise<number> {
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
    let endSec = 0;
    for await (const packet of new EncodedPacketSink(track).packets()) {
      await video.add(packet, { decoderConfig });
      endSec = Math.max(endSec, packet.timestamp + packet.duration);
    }
    await output.finalize();
    return endSec;
  } finally {
    input.dispose();
  }
}
