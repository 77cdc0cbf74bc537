import { type FormEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { DictionaryEntry } from '../../shared/dictionary';
import { invoke } from '../data/bridge';
import { useAttempts } from '../data/useAttempts';
import { useLoaded } from '../data/useLoaded';
import { FailureLine } from '../parts/FailureLine';
import { Section } from '../parts/Section';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import styles from './DictionarySection.module.css';
import { createOwnChanges } from './ownChanges';
import { TextField } from './TextField';

const { tell, changes } = createOwnChanges();

/** The words that transcription is to know, and what it mistakes them for. */
export function DictionarySection() {
  const { t, i18n } = useTranslation();
  const { value, error } = useLoaded('dictionary', () => invoke('dictionary:list', {}), changes);
  const { attempt, isBusy, failure } = useAttempts();
  const entries = value?.entries.toSorted((a, b) => a.term.localeCompare(b.term, i18n.language));

  const change = async (act: () => Promise<unknown>) => {
    const isDone = await attempt(act);
    if (isDone) tell();
    return isDone;
  };
  return (
    <Section
      id="dictionary"
      title={t('settings.dictionary.title')}
      help={t('settings.dictionary.help')}
    >
      {entries?.length === 0 && <p className="field-help">{t('settings.dictionary.empty')}</p>}
      {!entries && !error && <p className="field-help page-loading">{t('common.loading')}</p>}
      {entries && entries.length > 0 && (
        <ul className={styles.terms}>
          {entries.map((entry) => (
            <Term
              key={entry.id}
              entry={entry}
              isBusy={isBusy}
              onChangeAliases={(aliases) =>
                change(() => invoke('dictionary:update', { id: entry.id, aliases }))
              }
              onDelete={() => change(() => invoke('dictionary:remove', { id: entry.id }))}
            />
          ))}
        </ul>
      )}
      <NewTerm isBusy={isBusy} onAdd={(entry) => change(() => invoke('dictionary:add', entry))} />
      {Boolean(failure ?? error) && <FailureLine of={failure ?? error} />}
    </Section>
  );
}

function Term({
  entry: { term, aliases, note },
  isBusy,
  onChangeAliases,
  onDelete,
}: {
  entry: DictionaryEntry;
  isBusy: boolean;
  onChangeAliases: (aliases: string[]) => void;
  onDelete: () => void;
}) {
  const { t } = useTranslation();
  return (
    <li>
      <b>{term}</b>
      <span className={styles.aliases}>
        {aliases.map((alias) => (
          <span key={alias} className="tag">
            {alias}
            <button
              type="button"
              title={t('settings.dictionary.removeVariant')}
              aria-label={`${t('settings.dictionary.removeVariant')}: ${alias}`}
              disabled={isBusy}
              onClick={() => onChangeAliases(aliases.filter((one) => one !== alias))}
            >
              <Icon name="x" />
            </button>
          </span>
        ))}
      </span>
      <Button
        variant="ghost"
        size="xs"
        className={styles.delete}
        disabled={isBusy}
        aria-label={`${t('common.delete')}: ${term}`}
        onClick={onDelete}
      >
        {t('common.delete')}
      </Button>
      {note && <small>{note}</small>}
    </li>
  );
}

function NewTerm({
  isBusy,
  onAdd,
}: {
  isBusy: boolean;
  onAdd: (entry: { term: string; aliases?: string[] }) => Promise<boolean>;
}) {
  const { t } = useTranslation();
  const [term, setTerm] = useState('');
  const [variants, setVariants] = useState('');
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    if (isBusy) return;
    const aliases = variants
      .split(',')
      .map((variant) => variant.trim())
      .filter(Boolean);
    if (!(await onAdd({ term: term.trim(), ...(aliases.length > 0 && { aliases }) }))) return;
    setTerm('');
    setVariants('');
  };
  return (
    <form className={styles.add} onSubmit={submit}>
      <TextField
        label={t('settings.dictionary.term')}
        placeholder={t('settings.dictionary.termPlaceholder')}
        value={term}
        onChange={(text) => setTerm(text)}
      />
      <TextField
        label={t('settings.dictionary.variants')}
        placeholder={t('settings.dictionary.variantsPlaceholder')}
        value={variants}
        onChange={(text) => setVariants(text)}
      />
      <Button type="submit" variant="neutral" disabled={isBusy || !term.trim()}>
        {t('common.add')}
      </Button>
    </form>
  );
}
