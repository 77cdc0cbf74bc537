import { type FormEvent, useEffect, useId, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { messageOf } from '../../shared/messageOf';
import type { Space } from '../../shared/session';
import { invoke } from '../data/bridge';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import { Input, Label } from '../ui/fields';
import styles from './NewFolderForm.module.css';

type FolderKind = 'manual' | 'dynamic';

/** New folders are read through the lens of their space. */
const SPACE_LENS: Partial<Record<Space, string>> = { study: 'student', legal: 'legal' };

export function NewFolderForm({
  parentId,
  space,
  color,
  onCancel,
  onCreated,
}: {
  /** Null at the top level. Only manual folders lie in others. */
  parentId: string | null;
  space: Space;
  color: string;
  onCancel: () => void;
  /** Closes the form. */
  onCreated: (folderId: string) => Promise<void>;
}) {
  const { t } = useTranslation();
  const [name, setName] = useState('');
  const [kind, setKind] = useState<FolderKind>('manual');
  const [allTags, setAllTags] = useState('');
  const [anyTags, setAnyTags] = useState('');
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const form = useRef<HTMLFormElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another kind has other fields
  useEffect(() => {
    form.current?.scrollIntoView({ block: 'nearest' });
  }, [kind, error]);

  const create = async () => {
    const match = matchOf(allTags, anyTags);
    if (kind === 'dynamic' && !match) throw new Error(t('sidebar.addAtLeastOneTag'));
    const { folder } = await invoke('folders:create', {
      name: name.trim(),
      kind,
      space,
      ...(kind === 'dynamic' ? { match } : parentId && { parentId }),
    });
    if (kind === 'manual') await dress(folder.id, color, SPACE_LENS[space]);
    await onCreated(folder.id);
  };

  const submit = async (event: FormEvent) => {
    event.preventDefault();
    if (busy || !name.trim()) return;
    setError(null);
    setBusy(true);
    try {
      await create();
    } catch (failure) {
      setError(messageOf(failure));
      setBusy(false);
    }
  };

  return (
    <form
      className={styles.form}
      ref={form}
      onSubmit={submit}
      onKeyDown={(event) => event.key === 'Escape' && !busy && onCancel()}
    >
      <Input
        autoFocus
        aria-label={t('sidebar.folderNamePlaceholder')}
        placeholder={t('sidebar.folderNamePlaceholder')}
        value={name}
        maxLength={128}
        disabled={busy}
        onChange={(event) => setName(event.target.value)}
      />
      {parentId === null && (
        <div className="segmented">
          {(['manual', 'dynamic'] as const).map((option) => (
            <button
              type="button"
              key={option}
              aria-pressed={kind === option}
              onClick={() => setKind(option)}
            >
              {t(option === 'manual' ? 'sidebar.folderKindManual' : 'sidebar.folderKindDynamic')}
            </button>
          ))}
        </div>
      )}
      {kind === 'dynamic' && (
        <>
          <TagsField
            label={t('sidebar.allTagsLabel')}
            note={t('sidebar.commaSeparated')}
            placeholder={t('sidebar.allTagsPlaceholder')}
            value={allTags}
            disabled={busy}
            onChange={setAllTags}
          />
          <TagsField
            label={t('sidebar.anyTagsLabel')}
            placeholder={t('sidebar.anyTagsPlaceholder')}
            value={anyTags}
            disabled={busy}
            onChange={setAnyTags}
          />
        </>
      )}
      {error && <FailureLine of={error} />}
      <div className={styles.buttons}>
        <Button variant="ghost" size="sm" disabled={busy} onClick={onCancel}>
          {t('common.cancel')}
        </Button>
        <Button type="submit" size="sm" disabled={busy || !name.trim()}>
          <span className="sentence">{t(busy ? 'sidebar.creating' : 'sidebar.create')}</span>
        </Button>
      </div>
    </form>
  );
}

function TagsField({
  label,
  note,
  placeholder,
  value,
  disabled,
  onChange,
}: {
  label: string;
  note?: string;
  placeholder: string;
  value: string;
  disabled: boolean;
  onChange: (value: string) => void;
}) {
  const id = useId();
  return (
    <div className="field">
      <Label htmlFor={id}>
        <span className="sentence">{label}</span> {note && <small>{note}</small>}
      </Label>
      <Input
        id={id}
        placeholder={placeholder}
        value={value}
        disabled={disabled}
        onChange={(event) => onChange(event.target.value)}
      />
    </div>
  );
}

/** The folder stands whether or not it gets its colour and its lens. */
async function dress(folderId: string, color: string, lensId?: string): Promise<void> {
  const ignore = () => {};
  await invoke('folders:setColor', { folderId, color }).catch(ignore);
  if (lensId) await invoke('folders:setDefaultLens', { folderId, lensId }).catch(ignore);
}

function matchOf(allText: string, anyText: string) {
  const allTags = parseTags(allText);
  const anyTags = parseTags(anyText);
  if (allTags.length + anyTags.length === 0) return undefined;
  return { ...(allTags.length > 0 && { allTags }), ...(anyTags.length > 0 && { anyTags }) };
}

export function parseTags(text: string): string[] {
  return text
    .split(',')
    .map((tag) => tag.trim().toLowerCase())
    .filter(Boolean);
}
