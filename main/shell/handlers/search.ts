import { registerHandler } from '../../core/ipc';
import { semanticStatus, setSemantic, startEmbedding } from '../../search/embeddings';
import { search } from '../../search/search';
import { personSearchTerms, readPeople } from '../../store/directory';

export function registerSearchHandlers(): void {
  registerHandler('search:run', async ({ query, personId, ...options }) => {
    const scopeTerms = personId ? await termsOf(personId) : undefined;
    return { results: await search(query, { ...options, personId, scopeTerms }) };
  });
  registerHandler('searchIndex:status', semanticStatus);
  registerHandler('searchIndex:setSemantic', ({ enabled, embedModel }) =>
    setSemantic(enabled, embedModel),
  );
  registerHandler('searchIndex:startEmbedding', startEmbedding);
}

async function termsOf(personId: string): Promise<string[]> {
  const { people } = await readPeople();
  const person = people.find(({ id }) => id === personId);
  if (!person) throw new Error(`person ${personId} not found`);
  return personSearchTerms(person);
}
