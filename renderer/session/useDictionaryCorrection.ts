import { useMemo, useState } from 'react';
import type { DecisionWire, TaskItemWire } from '../../shared/contracts/sessionItems';
import type { TranscriptWire } from '../../shared/contracts/transcription';
import { messageOf } from '../../shared/messageOf';
import { invoke } from '../data/bridge';
import { countIn, replaceIn, similarWords, tokenize } from './misheardWords';

type Utterance = TranscriptWire['utterances'][number];

type Place = 'inTranscript' | 'inSummary' | 'inTasks' | 'inDecisions';

export interface CorrectionInput {
  sessionId: string;
  utterances: Utterance[];
  /** Those of the primary reading; null while another one is on show, which nothing here may change. */
  texts: { summary: string | null; tasks: TaskItemWire[]; decisions: DecisionWire[] } | null;
  initialWord: string;
  onClose: () => void;
  /** Something was corrected: what shows it has to be read again. */
  onApplied: () => void;
}

const TASK_FIELDS = ['title', 'assignee', 'notes'] as const;
const DECISION_FIELDS = ['text', 'rationale'] as const;

export function useDictionaryCorrection({
  sessionId,
  utterances,
  texts,
  initialWord,
  onClose,
  onApplied,
}: CorrectionInput) {
  const [misheardField, setMisheardField] = useState(initialWord.trim());
  const [correctField, setCorrectField] = useState('');
  const [savesToDictionary, setSavesToDictionary] = useState(true);
  const [checkedSimilar, setCheckedSimilar] = useState<ReadonlySet<string>>(new Set());
  const [isReviewing, setIsReviewing] = useState(false);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);

  const misheard = misheardField.trim();
  const correct = correctField.trim();
  const wordCounts = useMemo(() => tokenize(utterances), [utterances]);
  const similar = useMemo(
    () => similarWords(wordCounts, misheard, correct),
    [wordCounts, misheard, correct],
  );
  const matchingUtterances = useMemo(
    () => utterances.filter(({ text }) => countIn(text, misheard) > 0),
    [utterances, misheard],
  );
  const countAll = (found: (string | null | undefined)[]) =>
    found.reduce((sum, text) => sum + countIn(text ?? '', misheard), 0);
  const counts: { where: Place; count: number }[] = [
    { where: 'inTranscript', count: countAll(matchingUtterances.map(({ text }) => text)) },
    ...(texts?.summary ? [{ where: 'inSummary' as const, count: countAll([texts.summary]) }] : []),
    ...(texts?.tasks.length
      ? [{ where: 'inTasks' as const, count: countAll(texts.tasks.flatMap(valuesOf(TASK_FIELDS))) }]
      : []),
    ...(texts?.decisions.length
      ? [
          {
            where: 'inDecisions' as const,
            count: countAll(texts.decisions.flatMap(valuesOf(DECISION_FIELDS))),
          },
        ]
      : []),
  ];

  const attempt = async (operation: () => Promise<void>) => {
    setIsBusy(true);
    setError(null);
    try {
      await operation();
    } catch (failure) {
      setError(messageOf(failure));
    } finally {
      setIsBusy(false);
    }
  };
  const correctUtterance = async ({ id, text }: Utterance, variants: string[]) => {
    const corrected = replaceIn(text, variants, correct);
    if (corrected === text) return;
    await invoke('transcript:updateUtterance', { sessionId, utteranceId: id, text: corrected });
  };
  const canApplyAll = Boolean(misheard && correct) && !isBusy;

  const applyAll = async () => {
    if (!canApplyAll) return;
    const ticked = similar.map(({ word }) => word).filter((word) => checkedSimilar.has(word));
    const variants = [misheard, ...ticked];
    await attempt(async () => {
      if (savesToDictionary) {
        await learn(correct, variants);
        // What is learned now is put right in the whole transcript at once.
        await invoke('dictionary:applyToSession', { sessionId });
      } else {
        for (const utterance of utterances) await correctUtterance(utterance, variants);
      }
      if (texts) await correctTexts(sessionId, texts, variants, correct);
      onClose();
    });
    onApplied();
  };

  return {
    misheardField,
    setMisheardField,
    correctField,
    setCorrectField,
    misheard,
    correct,
    counts,
    similar,
    checkedSimilar,
    setCheckedSimilar,
    savesToDictionary,
    setSavesToDictionary,
    matchingUtterances,
    isReviewing,
    setIsReviewing,
    isBusy,
    error,
    canApplyAll,
    applyAll,
    async applyToUtterance(utterance: Utterance) {
      await attempt(() => correctUtterance(utterance, [misheard]));
      onApplied();
    },
  };
}

async function learn(term: string, variants: string[]): Promise<void> {
  for (const alias of variants) {
    if (alias.toLowerCase() !== term.toLowerCase()) {
      await invoke('dictionary:addAlias', { term, alias });
    }
  }
}

async function correctTexts(
  sessionId: string,
  { summary, tasks, decisions }: NonNullable<CorrectionInput['texts']>,
  variants: string[],
  correct: string,
): Promise<void> {
  const text = summary && replaceIn(summary, variants, correct);
  if (text && text !== summary) await invoke('summary:update', { sessionId, text });
  /** Only the fields that held the word. */
  const patchOf = <Field extends string>(
    item: { [key in Field]?: string },
    fields: readonly Field[],
  ) => {
    const changed = fields.flatMap((field) => {
      const before = item[field] ?? '';
      const after = replaceIn(before, variants, correct);
      return after === before ? [] : [[field, after]];
    });
    const patch: { [key in Field]?: string } = Object.fromEntries(changed);
    return changed.length > 0 ? patch : null;
  };
  for (const task of tasks) {
    const patch = patchOf(task, TASK_FIELDS);
    if (patch) await invoke('tasks:update', { sessionId, taskId: task.id, patch });
  }
  for (const decision of decisions) {
    const patch = patchOf(decision, DECISION_FIELDS);
    if (patch) await invoke('decisions:update', { sessionId, decisionId: decision.id, patch });
  }
}

function valuesOf<Field extends string>(fields: readonly Field[]) {
  return (item: { [key in Field]?: string }) => fields.map((field) => item[field]);
}
