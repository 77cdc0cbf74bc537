import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { type Item, writeLecture } from './lecture';
import { sessionFolder, sessionId, writeMeeting, writeReading } from './profile';

/** Makes the session a meeting with a client, read for the case. */
export async function writeCaseMeeting(
  userData: string,
  artifacts: Record<string, Item[]> = CASE,
  number = 0,
): Promise<void> {
  await writeMeeting(userData, { ...SAID, lines: LINES }, number);
  await writeLecture(userData, artifacts, { number, lensId: 'legal', space: 'legal' });
}

/** A further reading of the first session, called "Board", with a deadline and a task of its own. */
export async function writeCaseReading(userData: string, id: string): Promise<void> {
  await writeReading(userData, id, { tasks: ['Call the client'] }, 'legal');
  const deadlines = {
    schemaVersion: 1,
    sessionId: sessionId(),
    extractionId: id,
    artifactTypeId: 'case_deadlines',
    items: [{ id: 'a0', reviewed: false, fields: { description: 'Only here' } }],
  };
  const path = join(sessionFolder(userData), 'extractions', id, 'case_deadlines.json');
  await writeFile(path, JSON.stringify(deadlines));
}

const SAID = {
  'summary.md': `The surveyor measured 22 % moisture behind the bathroom tiles.

## What the clients want

They want the wall repaired, not money back.
`,
  tasks: ['Draft the notice of defects', 'Ask the surveyor about the crack width'],
};

const LINES = [
  'The flat was handed over in November.',
  'They used a membrane that is not approved for wet rooms.',
  'The notice of defects has to be there before the year ends.',
  'Wenche has a copy of the handover record without signatures.',
  'We still have to ask whether the neighbour has damp walls too.',
];

const item = (fields: Record<string, string>, ...sources: string[]): Item => ({ fields, sources });

export const CASE: Record<string, Item[]> = {
  case_facts: [
    item(
      {
        statement: 'The flat was handed over on 3 November 2023.',
        kind: 'fact',
        basis: 'handover record',
      },
      'u0',
    ),
    item({
      statement: 'Moisture of 22 % was measured behind the tiles on the north wall.',
      kind: 'fact',
      basis: 'surveyor’s report, p. 4',
    }),
    item(
      {
        statement: 'The builder used a membrane that is not approved for wet rooms.',
        kind: 'Claim ',
        basis: 'Torgeir Hauge',
      },
      'u1',
    ),
    item({ statement: 'Who chose the drain, the clients or the builder?', kind: 'unclear' }),
  ],
  case_developments: [
    item({
      statement: 'The surveyor’s report has arrived.',
      kind: 'new',
      earlier: 'ordered on 8 May',
    }),
    item({
      statement: 'The builder now says the drain was the clients’ choice.',
      kind: 'conflict',
    }),
  ],
  case_timeline: [
    item({
      event: 'Flat handed over',
      date: '2023-11-03',
      status: 'documented',
      source: 'handover record',
    }),
    item({
      event: 'Wenche Hauge telephones about the smell',
      date: 'December 2023',
      status: 'unverified',
    }),
  ],
  case_actors: [
    item({ name: 'Torgeir and Wenche Hauge', role: 'client' }),
    item({ name: 'Nordfjord Bygg', role: 'counterparty', notes: 'represented by Sunniva Krogh' }),
  ],
  case_documents: [
    item({ item: 'Surveyor’s report, 28 May', status: 'received' }),
    item(
      {
        item: 'Handover record, signed',
        status: 'obtain',
        notes: 'Wenche has a copy without signatures',
      },
      'u3',
    ),
    item({ item: 'Telephone log, December 2023', status: 'verify' }),
  ],
  case_deadlines: [
    item(
      {
        description: 'Notice of defects',
        date: '2025-12-31',
        kind: 'potential',
        basis: 'two months; from the day they knew',
      },
      'u2',
    ),
    item({ description: 'Second moisture measurement', date: '2025-07-01', kind: 'internal' }),
    item({ description: 'When does the guarantee end?', kind: 'clarify' }),
  ],
  open_questions: [
    item({ question: 'Is the neighbour’s flat damp too?' }, 'u4'),
    item({ question: 'Which membrane does the contract name?' }),
  ],
};
