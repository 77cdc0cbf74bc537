import { partOf, pixelsIn, type Rect } from './pixels';
import type { StartCommand } from './types';

/** How far from the recorded part the border is looked for; the player covers a little more than that. */
const REACH = 16;
const LIGHT = 225;
const DARK = 70;

/**
 * A lecture player that is recorded has a light line around it, and a dark one around that. Where they
 * aren't whole, something lies on the player, its window is just changing, or the page was loaded
 * anew: the frame may show what is no lecture.
 */
export async function isPlayerInFull(
  frame: VideoFrame,
  crop: NonNullable<StartCommand['crop']>,
): Promise<boolean> {
  const whole = frame.visibleRect!;
  const { x, y, width, height } = partOf(whole, crop);
  const [right, bottom] = [x + width, y + height];
  const [outerLeft, outerTop] = [Math.max(0, x - REACH), Math.max(0, y - REACH)];
  const outerRight = Math.min(whole.width, right + REACH);
  const outerBottom = Math.min(whole.height, bottom + REACH);
  const sides = await Promise.all([
    hasLines(frame, { x: outerLeft, y, width: x - outerLeft, height }, 'down'),
    hasLines(frame, { x: right, y, width: outerRight - right, height }, 'down'),
    hasLines(frame, { x, y: outerTop, width, height: y - outerTop }, 'across'),
    hasLines(frame, { x, y: bottom, width, height: outerBottom - bottom }, 'across'),
  ]);
  return sides.every(Boolean);
}

/** Whether both lines run through the whole strip. */
async function hasLines(
  frame: VideoFrame,
  strip: Rect,
  direction: 'down' | 'across',
): Promise<boolean> {
  const { width, height } = strip;
  if (width === 0 || height === 0) return false;
  const data = await pixelsIn(frame, strip);
  const [length, depth] = direction === 'down' ? [height, width] : [width, height];
  const [step, inward] = direction === 'down' ? [width, 1] : [1, width];
  for (let along = 0; along < length; along++) {
    let [lightest, darkest] = [0, 255];
    for (let across = 0; across < depth; across++) {
      const at = 4 * (along * step + across * inward);
      const light = 0.3 * data[at]! + 0.59 * data[at + 1]! + 0.11 * data[at + 2]!;
      lightest = Math.max(lightest, light);
      darkest = Math.min(darkest, light);
    }
    if (lightest < LIGHT || darkest > DARK) return false;
  }
  return true;
}
