import { expect, test } from 'vitest';
import { cropOf, rectOf } from './pipCrop';
import { moved, type PipPlace, placeOnPage, resized, switchedSize } from './pipPlace';
import { parseYoutubeVideoId, youtubeEmbedUrl } from './videoLink';

const ID = 'a-B_c1D2e3F';

test.each([
  ` ${ID}\n`,
  `https://www.youtube.com/watch?v=${ID}&t=75`,
  `m.youtube.com/watch?list=x&v=${ID}`,
  `HTTPS://YouTube.com/shorts/${ID}?si=x`,
  `youtube.com/live/${ID}/`,
  `https://www.youtube-nocookie.com/embed/${ID}`,
  `https://youtu.be/${ID}?v=another1234`,
  `https://youtube.com/embed/${ID}?v=short`,
])('%j leads to the lecture', (link) => {
  expect(parseYoutubeVideoId(link)).toBe(ID);
});

test.each([
  '',
  ID.slice(1),
  `${ID}x`,
  `https://example.com/watch?v=${ID}`,
  `https://youtube.com.example.com/watch?v=${ID}`,
  `https://youtube.com@example.com/watch?v=${ID}`,
  `https://www.m.youtube.com/watch?v=${ID}`,
  `https://music.youtube.com/watch?v=${ID}`,
  `https://youtube.com/shorts/${ID}x`,
  `https://youtube.com/channel/${ID}`,
  `https://youtu.be/watch/${ID}`,
  'https://www.youtube.com/embed/videoseries?list=x',
  'https://[',
])('%j leads to no lecture', (link) => {
  expect(parseYoutubeVideoId(link)).toBeNull();
});

test('a player begins at a whole second, or at the start', () => {
  expect(youtubeEmbedUrl(ID, 75.9)).toMatch(/rel=0&start=75$/);
  expect(youtubeEmbedUrl(ID, 0)).toMatch(/rel=0$/);
});

const PAGE = { width: 1200, height: 800 };
const SMALL: PipPlace = { width: 336, at: null };

test.each([
  { page: PAGE, wanted: 336, width: 336, left: 848, top: 56 },
  { page: { width: 500, height: 800 }, wanted: 672, width: 468, left: 16, top: 56 },
  // At double zoom the page is so low that the player moves up.
  { page: { width: 450, height: 306 }, wanted: 672, width: 418, left: 16, top: 18.875 },
  { page: { width: 200, height: 100 }, wanted: 336, width: 240, left: 16, top: 16 },
])('at first it stands at $left, $top of $page', ({ page, wanted, ...place }) => {
  expect(placeOnPage({ width: wanted, at: null }, page)).toMatchObject(place);
});

test('no edge of the page is crossed, and the side that is not drawn stays', () => {
  const corner = placeOnPage(moved(SMALL, 9999, 9999, PAGE), PAGE);
  expect([corner.left + corner.width, corner.top + corner.height]).toEqual([1184, 784]);

  const free = moved(SMALL, 400, 100, PAGE);
  const right = placeOnPage(resized(free, 'right', 9999, PAGE), PAGE);
  expect([right.left, right.left + right.width]).toEqual([400, 1184]);
  const left = placeOnPage(resized(free, 'left', -9999, PAGE), PAGE);
  expect([left.left, left.left + left.width]).toEqual([16, 736]);
  expect(resized(free, 'right', -9999, PAGE).width).toBe(240);
  // It was hanging at the right edge, and goes on doing so.
  expect(resized(SMALL, 'left', -100, PAGE)).toEqual({ width: 436, at: null });
});

test('its size changes to the left; from the middle on it counts as large', () => {
  const free: PipPlace = { width: 504, at: { left: 600, top: 100 } };
  const small = switchedSize(free, PAGE);
  expect(small).toEqual({ width: 336, at: { left: 768, top: 100 } });
  expect(switchedSize(small, PAGE)).toEqual({ width: 672, at: { left: 432, top: 100 } });
});

test("the recorded part of a window's picture lies within the frame, also when zoomed and below a title bar", () => {
  const window = { width: 1208, height: 834, side: 4, top: 34, scale: 1.1 };
  const crop = cropOf({ left: 100, top: 50, width: 336, height: 189 }, window);
  // In pixels of the window 114 to 483.6, and 89 to 296.9.
  expect(crop.x * 1208).toBeCloseTo(116);
  expect((crop.x + crop.width) * 1208).toBeCloseTo(480);
  expect(crop.y * 834).toBeCloseTo(92);
  expect((crop.y + crop.height) * 834).toBeCloseTo(294);
  expect(rectOf(crop, window).left).toBeCloseTo(98.18);
});
