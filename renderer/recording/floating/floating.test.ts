import { expect, test } from 'vitest';
import { meterLevel } from './LevelMeter';
import { cropOf, rectBetween, snapPoint } from './region';

const DISPLAY = { width: 1000, height: 600 };

test.each([
  { drag: 'from corner to corner', from: [995, 595], to: [5, 5], crop: undefined },
  {
    drag: 'that ends near the middle',
    from: [100, 60],
    to: [510, 240],
    crop: [0.1, 0.1, 0.4, 0.3],
  },
  { drag: 'beyond the edge', from: [500, 300], to: [2000, 450], crop: [0.5, 0.5, 0.5, 0.25] },
  { drag: 'of 9 pixels', from: [100, 100], to: [109, 200], crop: undefined },
])('a drag $drag', ({ from, to, crop }) => {
  const start = snapPoint({ x: from[0]!, y: from[1]! }, DISPLAY);
  const chosen = cropOf(rectBetween(start, { x: to[0]!, y: to[1]! }, DISPLAY), DISPLAY);
  const [x, y, width, height] = crop ?? [];
  expect(chosen).toEqual(crop && { x, y, width, height });
});

test.each([
  [0.43, 75, 'fine'],
  [0.44, 76, 'high'],
  [0.79, 92, 'high'],
  [0.8, 93, 'over'],
  [1.5, 100, 'over'],
])('a level of %f fills %i %% of the meter', (peak, percent, level) => {
  expect(meterLevel(peak, false)).toEqual({ percent, level });
});
