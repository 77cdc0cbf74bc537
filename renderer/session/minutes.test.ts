import { expect, test } from 'vitest';
import type { MentionItemWire } from '../../shared/contracts/sessionItems';
import i18n from '../data/i18n';
import { attendeeNames, buildMinutes } from './minutes';

const item = { sources: [], reviewed: true };

test('the minutes hold the whole meeting, as markdown and as plain text', () => {
  const minutes = {
    title: 'Gate readers',
    dateStr: 'Monday',
    summary: 'They open in **May**.\n\n* See [the notes](notes.md)\n',
    tasks: {
      items: [
        { ...item, id: 't0', title: 'Order poles', assignee: 'Åse', deadline: 'Friday' },
        { ...item, id: 't1', title: 'Book a room', done: true },
      ],
    },
    decisions: { items: [{ ...item, id: 'd0', text: 'Paper stays', rationale: 'until December' }] },
    attendees: ['Åse', 'Tomasz'],
    t: i18n.t,
  };
  expect(buildMinutes({ ...minutes, view: 'raw' })).toBe(
    `# Gate readers
*Monday*

## Attendees
- Åse
- Tomasz

They open in **May**.

* See [the notes](notes.md)

## Tasks
- [ ] Order poles (Åse, Friday)
- [x] Book a room

## Decisions
- Paper stays — until December`,
  );
  expect(buildMinutes({ ...minutes, view: 'rendered' })).toBe(
    `Gate readers
Monday
Attendees
- Åse
- Tomasz

They open in May.
- See the notes (notes.md)
Tasks
- [ ] Order poles (Åse, Friday)
- [x] Book a room
Decisions
- Paper stays — until December`,
  );
  const empty = { ...minutes, dateStr: '', summary: ' \n', tasks: null, decisions: null };
  expect(buildMinutes({ ...empty, attendees: [], view: 'raw' })).toBe('# Gate readers');
});

test('everyone attends once, under the name that the directory has', () => {
  const mention = (name: string, more: Partial<MentionItemWire> = {}): MentionItemWire => ({
    ...item,
    id: name,
    kind: 'person',
    name,
    ...more,
  });
  const items = [
    mention('Ann'),
    mention('A.', { personId: 'p1' }),
    mention('Bo', { dismissed: true }),
    mention('Billettverket', { kind: 'organization' }),
    mention('Cy', { personId: 'deleted' }),
  ];
  const people = [{ id: 'p1', name: 'ann ', createdAt: '', updatedAt: '' }];
  expect(attendeeNames({ items }, people as never)).toEqual(['Ann', 'Cy']);
});
