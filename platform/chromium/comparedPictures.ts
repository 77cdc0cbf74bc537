import type { Monitor, Window } from 'node-screenshots';
import { changedArea } from './changedArea';
import type { Pictures, Size } from './pictures';
import { findSource } from './screens';

/** A screen on which nothing has moved for a while is looked at less often. */
const QUIET_AFTER_MS = 2000;
const QUIET_INTERVAL_MS = 200;
const LOOK_FOR_SOURCE_MS = 2000;

/** Where the system doesn't tell of changes, each picture is compared with the one before. */
export async function openComparedPictures(sourceId: string): Promise<Pictures> {
  let source: Monitor | Window | null = null;
  let foundAt = 0;
  let last: (Size & { pixels: Buffer }) | null = null;
  let takenAt = 0;
  let changedAt = 0;

  return {
    async takeChange(widen) {
      const now = performance.now();
      if (now - changedAt > QUIET_AFTER_MS && now - takenAt < QUIET_INTERVAL_MS) return null;
      takenAt = now;
      if (!source || now - foundAt > LOOK_FOR_SOURCE_MS) {
        source = await findSource(sourceId);
        foundAt = now;
      }
      if (!source) return 'gone';
      const image = await source.captureImage().catch(() => null);
      if (!image) {
        source = null; // closed, resized or minimised
        return null;
      }
      const whole = { width: image.width, height: image.height };
      const pixels = await image.toRaw();
      const changed =
        last?.width === whole.width && last.height === whole.height
          ? changedArea(last.pixels, pixels, whole)
          : { x: 0, y: 0, ...whole };
      last = { ...whole, pixels };
      if (!changed) return null;
      changedAt = now;
      const area = widen(changed, whole);
      const { default: sharp } = await import('sharp');
      const part = { left: area.x, top: area.y, width: area.width, height: area.height };
      return {
        whole,
        area,
        image: sharp(pixels, { raw: { ...whole, channels: 4 } }).extract(part),
      };
    },
    close() {},
  };
}
