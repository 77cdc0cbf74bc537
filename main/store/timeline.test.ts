import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { document, writeSession } from './testSessions';
import { buildTimeline, readTimeline } from './timeline';

const utterance = (id: string, startSec: number) => ({
  id,
  speakerId: 'spk_self',
  startSec,
  endSec: startSec + 1,
  text: id,
});

test('the timeline is built from the files of the session, in recorded time', async () => {
  const path = await writeSession(
    'timeline',
    {
      screenshotIntervalSec: 0.5,
      pauses: [{ pausedAtSec: 1, resumedAtSec: 11 }, { pausedAtSec: 15 }],
    },
    {
      'transcript.json': document('timeline', {
        speakers: [],
        utterances: [utterance('u0', 0), utterance('u1', 1)],
      }),
      'tasks.json': document('timeline', {
        items: [
          { id: 't0', title: 'a', sources: ['u1', 'u0'], reviewed: true },
          { id: 't1', title: 'by hand', sources: [], reviewed: true },
        ],
      }),
      'decisions.json': document('timeline', {
        items: [{ id: 'd0', text: 'b', sources: ['u1', 'gone'], reviewed: true }],
      }),
      'screenshots/000002.jpg': '',
      'screenshots/000010.jpg': '',
      'screenshots/cover.jpg': '',
    },
  );
  const events = [
    { kind: 'utterance', atSec: 0, utteranceId: 'u0' },
    { kind: 'task', atSec: 0, taskId: 't0' },
    { kind: 'pause', atSec: 1, durationSec: 10 },
    { kind: 'utterance', atSec: 1, utteranceId: 'u1' },
    { kind: 'screenshot', atSec: 1, path: 'screenshots/000002.jpg' },
    { kind: 'decision', atSec: 1, decisionId: 'd0' },
    { kind: 'pause', atSec: 5 },
    { kind: 'screenshot', atSec: 5, path: 'screenshots/000010.jpg' },
  ];
  expect((await buildTimeline('timeline')).events).toEqual(events);

  await rm(join(path, 'screenshots/000002.jpg'));
  expect((await readTimeline('timeline'))?.events).toEqual(events.toSpliced(4, 1));
});

test('a missing or damaged timeline is built when it is read, and a damaged transcript adds nothing', async () => {
  await writeSession('unbuilt', { pauses: [{ pausedAtSec: 2 }] }, { 'transcript.json': '{' });
  expect((await readTimeline('unbuilt'))?.events).toEqual([{ kind: 'pause', atSec: 2 }]);
  expect(await readTimeline('nowhere')).toBeNull();
  await writeSession('bad', { pauses: [{ pausedAtSec: 3 }] }, { 'timeline.json': '{' });
  expect((await readTimeline('bad'))?.events).toEqual([{ kind: 'pause', atSec: 3 }]);
});
