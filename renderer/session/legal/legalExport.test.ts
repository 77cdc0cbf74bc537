import { createInstance } from 'i18next';
import { expect, test } from 'vitest';
import { translatorOptions } from '../../../shared/translations';
import { buildLegalExport, type LegalExportMode } from './legalExport';

const i18n = createInstance();
await i18n.init(translatorOptions('en'));

const item = (fields: Record<string, string>, more = {}) => ({
  ...{ id: 'a0', reviewed: false, fields },
  ...more,
});
const input = {
  t: i18n.t,
  sessionTitle: 'First meeting',
  startedAt: '2025-06-03T08:00:00.000Z',
  summary: '# The case\n\n## Claim\nThey want it repaired.',
  tasks: [
    { id: 't0', title: 'Write', done: true, assignee: 'Solveig', sources: [], reviewed: true },
  ],
  items: {
    case_facts: [
      item({ statement: 'Odd', kind: 'rumour' }),
      item({ statement: 'Handed over', kind: 'Fact ', basis: 'the record' }),
      item({ statement: 'Just said' }),
      item({ statement: 'Hidden', kind: 'fact' }, { dismissed: true }),
    ],
    case_timeline: [item({ event: 'Smell', status: 'unverified' })],
    case_actors: [item({ name: 'Nordfjord Bygg', role: 'counterparty' })],
    case_documents: [item({ item: 'Receipts', status: 'obtain', notes: 'three\n# of them' })],
    case_deadlines: [
      item({ description: 'Notice', date: '2025-12-31', kind: 'potential' }, { reviewed: true }),
      item({ description: 'Answer', kind: 'explicit' }),
    ],
    open_questions: [item({ question: 'Is it damp next door?' })],
  },
  transcript: {
    speakers: [{ id: 's1', label: 'You' }],
    utterances: [{ id: 'u0', speakerId: 's1', startSec: 0, endSec: 1, text: 'Come in.' }],
  } as never,
};
const build = (
  mode: LegalExportMode,
  audienceOverrides: Parameters<typeof buildLegalExport>[1]['audienceOverrides'] = {},
  includeOptional: string[] = [],
) => buildLegalExport(mode, { ...input, audienceOverrides, includeOptional });

test('the case note has everything but the transcript, which the pack adds', () => {
  const { markdown } = build('internal');
  expect(markdown.replace(/\n+/g, '\n')).toBe(`# First meeting
*2025-06-03*
**INTERNAL WORKING DOCUMENT — not for distribution**
# The case
### Claim
They want it repaired.
## Facts and claims
### Established facts
- Handed over — the record
### rumour
- Odd
- Just said
## Chronology
- Smell *(Must be verified)*
## People and organisations
- **Nordfjord Bygg** *(Counterparty)*
## Documents and evidence
- Receipts *(To obtain)* — three # of them
## Deadlines to review
- 2025-12-31 — Notice *(Confirmed by lawyer)*
- Answer *(Stated in meeting)*
*Possible deadlines — each must be confirmed by the responsible lawyer before it goes in a calendar or case system.*
## Open questions
- Is it damp next door?
## Tasks
- [x] Write (Solveig)
`);
  const pack = build('full');
  expect(pack.markdown).toBe(`${markdown}\n## Transcript\n\n**You:** Come in.\n`);
  expect(pack.suggestedName).toBe('First meeting – case pack');
});

test.each([
  { given: 'what ships', headings: ['Documents and evidence', 'Open questions'] },
  {
    given: 'ticks',
    ticked: ['tasks', 'case_facts'],
    headings: ['Documents and evidence', 'Open questions', 'Tasks'],
  },
  {
    given: 'the firm’s own rules',
    overrides: { open_questions: 'internal', case_deadlines: 'client', tasks: 'internal' } as const,
    ticked: ['tasks'],
    headings: ['Documents and evidence', 'Deadlines to review'],
  },
])('by $given the client gets $headings', ({ overrides, ticked, headings }) => {
  const { markdown } = build('client', overrides, ticked);
  expect([...markdown.matchAll(/^## (.*)/gm)].map(([, heading]) => heading)).toEqual(headings);
  expect(markdown).not.toMatch(/repaired|INTERNAL|Come in|must be confirmed/);
});
