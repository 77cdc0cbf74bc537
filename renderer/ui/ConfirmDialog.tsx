import { useRef, useSyncExternalStore } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from './Button';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from './Dialog';

interface Question {
  text: string;
  answer: (isConfirmed: boolean) => void;
}

let asked: Question | null = null;
const listeners = new Set<() => void>();

/**
 * Asks before something that can't be undone; true is OK. The browser's own box would name the
 * page's address and speak the browser's language.
 */
export function askToConfirm(text: string): Promise<boolean> {
  asked?.answer(false);
  return new Promise((resolve) => {
    ask({
      text,
      answer(isConfirmed) {
        ask(null);
        resolve(isConfirmed);
      },
    });
  });
}

function ask(question: Question | null): void {
  asked = question;
  for (const listener of listeners) listener();
}

/** Stands once in the window, for whoever asks. */
export function ConfirmDialog() {
  const { t } = useTranslation();
  const question = useSyncExternalStore(subscribe, () => asked);
  const ok = useRef<HTMLButtonElement>(null);
  // While it closes it still shows what it asked.
  const last = useRef(question);
  last.current = question ?? last.current;
  if (!last.current) return null;
  const [title, details] = splitQuestion(last.current.text);
  return (
    <Dialog open={question !== null} onOpenChange={(open) => !open && question?.answer(false)}>
      <DialogContent
        role="alertdialog"
        showCloseButton={false}
        onOpenAutoFocus={(event) => {
          event.preventDefault();
          ok.current?.focus();
        }}
        {...(!details && { 'aria-describedby': undefined })}
      >
        <DialogHeader>
          <DialogTitle className="sentence">{title}</DialogTitle>
          {details && <DialogDescription className="confirm-details">{details}</DialogDescription>}
        </DialogHeader>
        <DialogFooter>
          <Button variant="ghost" onClick={() => question?.answer(false)}>
            {t('common.cancel')}
          </Button>
          <Button ref={ok} onClick={() => question?.answer(true)}>
            {t('common.ok')}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}

/** The question itself, and what has to be said about it. */
function splitQuestion(text: string): [question: string, details: string] {
  const [first = '', ...paragraphs] = text.split('\n\n');
  if (paragraphs.length > 0) return [first, paragraphs.join('\n\n')];
  const [, question = text, details = ''] = /^(.*\?)\s+([^?]+)$/.exec(text) ?? [];
  return [question, details];
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}
