import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useQuestion } from '../data/confirmations';
import { Button } from '../ui/Button';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../ui/Dialog';

/** Stands once in the window, for whoever asks. */
export function ConfirmDialog() {
  const { t } = useTranslation();
  const question = useQuestion();
  const ok = useRef<HTMLButtonElement>(null);
  // While it closes it still shows what it asked.
  const last = useRef(question);
  last.current = question ?? last.current;
  if (!last.current) return null;
  const { text, act } = last.current;
  const [title, details] = splitQuestion(text);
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
          <Button ref={ok} variant={act?.variant} onClick={() => question?.answer(true)}>
            <span className="sentence">{act?.text ?? t('common.ok')}</span>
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
