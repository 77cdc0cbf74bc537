import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { Channel, ChannelReply } from '../../../shared/contracts';
import type { LessonImportResult } from '../../../shared/contracts/sharing';
import { invoke } from '../../data/bridge';
import { sessionsBus } from '../../data/sessionsBus';
import type { ChosenCourse } from '../../parts/CourseChoice';

export type MaterialMode = 'text' | 'file' | 'anki' | 'lesson';

export interface Material extends ChosenCourse {
  mode: MaterialMode;
  title: string;
  text: string;
  filePath: string;
  pageStart: string;
  pageEnd: string;
}

const NOTHING: Material = {
  mode: 'text',
  courseId: '',
  courseName: '',
  title: '',
  text: '',
  filePath: '',
  pageStart: '',
  pageEnd: '',
};

export type NewDeck = Pick<
  ChannelReply<'study:addText'>,
  'folderId' | 'sessionId' | 'cardCount' | 'failure' | 'gamification'
> & {
  skippedMedia?: number;
  /** It came whole, and need not hold any cards. */
  lesson?: LessonImportResult;
};

export type Outcome =
  | { state: 'done'; deck: NewDeck }
  /** There is a session, but it has no cards. */
  | { state: 'empty' }
  /** The lesson was imported before. */
  | { state: 'duplicate'; deck: NewDeck; lesson: LessonImportResult }
  | { state: 'failed'; failure: unknown };

/** How long one may read that the deck is ready. */
const DONE_MS = 1500;
const DONE_WITH_NOTICE_MS = 3500;

/** What is typed and chosen in the dialog, which stays when it closes, and what became of it. */
export function useAddMaterial({
  lockedCourseId = '',
  onDone,
}: {
  lockedCourseId?: string;
  onDone: (deck: NewDeck) => void;
}) {
  const { t } = useTranslation();
  const [material, setMaterial] = useState(NOTHING);
  const [isBusy, setIsBusy] = useState(false);
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  const change = (changes: Partial<Material>) => setMaterial((now) => ({ ...now, ...changes }));
  /** A session that is there, but has no cards yet, and what it was made of. */
  const [unfinished, setUnfinished] = useState<{ deck: NewDeck; material: string } | null>(null);
  const { mode, courseName, filePath } = material;
  const courseId = lockedCourseId || material.courseId;

  const hasInput = mode === 'text' ? material.text.trim() !== '' : filePath !== '';
  const hasCourse = courseId !== '' || courseName.trim() !== '';
  const canSubmit = !isBusy && hasInput && hasCourse && outcome?.state !== 'duplicate';

  const add = async ({ force = false } = {}) => {
    setIsBusy(true);
    setOutcome(null);
    try {
      // Another try for the same material finishes the session that is there.
      const deck =
        unfinished?.material === JSON.stringify(material)
          ? await drawCards(unfinished.deck)
          : await addMaterial(
              courseId ? { folderId: courseId } : { courseName: courseName.trim() },
              material,
              { untitled: t('gamification.add.untitledDeck'), force },
            );
      if (deck.lesson?.duplicateOf) {
        setOutcome({ state: 'duplicate', deck, lesson: deck.lesson });
        setIsBusy(false);
        return;
      }
      sessionsBus.emit();
      // Whatever is added next goes to the same course, and makes no second one of its name.
      const chosen = lockedCourseId ? {} : { courseId: deck.folderId };
      change(chosen);
      if (deck.cardCount > 0 || deck.lesson) {
        setUnfinished(null);
        setOutcome({ state: 'done', deck });
        setTimeout(() => onDone(deck), deck.skippedMedia ? DONE_WITH_NOTICE_MS : DONE_MS);
      } else {
        setUnfinished({ deck, material: JSON.stringify({ ...material, ...chosen }) });
        const { failure } = deck;
        setOutcome(failure ? { state: 'failed', failure } : { state: 'empty' });
      }
    } catch (failure) {
      setOutcome({ state: 'failed', failure });
    }
    setIsBusy(false);
  };

  return {
    material,
    change,
    isBusy,
    outcome,
    canSubmit,
    submit: async () => {
      if (canSubmit) await add();
    },
    importAnyway: () => add({ force: true }),
    chooseMode: (mode: MaterialMode) => {
      change({ mode, filePath: '' });
      if (outcome?.state === 'failed' || outcome?.state === 'duplicate') setOutcome(null);
    },
    chooseFile: async (kind?: 'folder') => {
      const { filePath } = await invoke(CHOOSERS[mode], { ...(kind && { kind }) }).catch(() => ({
        filePath: null,
      }));
      if (!filePath) return;
      change({ filePath, pageStart: '', pageEnd: '' });
      if (outcome?.state === 'duplicate') setOutcome(null);
    },
    startAnew: () => {
      setOutcome(null);
      setUnfinished(null);
    },
  };
}

const CHOOSERS = {
  text: 'dialog:openDocument',
  file: 'dialog:openDocument',
  anki: 'dialog:openAnkiDeck',
  lesson: 'dialog:openLesson',
} as const satisfies Record<MaterialMode, Channel>;

async function addMaterial(
  course: { folderId: string } | { courseName: string },
  { mode, title, text, filePath, pageStart, pageEnd }: Material,
  { untitled, force }: { untitled: string; force: boolean },
): Promise<NewDeck> {
  switch (mode) {
    case 'text':
      return invoke('study:addText', { ...course, title: title.trim() || untitled, text });
    case 'file': {
      const pages = isPdf(filePath) && {
        ...(pageStart && { pageStart: Number(pageStart) }),
        ...(pageEnd && { pageEnd: Number(pageEnd) }),
      };
      return invoke('study:addDocument', { ...course, filePath, ...pages });
    }
    case 'anki':
      return invoke('study:addAnki', { ...course, filePath });
    case 'lesson': {
      const again = force && { force };
      const lesson = await invoke('lesson:import', { path: filePath, ...course, ...again });
      return { ...lesson, lesson };
    }
  }
}

/** Another try for a session that is there already. */
export async function drawCards<Deck extends NewDeck>(deck: Deck): Promise<Deck> {
  const { sessionId } = deck;
  const { items } = await invoke('artifact:generate', { sessionId, artifactTypeId: 'flashcards' });
  return { ...deck, failure: undefined, cardCount: items.length };
}

export function isPdf(filePath: string): boolean {
  return filePath.toLowerCase().endsWith('.pdf');
}
