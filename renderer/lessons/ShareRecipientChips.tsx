import { type ClipboardEvent, type KeyboardEvent, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Label } from '../ui/fields';
import { Icon } from '../ui/Icon';
import styles from './lessons.module.css';
import { MAX_SHARE_RECIPIENTS, mergeRecipients } from './recipients';

const COMMITTING_KEYS = ['Enter', ',', ';', ' ', 'Tab'];

/** A list of addresses that one types or pastes, each becoming a word of its own. */
export function ShareRecipientChips({
  recipients,
  draft,
  disabled,
  onChange,
  onDraftChange,
}: {
  recipients: string[];
  /** What is being typed. */
  draft: string;
  disabled: boolean;
  onChange: (recipients: string[]) => void;
  onDraftChange: (draft: string) => void;
}) {
  const { t } = useTranslation();
  const id = useId();
  const [refused, setRefused] = useState({ invalid: [] as string[], overflow: [] as string[] });
  const isFull = recipients.length >= MAX_SHARE_RECIPIENTS;

  const commit = (text: string) => {
    // What is still to be corrected has been said, and who wasn't added must stay to be read.
    if (!text.trim() || text === refused.invalid.join(', ')) return;
    const merged = mergeRecipients(recipients, text);
    setRefused(merged);
    onChange(merged.recipients);
    onDraftChange(merged.invalid.join(', ')); // to be corrected
  };
  const remove = (address: string) => {
    onChange(recipients.filter((other) => other !== address));
    setRefused({ ...refused, overflow: [] });
    document.getElementById(id)?.focus();
  };
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.nativeEvent.isComposing) return;
    const last = recipients.at(-1);
    if (event.key === 'Backspace' && draft === '' && last) remove(last);
    if (!COMMITTING_KEYS.includes(event.key) || event.shiftKey || !draft.trim()) return;
    event.preventDefault();
    commit(draft);
  };
  const onPaste = (event: ClipboardEvent<HTMLInputElement>) => {
    const text = event.clipboardData.getData('text');
    if (!/[\s,;<]/.test(text)) return;
    event.preventDefault();
    commit(`${draft} ${text}`);
  };
  const listed = (list: string[]) => ({ max: MAX_SHARE_RECIPIENTS, list: list.join(', ') });
  return (
    <div className="field">
      <Label htmlFor={id}>{t('share.send.recipients')}</Label>
      <div className={styles.recipients}>
        {recipients.map((address) => (
          <span key={address} className="tag">
            {address}
            <button
              type="button"
              disabled={disabled}
              title={t('share.send.removeRecipient', { email: address })}
              aria-label={t('share.send.removeRecipient', { email: address })}
              onClick={() => remove(address)}
            >
              <Icon name="x" />
            </button>
          </span>
        ))}
        <input
          id={id}
          value={draft}
          disabled={disabled}
          // Not disabled: the keyboard stays where it was.
          readOnly={isFull && draft === ''}
          autoComplete="off"
          spellCheck={false}
          placeholder={recipients.length === 0 ? t('share.send.recipientsPlaceholder') : undefined}
          aria-describedby={`${id}help`}
          onChange={({ target }) => onDraftChange(target.value)}
          onKeyDown={onKeyDown}
          onPaste={onPaste}
          // What is typed counts anyway, and the button that is pressed must not move away.
          onBlur={({ relatedTarget }) =>
            relatedTarget instanceof HTMLButtonElement || commit(draft)
          }
        />
      </div>
      <p id={`${id}help`} className="field-help">
        {t('share.send.recipientsHelp', { max: MAX_SHARE_RECIPIENTS })}
      </p>
      <div role="status" className={styles.refused}>
        {refused.invalid.length > 0 && (
          <p>{t('share.send.invalidEmails', listed(refused.invalid))}</p>
        )}
        {refused.overflow.length > 0 && (
          <p>{t('share.send.overflowEmails', listed(refused.overflow))}</p>
        )}
      </div>
    </div>
  );
}
