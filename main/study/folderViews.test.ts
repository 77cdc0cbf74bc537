import { expect, test } from 'vitest';
import type { Space } from '../../shared/session';
import { createOrganisation, createProject } from '../store/directory';
import { createFolder } from '../store/folders';
import { createRelation } from '../store/relations';
import { document, mention, writeSession } from '../store/testSessions';
import { folderDashboard } from './folderDashboard';
import { aggregateFolderGraph } from './folderGraph';
import { aggregateFolderStudy } from './folderStudy';
import { artifact } from './testArtifacts';

const transcript = document('any', {
  speakers: [],
  utterances: [{ id: 'u1', speakerId: 's1', startSec: 12, endSec: 15, text: 'Light' }],
});

const readings = (...ids: string[]) => ({
  schemaVersion: 1,
  extractions: ids.map((id) => ({ id, lensId: 'student', createdAt: '', updatedAt: '' })),
});

async function folderOf(space: Space, ...sessionIds: string[]): Promise<string> {
  const { id } = await createFolder({ name: 'Folder', kind: 'manual', space, sessionIds });
  return id;
}

test('the dashboard of a case holds what its latest meetings know', async () => {
  await writeSession(
    'first',
    { space: 'legal', startedAt: '2026-01-01T09:00:00.000Z' },
    {
      'case_deadlines.json': artifact('first', 'case_deadlines', [
        { description: 'Send the  defence', date: '2026-04-01' },
        { description: 'Call the court' },
      ]),
      'case_documents.json': artifact('first', 'case_documents', [
        { item: 'Contract', status: 'obtain' },
        { item: 'Will', status: ' Verify ' },
      ]),
      'case_developments.json': artifact('first', 'case_developments', [{ statement: 'Old' }]),
    },
  );
  await writeSession(
    'second',
    { space: 'legal', startedAt: '2026-02-01T09:00:00.000Z' },
    {
      'case_deadlines.json': artifact('second', 'case_deadlines', [
        { description: 'Hearing', date: '2026-03-01' },
        { description: 'Hearing', date: '2026-05-01' },
        { description: 'send the defence ', date: '2026-02-20' },
      ]),
      'case_documents.json': artifact('second', 'case_documents', [
        { item: 'contract', status: 'received' },
      ]),
      'case_developments.json': artifact('second', 'case_developments', [{ statement: 'New' }]),
    },
  );
  const { sections } = await folderDashboard(await folderOf('legal', 'first', 'second'));
  const shown = sections.map((section) => [
    section.id,
    section.items.map(({ key, fields }) => `${key} ${Object.values(fields)[0]}`),
  ]);
  expect(shown).toEqual([
    [
      'deadlines',
      [
        'second:a2 send the defence ',
        'second:a0 Hearing',
        'second:a1 Hearing',
        'first:a1 Call the court',
      ],
    ],
    ['documents', ['first:a1 Will']],
    ['developments', ['second:a0 New']],
  ]);
  const course = await folderOf('study', 'first', 'second');
  expect(await folderDashboard(course)).toEqual({ sections: [] });
});

test('the graph of a course joins its lectures by their concepts', async () => {
  const optics = await createOrganisation({ name: 'Institute of Optics' });
  const survey = await createProject({ name: 'Sky survey' });
  await createRelation({
    type: 'runs',
    aKind: 'organisation',
    aId: optics.id,
    bKind: 'project',
    bId: survey.id,
  });
  await writeSession(
    'lenses',
    { title: 'Lenses', space: 'study', startedAt: '2026-01-02T09:00:00.000Z' },
    {
      'key_concepts.json': artifact(
        'lenses',
        'key_concepts',
        [{ term: 'Snell’s law', definition: 'Bends' }],
        { sources: ['gone'] },
      ),
      'concept_relations.json': artifact('lenses', 'concept_relations', [
        { from: 'light', relation: 'obeys', to: 'SNELLS LAW' },
        { from: 'light', relation: 'is', to: 'Light' },
        { from: 'light', relation: 'is', to: 'magic' },
      ]),
      'mentions.json': document('lenses', {
        items: [
          mention('m1', 'organization', 'the institute', { organisationId: optics.id }),
          mention('m2', 'project', 'Sky', { projectId: survey.id }),
          mention('m3', 'person', 'Ibn Sahl'),
          mention('m4', 'project', 'Other', { dismissed: true }),
        ],
      }),
    },
  );
  await writeSession(
    'waves',
    { title: 'Waves', space: 'study', startedAt: '2026-01-01T09:00:00.000Z' },
    {
      'transcript.json': transcript,
      'key_concepts.json': artifact('waves', 'key_concepts', [
        { term: "snell's  law", definition: 'Bends light' },
        { term: 'Light' },
        { term: ' ' },
      ]),
      'mentions.json': document('waves', { items: [mention('m1', 'organization', 'NASA')] }),
    },
  );
  const institute = `entity:organisation:${optics.id}`;
  const project = `entity:project:${survey.id}`;
  const both = ['lenses', 'waves'];
  expect(await aggregateFolderGraph(await folderOf('study', 'waves', 'lenses'))).toEqual({
    sessionCount: 2,
    nodes: [
      { id: 'session:lenses', kind: 'session', label: 'Lenses', sessionIds: ['lenses'] },
      { id: 'session:waves', kind: 'session', label: 'Waves', sessionIds: ['waves'] },
      {
        id: institute,
        kind: 'entity',
        entityKind: 'organisation',
        label: 'Institute of Optics',
        sessionIds: ['lenses'],
      },
      {
        id: project,
        kind: 'entity',
        entityKind: 'project',
        label: 'Sky survey',
        sessionIds: ['lenses'],
      },
      {
        id: 'entity:organisation~nasa',
        kind: 'entity',
        entityKind: 'organisation',
        label: 'NASA',
        sessionIds: ['waves'],
      },
      {
        id: 'key_concepts:snells law',
        kind: 'artifact',
        artifactTypeId: 'key_concepts',
        label: 'Snell’s law',
        detail: 'Bends light',
        sessionIds: both,
        atSec: 12,
        seekSessionId: 'waves',
      },
      {
        id: 'key_concepts:light',
        kind: 'artifact',
        artifactTypeId: 'key_concepts',
        label: 'Light',
        sessionIds: ['waves'],
        atSec: 12,
        seekSessionId: 'waves',
      },
    ],
    links: [
      { source: 'session:lenses', target: 'key_concepts:snells law' },
      { source: 'session:waves', target: 'key_concepts:snells law' },
      { source: 'session:waves', target: 'key_concepts:light' },
      { source: 'session:lenses', target: institute },
      { source: 'session:lenses', target: project },
      { source: 'session:waves', target: 'entity:organisation~nasa' },
      { source: institute, target: project, relation: 'runs' },
      { source: 'key_concepts:light', target: 'key_concepts:snells law', relation: 'obeys' },
    ],
  });
});

test('a card that two readings of a session hold counts once', async () => {
  const cards = [{ front: 'c', back: 'Speed of light' }];
  await writeSession(
    'cards',
    { title: 'Cards', space: 'study' },
    {
      'transcript.json': transcript,
      'extractions.json': readings('primary', 'again'),
      'flashcards.json': artifact('cards', 'flashcards', cards),
      'extractions/again/flashcards.json': artifact(
        'cards',
        'flashcards',
        [...cards, { front: 'h' }],
        { extractionId: 'again', sources: [] },
      ),
    },
  );
  const common = { sessionId: 'cards', sessionTitle: 'Cards' };
  expect(await aggregateFolderStudy(await folderOf('study', 'cards'))).toEqual({
    sessionCount: 1,
    groups: [
      {
        artifactTypeId: 'flashcards',
        items: [
          { ...common, id: 'cards-primary-a0', fields: cards[0], atSec: 12, sources: ['u1'] },
          { ...common, id: 'cards-again-a1', fields: { front: 'h' } },
        ],
      },
    ],
  });
});
