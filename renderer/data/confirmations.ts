import type { ButtonVariant } from '../ui/Button';
import { createStore, useStore } from './createStore';
import i18n from './i18n';

export interface Question {
  text: string;
  /** The button that says yes; "OK" when absent. */
  act?: { text: string; variant: ButtonVariant };
  answer: (isConfirmed: boolean) => void;
}

const asked = createStore<Question | null>(null);

export function useQuestion(): Question | null {
  return useStore(asked);
}

/** Asks before something is deleted; the button names the act, in the danger colour. */
export function askToDelete(text: string): Promise<boolean> {
  return askToConfirm(text, { text: i18n.t('common.delete'), variant: 'danger' });
}

/**
 * Asks before something else that can't be undone. The browser's own box would name the page's address
 * and speak the browser's language.
 */
export function askToConfirm(text: string, act?: Question['act']): Promise<boolean> {
  asked.get()?.answer(false);
  return new Promise((resolve) => {
    asked.set({
      text,
      act,
      answer(isConfirmed) {
        asked.set(null);
        resolve(isConfirmed);
      },
    });
  });
}
