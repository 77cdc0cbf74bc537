import { useRef, useState } from 'react';
import { messageOf } from '../../shared/messageOf';
import type { GenericArtifactItemWire } from '../../shared/records';
import { invoke } from '../data/bridge';
import { oneSession } from '../data/sessionsBus';
import { useLoaded } from '../data/useLoaded';
import { ofReading, type SessionActions, type SessionPageState } from './page';

/** These have files and views of their own. */
const BUILTIN_ARTIFACTS = ['summary', 'tasks', 'decisions', 'mentions'];
/** Only the graph of a folder shows these. */
const GRAPH_ONLY_ARTIFACTS = ['concept_relations'];

export interface GenericArtifacts {
  /** What the reading's lens asks for beside summary, tasks and so on, in its order. */
  customTypeIds: string[];
  /** Null: the reading has none of this type yet. Absent: not read yet, or not readable. */
  items: Partial<Record<string, GenericArtifactItemWire[] | null>>;
  /** Why a type's items can't be read. Nothing may offer to make those anew. */
  unreadable: Partial<Record<string, string>>;
  /** The type that is being drawn anew. */
  generating: string | null;
  regenerate: (artifactTypeId: string) => void;
}

/** The further lists of the reading on show: flashcards, case facts and whatever else its lens names. */
export function useGenericArtifacts({
  sessionId,
  art: { currentExtractionId },
  actions,
  activeArtifactTypeIds,
  genLang,
}: {
  sessionId: string;
  art: Pick<SessionPageState, 'currentExtractionId'>;
  actions: Pick<SessionActions, 'generateArtifact'>;
  activeArtifactTypeIds: string[] | null;
  genLang: string | undefined;
}): GenericArtifacts {
  const customTypeIds = (activeArtifactTypeIds ?? []).filter(
    (id) => !BUILTIN_ARTIFACTS.includes(id) && !GRAPH_ONLY_ARTIFACTS.includes(id),
  );
  const { value } = useLoaded(
    [sessionId, currentExtractionId, ...customTypeIds].join(' '),
    () => readArtifacts({ sessionId, ...ofReading(currentExtractionId) }, customTypeIds),
    oneSession(sessionId),
  );

  const [generating, setGenerating] = useState<string | null>(null);
  const isGenerating = useRef(false);
  const regenerate = async (id: string) => {
    if (isGenerating.current) return;
    isGenerating.current = true;
    setGenerating(id);
    await actions.generateArtifact(id, genLang);
    isGenerating.current = false;
    setGenerating(null);
  };
  return {
    customTypeIds,
    items: value?.items ?? {},
    unreadable: value?.unreadable ?? {},
    generating,
    regenerate: (id) => void regenerate(id),
  };
}

async function readArtifacts(
  reading: { sessionId: string; extractionId?: string },
  typeIds: string[],
): Promise<Pick<GenericArtifacts, 'items' | 'unreadable'>> {
  const items: GenericArtifacts['items'] = {};
  const unreadable: GenericArtifacts['unreadable'] = {};
  await Promise.all(
    typeIds.map(async (artifactTypeId) => {
      try {
        const { artifact } = await invoke('artifact:get', { ...reading, artifactTypeId });
        items[artifactTypeId] = artifact?.items ?? null;
      } catch (failure) {
        unreadable[artifactTypeId] = messageOf(failure);
      }
    }),
  );
  return { items, unreadable };
}
