import { expect, test, vi } from 'vitest';
import { embedTexts } from '../search/embeddings';
import { createFolder } from '../store/folders';
import { writeSession } from '../store/testSessions';
import { buildConceptRegistry } from './conceptRegistry';
import { artifact } from './testArtifacts';

vi.mock('../search/embeddings');

/** Knows what a text is about by its first letter. */
async function byFirstLetter(texts: string[]): Promise<Float32Array[]> {
  return texts.map((text) => Float32Array.from('EF', (letter) => Number(text.startsWith(letter))));
}

test('two wordings of one concept are one, when the model server knows them alike', async () => {
  await writeSession(
    'new',
    { startedAt: '2026-01-02T09:00:00.000Z' },
    {
      'key_concepts.json': artifact('new', 'key_concepts', [
        { term: 'Energy', definition: 'Stays' },
        { term: 'Force' },
      ]),
    },
  );
  await writeSession(
    'old',
    { startedAt: '2026-01-01T09:00:00.000Z' },
    {
      'key_concepts.json': artifact('old', 'key_concepts', [
        { term: 'Energi', definition: 'Stays the same' },
        { term: 'energy' },
      ]),
    },
  );
  const { id } = await createFolder({
    name: 'Physics',
    kind: 'manual',
    space: 'study',
    sessionIds: ['new', 'old'],
  });
  const names = async () => {
    const { clusters, embeddingsUsed } = await buildConceptRegistry(id);
    return {
      embeddingsUsed,
      clusters: clusters.map(({ canonical, aliases }) => [canonical, ...aliases]),
    };
  };

  vi.mocked(embedTexts).mockResolvedValueOnce(null);
  expect(await names()).toEqual({
    embeddingsUsed: false,
    clusters: [['Energy', 'energy'], ['Force'], ['Energi']],
  });
  vi.mocked(embedTexts).mockImplementation(byFirstLetter);
  expect(await names()).toEqual({
    embeddingsUsed: true,
    clusters: [['Energy', 'energy', 'Energi'], ['Force']],
  });
  expect((await buildConceptRegistry(id)).clusters[0]).toMatchObject({
    id: 'key_concepts:energy',
    detail: 'Stays the same',
    sessionIds: ['new', 'old'],
    seekSessionId: 'new',
  });
});
