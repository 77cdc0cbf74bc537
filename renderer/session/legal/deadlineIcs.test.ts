import ICAL from 'ical.js';
import { expect, test } from 'vitest';
import { buildDeadlineIcs, icsDateOf } from './deadlineIcs';

test.each([
  { field: ' 2025-12-31 at noon', start: '2025-12-31', end: '2026-01-01' },
  { field: '2024-02-28', start: '2024-02-28', end: '2024-02-29' },
  { field: '2025-02-28', start: '2025-02-28', end: '2025-03-01' },
])('"$field" is a whole day in other calendars', ({ field, start, end }) => {
  const description = 'Two months; from 1 May, \\ or\nlater';
  const text = buildDeadlineIcs({
    date: icsDateOf(field)!,
    summary: 'Notice, signed',
    description,
    uid: 'a-b',
    nowIso: '2026-12-21T19:40:34.123Z',
  });
  expect(text).toContain('\r\nDTSTAMP:20261221T194034Z\r\n');
  const events = new ICAL.Component(ICAL.parse(text)).getAllSubcomponents('vevent');
  expect(events).toHaveLength(1);
  const event = new ICAL.Event(events[0]);
  expect(event).toMatchObject({ summary: 'Notice, signed', description });
  expect([event.startDate.isDate, event.startDate.toString(), event.endDate.toString()]).toEqual([
    true,
    start,
    end,
  ]);
});

test.each(['within two weeks', '2025-02-30', '', undefined])('%s is no day', (field) => {
  expect(icsDateOf(field)).toBeNull();
});
