import { useCallback, useMemo } from 'react';
import { type CardSource, resolveCardSource } from '../../shared/cardSources';
import type { TranscriptWire } from '../../shared/contracts/transcription';
import { invoke } from '../data/bridge';
import { nothing } from '../data/sessionsBus';
import { useLoaded } from '../data/useLoaded';

const NONE: TranscriptWire['utterances'] = [];

/** Says where an item comes from, by the utterances it cites. */
export function useCardSourceResolver(
  sessionId: string,
  utterances: TranscriptWire['utterances'] = NONE,
): (sources?: string[]) => CardSource {
  const { value: context } = useLoaded(
    sessionId,
    () => invoke('study:cardContext', { sessionId }),
    nothing,
  );
  const places = useMemo(
    () => ({
      kind: context?.kind ?? 'recording',
      pageByUtterance: new Map(Object.entries(context?.utterancePage ?? {})),
      secByUtterance: new Map(utterances.map(({ id, startSec }) => [id, startSec])),
      textByUtterance: new Map(utterances.map(({ id, text }) => [id, text])),
    }),
    [context, utterances],
  );
  return useCallback((sources) => resolveCardSource(sources, places), [places]);
}
