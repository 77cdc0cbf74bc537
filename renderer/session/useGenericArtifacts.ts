import { useMemo } from 'react';
import { messageOf } from '../../shared/messageOf';
import type { ExtractionMetaWire, GenericArtifactItemWire } from '../../shared/records';
import { withActiveJob } from '../data/activeJobsBus';
import { type ArtifactType, useArtifactTypes } from '../data/artifactTypes';
import { invoke } from '../data/bridge';
import { createStore, useStore } from '../data/createStore';
import { useLenses } from '../data/lenses';
import { titleOfSession } from '../data/sessionItems';
import { oneSession, sessionsBus } from '../data/sessionsBus';
import { useLoaded } from '../data/useLoaded';
import { useAiStatus } from '../parts/AiStatus';
import { furtherTypeIds } from './overviewBody';
import { ofReading } from './page';

export interface GenericArtifacts {
  types: ArtifactType[];
  /** What the lens of the reading asks for besides the summary, tasks, decisions and mentions, in its order. */
  customTypeIds: string[];
  /** By type: null when the reading has none yet, absent while nobody knows. */
  items: Partial<Record<string, GenericArtifactItemWire[] | null>>;
  /** Why a type could not be read, or was not written when it was last asked for. */
  failures: Partial<Record<string, string>>;
  /** The type being written, one at a time. */
  generating: string | null;
  regenerate: (artifactTypeId: string) => Promise<void>;
}

interface Writing {
  generating: string | null;
  failures: Partial<Record<string, string>>;
}

const NOTHING: Writing = { generating: null, failures: {} };
const NO_ITEMS: GenericArtifacts['items'] = {};

/** What is being written for each reading. It goes on without its page, and a page opened meanwhile shows it. */
const writings = createStore<ReadonlyMap<string, Writing>>(new Map());

/** The further artifacts of the reading on show. */
export function useGenericArtifacts({
  sessionId,
  currentExtractionId,
  extractions,
  genLang,
}: {
  sessionId: string;
  currentExtractionId: string;
  extractions: ExtractionMetaWire[];
  genLang: string | undefined;
}): GenericArtifacts {
  const types = useArtifactTypes();
  const { requireAi, reportError } = useAiStatus();
  const lensId = extractions.find(({ id }) => id === currentExtractionId)?.lensId;
  const lens = useLenses().find(({ id }) => id === lensId);
  const customTypeIds = useMemo(() => furtherTypeIds(lens?.artifactTypeIds), [lens]);
  const reading = { sessionId, ...ofReading(currentExtractionId) };
  const { value } = useLoaded(
    [sessionId, currentExtractionId, ...customTypeIds].join(' '),
    () => readItems(reading, customTypeIds),
    oneSession(sessionId),
  );

  const key = `${sessionId} ${currentExtractionId}`;
  const { generating, failures } = useStore(writings).get(key) ?? NOTHING;
  const regenerate = async (artifactTypeId: string) => {
    const now = () => writings.get().get(key) ?? NOTHING;
    const show = (generating: string | null, failure?: string) => {
      const failures = { ...now().failures, [artifactTypeId]: failure };
      writings.set(new Map(writings.get()).set(key, { generating, failures }));
    };
    if (!(await requireAi()) || now().generating) return;
    show(artifactTypeId);
    let failure: string | undefined;
    try {
      await withActiveJob(
        {
          sessionId,
          sessionTitle: titleOfSession(sessionId),
          labelKey: 'jobs.label.artifact',
          extractionId: currentExtractionId,
        },
        () => invoke('artifact:generate', { ...reading, artifactTypeId, outputLanguage: genLang }),
      );
    } catch (error) {
      if (!reportError(error)) failure = messageOf(error);
    }
    show(null, failure);
    sessionsBus.emit(sessionId);
  };

  return {
    types,
    customTypeIds,
    items: value?.items ?? NO_ITEMS,
    failures: { ...value?.unreadable, ...failures },
    generating,
    regenerate,
  };
}

/** One that can't be read doesn't take the others with it. */
async function readItems(reading: { sessionId: string; extractionId?: string }, ids: string[]) {
  const items: GenericArtifacts['items'] = {};
  const unreadable: GenericArtifacts['failures'] = {};
  await Promise.all(
    ids.map(async (artifactTypeId) => {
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
