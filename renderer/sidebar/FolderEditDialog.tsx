import { type FormEvent, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { messageOf } from '../../shared/messageOf';
import { invoke } from '../data/bridge';
import type { ManualFolder } from '../data/folders';
import { lensName, useLenses } from '../data/lenses';
import { HEX_RE } from '../data/theme';
import { FailureLine } from '../parts/FailureLine';
import { Button } from '../ui/Button';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../ui/Dialog';
import { CheckRow, Input, Label } from '../ui/fields';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../ui/Select';
import styles from './FolderDialogs.module.css';

const FIRST_COLOR = '#67e8f9';

/** Stands for "no lens of its own": a select can't have an empty value. */
const INHERIT = 'inherit';

export function FolderEditDialog({
  folder,
  onClose,
  onSaved,
}: {
  folder: ManualFolder;
  onClose: () => void;
  onSaved: () => void;
}) {
  const { t } = useTranslation();
  const lenses = useLenses();
  const [name, setName] = useState(folder.name);
  const [hasColor, setHasColor] = useState(folder.bulletColor !== undefined);
  const [color, setColor] = useState(folder.bulletColor ?? FIRST_COLOR);
  const [defaultLens, setDefaultLens] = useState(folder.defaultLensId ?? INHERIT);
  const [allowed, setAllowed] = useState(folder.allowedLensIds ?? []);
  const [error, setError] = useState<string | null>(null);
  const [busy, setBusy] = useState(false);
  const nameId = useId();
  const lensId = useId();

  const complete = name.trim() !== '' && HEX_RE.test(color);
  const effectiveLens = defaultLens === INHERIT ? 'meetings' : defaultLens;
  const otherLenses = lenses.filter((lens) => lens.id !== effectiveLens);

  const save = async (event: FormEvent) => {
    event.preventDefault();
    if (!complete || busy) return;
    setBusy(true);
    setError(null);
    try {
      await saveChanges(folder, {
        name: name.trim(),
        color: hasColor ? color : null,
        defaultLensId: defaultLens === INHERIT ? null : defaultLens,
        allowedLensIds: allowed,
      });
      onSaved();
    } catch (failure) {
      setError(messageOf(failure));
      setBusy(false);
    }
  };

  const allow = (id: string, offered: boolean) =>
    setAllowed(offered ? [...allowed, id] : allowed.filter((other) => other !== id));

  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('folder.editFolder')}</DialogTitle>
          <DialogDescription>{t('folder.editHint')}</DialogDescription>
        </DialogHeader>
        <form className={styles.edit} onSubmit={save}>
          <div className="field">
            <Label htmlFor={nameId}>{t('folder.name')}</Label>
            <Input
              id={nameId}
              value={name}
              maxLength={128}
              onChange={(event) => setName(event.target.value)}
            />
          </div>

          <div className={styles.color}>
            <CheckRow checked={hasColor} onChange={(event) => setHasColor(event.target.checked)}>
              {t('folder.bulletColor')}
            </CheckRow>
            <input
              type="color"
              className="color-well"
              aria-label={t('folder.bulletColor')}
              value={color}
              disabled={!hasColor}
              onChange={(event) => setColor(event.target.value)}
            />
          </div>

          <div className="field">
            <Label htmlFor={lensId}>{t('folder.defaultLens')}</Label>
            <Select value={defaultLens} onValueChange={setDefaultLens}>
              <SelectTrigger id={lensId} size="sm">
                <SelectValue />
              </SelectTrigger>
              <SelectContent position="popper">
                <SelectItem value={INHERIT}>{t('folder.defaultLensInherit')}</SelectItem>
                {lenses.map((lens) => (
                  <SelectItem key={lens.id} value={lens.id}>
                    {lensName(lens.id, lenses, t)}
                  </SelectItem>
                ))}
              </SelectContent>
            </Select>
            <p className="field-help">{t('folder.defaultLensHint')}</p>
          </div>

          {otherLenses.length > 0 && (
            <fieldset>
              <legend data-slot="label">{t('folder.allowedLenses')}</legend>
              {otherLenses.map((lens) => (
                <CheckRow
                  key={lens.id}
                  checked={allowed.includes(lens.id)}
                  onChange={(event) => allow(lens.id, event.target.checked)}
                >
                  {lensName(lens.id, lenses, t)}
                </CheckRow>
              ))}
              <p className="field-help">{t('folder.allowedLensesHint')}</p>
            </fieldset>
          )}

          {error && <FailureLine of={error} />}
          <DialogFooter>
            <Button variant="ghost" onClick={onClose}>
              {t('common.cancel')}
            </Button>
            <Button type="submit" variant="primary" disabled={!complete || busy}>
              {t('common.save')}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  );
}

interface FolderChanges {
  name: string;
  color: string | null;
  defaultLensId: string | null;
  allowedLensIds: string[];
}

/** Sends only what differs, one after the other: the first failure leaves the rest unsaved. */
async function saveChanges(folder: ManualFolder, changes: FolderChanges): Promise<void> {
  const folderId = folder.id;
  const { name, color, defaultLensId, allowedLensIds } = changes;
  if (name !== folder.name) await invoke('folders:rename', { folderId, name });
  if (color !== (folder.bulletColor ?? null)) await invoke('folders:setColor', { folderId, color });
  if (defaultLensId !== (folder.defaultLensId ?? null)) {
    await invoke('folders:setDefaultLens', { folderId, lensId: defaultLensId });
  }
  if (!sameIds(allowedLensIds, folder.allowedLensIds ?? [])) {
    await invoke('folders:setAllowedLenses', { folderId, lensIds: allowedLensIds });
  }
}

function sameIds(a: string[], b: string[]): boolean {
  return a.toSorted().join('\n') === b.toSorted().join('\n');
}
