import { expect, test } from 'vitest';
import { Session } from './session';

const stored = {
  schemaVersion: 1,
  id: '20260101T090000-a1b2c3',
  title: 'Weekly sync',
  startedAt: '2026-01-01T09:00:00.000Z',
  status: 'ready',
  sources: ['mic'],
  producedBy: 'orbelo@0.1.0',
};

test('a session of an earlier version gains its space and loses keys nobody knows', () => {
  expect(Session.parse({ ...stored, retired: true })).toEqual({ ...stored, space: 'business' });
});

test.each([
  { endedAt: '2026-01-01T10:00:00.000+01:00' },
  { title: 'x'.repeat(512) },
  { screenshotIntervalSec: 0.5 },
  { screenshotIntervalSec: 60 },
  { capture: { sourceKind: 'desktop', sourceId: null, crop: null } },
  { thumbnail: { kind: 'upload' } },
])('accepts %j', (change) => {
  expect(Session.safeParse({ ...stored, ...change }).success).toBe(true);
});

test.each([
  { schemaVersion: 2 },
  { endedAt: '2026-01-01' },
  { endedAt: '2026-01-01T10:00:00.000' },
  { title: '' },
  { title: 'x'.repeat(513) },
  { screenshotIntervalSec: 0 },
  { screenshotIntervalSec: 60.5 },
  { tags: [''] },
  { tags: ['x'.repeat(65)] },
  { capture: { sourceKind: 'desktop', maxWidth: 1.5 } },
  { thumbnail: { kind: 'generated' } },
  { thumbnail: { kind: 'generated', backgroundColor: '#abc' } },
])('refuses %j', (change) => {
  expect(Session.safeParse({ ...stored, ...change }).success).toBe(false);
});
