import { type FormEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { messageOf } from '../../shared/messageOf';
import { Input } from '../ui/fields';
import styles from './AddItemForm.module.css';
import { FailureLine } from './FailureLine';
import { ToolButton } from './ToolButton';

/** The text is taken out of the field at once, and comes back when it can't be added. */
export function AddItemForm({
  placeholder,
  maxLength,
  onAdd,
}: {
  placeholder: string;
  maxLength: number;
  onAdd: (text: string) => Promise<void>;
}) {
  const { t } = useTranslation();
  const [text, setText] = useState('');
  const [error, setError] = useState<string | null>(null);
  const field = useRef<HTMLInputElement>(null);

  const submit = async (event: FormEvent) => {
    event.preventDefault();
    const added = text.trim();
    if (!added) return;
    setText('');
    setError(null);
    field.current?.focus();
    try {
      await onAdd(added);
    } catch (failure) {
      // Unless the next one is being typed already.
      setText((typed) => typed || added);
      setError(messageOf(failure));
    }
  };
  return (
    <form className={styles.add} onSubmit={submit}>
      <Input
        ref={field}
        value={text}
        maxLength={maxLength}
        placeholder={placeholder}
        aria-label={placeholder}
        onChange={({ target }) => setText(target.value)}
      />
      <ToolButton
        icon="plus"
        type="submit"
        title={t('session.addItem.enterToAdd')}
        disabled={!text.trim()}
      />
      {error && <FailureLine of={error} />}
    </form>
  );
}
