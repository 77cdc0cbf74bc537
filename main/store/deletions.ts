type Kind = 'sessions' | 'folders';

interface Keeper {
  name: string;
  forget: (id: string) => unknown;
}

const keepers: Record<Kind, Set<Keeper>> = { sessions: new Set(), folders: new Set() };

/**
 * For whoever keeps something about sessions or folders in a place of its own, as the search index
 * does. A failure is logged under the name.
 */
export function onDeleted(kind: Kind, name: string, forget: Keeper['forget']): () => void {
  const keeper = { name, forget };
  keepers[kind].add(keeper);
  return () => {
    keepers[kind].delete(keeper);
  };
}

/** Settles when everyone has let go. It is deleted all the same when somebody can't. */
export async function tellDeleted(kind: Kind, id: string): Promise<void> {
  const tell = async ({ name, forget }: Keeper) => {
    try {
      await forget(id);
    } catch (error) {
      console.error(`[${kind}] ${name} failed: ${error}`);
    }
  };
  await Promise.all([...keepers[kind]].map(tell));
}
