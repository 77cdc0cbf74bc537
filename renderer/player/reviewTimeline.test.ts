import { expect, test } from 'vitest';
import type { VideoSegment } from '../../shared/sessionFiles';
import {
  markersOf,
  type Screenshot,
  screenshotAt,
  shownLength,
  videoSegmentAt,
} from './reviewTimeline';

const shot = (atSec: number): Screenshot => ({ kind: 'screenshot', atSec, path: `${atSec}.jpg` });
const piece = (startSec: number, durationSec?: number): VideoSegment => ({
  file: `seg-${startSec}.webm`,
  startSec,
  durationSec,
  sourceName: 'Screen',
  sourceId: 'screen:0',
});

test.each([
  { sec: 15, broken: [], shown: '10.jpg', heldForSec: 5 },
  { sec: 15, broken: ['10.jpg'], shown: '0.jpg', heldForSec: 15 },
  { sec: 5, broken: ['0.jpg'], shown: '10.jpg', heldForSec: 0 },
  { sec: 5, broken: ['0.jpg', '10.jpg', '20.jpg'], shown: undefined, heldForSec: undefined },
])('at $sec s, without $broken, the screen is $shown', ({ sec, broken, shown, heldForSec }) => {
  const found = screenshotAt([shot(0), shot(10), shot(20)], sec, new Set(broken));
  expect(found?.screenshot.path).toBe(shown);
  expect(found?.heldForSec).toBe(heldForSec);
});

test.each([
  { sec: 30.4, segments: [piece(0, 30), piece(100)], hasScreenshots: true, startSec: 0 },
  { sec: 31, segments: [piece(0, 30), piece(100)], hasScreenshots: true, startSec: undefined },
  { sec: 100, segments: [piece(0, 30), piece(100)], hasScreenshots: true, startSec: 100 },
  { sec: 0, segments: [piece(5)], hasScreenshots: false, startSec: 5 },
  { sec: 0, segments: [piece(5)], hasScreenshots: true, startSec: undefined },
  { sec: 200, segments: [piece(0)], hasScreenshots: false, startSec: undefined },
])('at $sec s the video piece from $startSec s is shown', (given) => {
  const { sec, segments, hasScreenshots, startSec } = given;
  expect(videoSegmentAt(segments, sec, 200, hasScreenshots)?.startSec).toBe(startSec);
});

test.each([
  { totalSec: 3600, audioSec: 1800, lengthSec: 1800 },
  { totalSec: 600, audioSec: 900, lengthSec: 600 },
  { totalSec: 600, audioSec: 0, lengthSec: 600 },
])('a session of $totalSec s with $audioSec s of sound is $lengthSec s long', (given) => {
  const content = { audioSec: given.audioSec, screenshots: [], utterances: [], segments: [] };
  expect(shownLength(given.totalSec, content)).toBe(given.lengthSec);
});

test("a task stands where its event does, else where it was said; another reading's has no event", () => {
  const transcript = {
    speakers: [],
    utterances: [{ id: 'u0', speakerId: 's', startSec: 42, endSec: 43, text: 'send the budget' }],
  };
  const task = { id: 't0', title: 'Budget', sources: [], reviewed: false };
  const events = [{ kind: 'task' as const, atSec: 7, taskId: 't0' }];
  const secOf = (given: typeof events) =>
    markersOf({ events: given, transcript, tasks: [task], decisions: [] })[0]?.atSec;
  expect(secOf(events)).toBe(7);
  expect(secOf([])).toBe(42);
});
