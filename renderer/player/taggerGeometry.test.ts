import { expect, test } from 'vitest';
import {
  circleAt,
  cutOutOf,
  headRadius,
  movedTo,
  placeIn,
  pointAt,
  resizedTo,
} from './taggerGeometry';

const HD = { width: 1920, height: 1080 };

test('a click is found on a picture that leaves room beside it', () => {
  const place = placeIn({ left: 100, top: 50, width: 960, height: 740 }, HD);
  expect(place && pointAt(place, 100 + 480, 50 + 370)).toEqual({ x: 960, y: 540 });
  expect(place && circleAt(HD, pointAt(place, 580, 60))).toBeNull();
});

test.each([
  { size: HD, r: 172.8 },
  { size: { width: 320, height: 240 }, r: 56 },
])('a circle on $size.width × $size.height begins with a radius of $r', ({ size, r }) => {
  expect(circleAt(size, { x: 5, y: 5 })?.r).toBeCloseTo(r);
});

test.each([
  { w: 0.1, h: 0.5, r: 162 },
  { w: 0.01, h: 0.05, r: 40 },
  { w: 1, h: 1, r: 540 },
])('the head of a person of $w × $h has a radius of $r', ({ r, ...box }) => {
  expect(headRadius(box, HD)).toBeCloseTo(r);
});

test('a circle stays on its picture', () => {
  const circle = { cx: 500, cy: 500, r: 100 };
  expect(movedTo(circle, { x: -50, y: 2000 }, HD)).toEqual({ cx: 100, cy: 980, r: 100 });
  expect(resizedTo(circle, { x: 501, y: 500 }, HD).r).toBe(16);
  expect(resizedTo({ ...circle, cx: 10 }, { x: 900, y: 500 }, HD).r).toBe(10);
});

test.each([
  { at: 'in the middle', cx: 500, cy: 500, cut: { x: 400, y: 400, width: 200, height: 200 } },
  {
    at: 'past the left and upper edge',
    cx: 40,
    cy: 0,
    cut: { x: 0, y: 0, width: 140, height: 100 },
  },
  {
    at: 'past the right edge',
    cx: 1900,
    cy: 500,
    cut: { x: 1800, y: 400, width: 120, height: 200 },
  },
])('a cut-out $at holds what the circle surrounds, and no more', ({ cx, cy, cut }) => {
  expect(cutOutOf({ cx, cy, r: 100 }, HD)).toEqual(cut);
});
