import { useState } from 'react';
import type { EntityRef } from './entries';
import { useFlash } from './useFlash';

const LINKED_MS = 2200;

/** What a page that lists records needs to link them: what is being linked, and how it went. */
export function useLinking() {
  const [linked, sayLinked] = useFlash<{ target: EntityRef; text: string }>(LINKED_MS);
  const [failure, setFailure] = useState<unknown>(null);
  /** Two records for which somebody has to say what binds them. */
  const [pendingLink, setPendingLink] = useState<{ target: EntityRef; dropped: EntityRef } | null>(
    null,
  );
  return {
    /** What is said at a record for a moment after something was linked to it. */
    linkedTextOf: ({ kind, id }: EntityRef) =>
      linked?.target.kind === kind && linked.target.id === id ? linked.text : null,
    sayLinked,
    pendingLink,
    setPendingLink,
    failure,
    async attempt(link: () => Promise<void>) {
      setFailure(null);
      await link().catch(setFailure);
    },
  };
}
