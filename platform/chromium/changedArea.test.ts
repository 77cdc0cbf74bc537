import { expect, test } from 'vitest';
import { changedArea } from './changedArea';

const size = { width: 40, height: 30 };
const blank = () => Buffer.alloc(size.width * size.height * 4);

test.each([
  { changed: [], area: null },
  { changed: [[0, 0]], area: { x: 0, y: 0, width: 1, height: 1 } },
  { changed: [[39, 29]], area: { x: 39, y: 29, width: 1, height: 1 } },
  {
    changed: [
      [20, 4],
      [7, 9],
      [31, 9],
      [12, 25],
    ],
    area: { x: 7, y: 4, width: 25, height: 22 },
  },
])('pixels $changed lie in $area', ({ changed, area }) => {
  const after = blank();
  for (const [x, y] of changed as [number, number][]) after[(y * size.width + x) * 4 + 2] = 1;
  expect(changedArea(blank(), after, size)).toEqual(area);
});
