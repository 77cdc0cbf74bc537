import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ChannelReply } from '../../../shared/contracts';
import { invoke } from '../../data/bridge';
import { sessionsBus } from '../../data/sessionsBus';

export type MaterialMode = 'text' | 'file' | 'anki';

export interface Material {
  mode: MaterialMode;
  /** Empty: a new course, of the name that was typed. */
  courseId: string;
  courseName: string;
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
> & { skippedMedia?: number };

export type Outcome =
  | { state: 'done'; deck: NewDeck }
  /** There is a session, but it has no cards. */
  | { state: 'empty' }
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
  const canSubmit = !isBusy && hasInput && (courseId !== '' || courseName.trim() !== '');

  const submit = async () => {
    if (!canSubmit) return;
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
              t('gamification.add.untitledDeck'),
            );
      sessionsBus.emit();
      // Whatever is added next goes to the same course, and makes no second one of its name.
      const chosen = lockedCourseId ? {} : { courseId: deck.folderId };
      change(chosen);
      if (deck.cardCount > 0) {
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
    submit,
    chooseMode: (mode: MaterialMode) => {
      change({ mode, filePath: '' });
      if (outcome?.state === 'failed') setOutcome(null);
    },
    chooseFile: async () => {
      const dialog = mode === 'anki' ? 'dialog:openAnkiDeck' : 'dialog:openDocument';
      const { filePath } = await invoke(dialog, {}).catch(() => ({ filePath: null }));
      if (filePath) change({ filePath, pageStart: '', pageEnd: '' });
    },
    startAnew: () => {
      setOutcome(null);
      setUnfinished(null);
    },
  };
}

function addMaterial(
  course: { folderId: string } | { courseName: string },
  { mode, title, text, filePath, pageStart, pageEnd }: Material,
  untitled: string,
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
  }
}

/** Another try for a session that is there already. */
async function drawCards(deck: NewDeck): Promise<NewDeck> {
  const { sessionId } = deck;
  const { items } = await invoke('artifact:generate', { sessionId, artifactTypeId: 'flashcards' });
  return { ...deck, failure: undefined, cardCount: items.length };
}

export function isPdf(filePath: string): boolean {
  return filePath.toLowerCase().endsWith('.pdf');
}
