import { useEffect, useState } from 'react';
import type { EventPayload } from '../../shared/events';
import { subscribe } from './bridge';

export type Pull = EventPayload<'llm:ollamaPullProgress'>;

/** The newest report on a language model that is being downloaded, whoever asked for it. */
export function useModelPull(): [Pull | null, setPull: (pull: Pull) => void] {
  const [pull, setPull] = useState<Pull | null>(null);
  useEffect(() => subscribe('llm:ollamaPullProgress', setPull), []);
  return [pull, setPull];
}
