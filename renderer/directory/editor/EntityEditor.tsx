import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '../../ui/Button';
import { cn } from '../../ui/cn';
import { Input, Textarea } from '../../ui/fields';
import type { DirectoryEntry } from '../entries';
import { EditorDialog } from './EditorDialog';
import styles from './editor.module.css';
import { ImageChooser } from './ImageChooser';
import { base64Of, fileToResizedJpegDataUrl } from './pictures';
import { useEntryEditor } from './useEntryEditor';

const LARGEST_SIDE = 512;

/** Creates an organisation or a project, or changes or deletes one. The caller closes it. */
export function EntityEditor({
  kind,
  entity,
  onClose,
  onSaved,
}: {
  kind: 'organisation' | 'project';
  entity?: DirectoryEntry;
  onClose: () => void;
  onSaved: (id: string) => Promise<void>;
}) {
  const { t, i18n } = useTranslation();
  const chooser = useRef<HTMLInputElement>(null);
  const editor = useEntryEditor({ kind, entry: entity, readPicture: readLogo, onSaved });
  const { fields, set, picture } = editor;
  // English headings have capitals inside.
  const name = t(`nav.${kind}`);
  const label = i18n.language === 'en' ? name : name.toLowerCase();
  return (
    <EditorDialog
      title={t(entity ? 'entity.editor.editTitle' : 'entity.editor.addTitle', { label })}
      editor={editor}
      saveText={t('common.save')}
      remove={
        entity && {
          text: t(editor.busy === 'deleting' ? 'entity.editor.deleting' : 'common.delete'),
          question: t('entity.editor.confirmDelete', { name: entity.name }),
          act: t('common.delete'),
        }
      }
      onClose={onClose}
    >
      {(nameField) => (
        <>
          <div className={styles.entityHead}>
            <button
              type="button"
              className={cn(styles.logo, kind === 'project' && styles.project)}
              title={t('entity.editor.imageHint')}
              aria-label={t('entity.editor.imageHint')}
              {...editor.pictureDrop}
              onClick={() => chooser.current?.click()}
            >
              {picture ? <img src={picture} alt="" /> : t('entity.editor.image')}
            </button>
            <ImageChooser ref={chooser} onChoose={editor.takePicture} />
            <div>
              <Input
                ref={nameField}
                value={fields.name}
                maxLength={256}
                aria-label={t('entity.editor.namePlaceholder')}
                placeholder={t('entity.editor.namePlaceholder')}
                onChange={({ target }) => set({ name: target.value })}
              />
              <Input
                value={fields.aliases}
                aria-label={t('entity.editor.aliasesPlaceholder')}
                placeholder={t('entity.editor.aliasesPlaceholder')}
                onChange={({ target }) => set({ aliases: target.value })}
              />
              {picture && (
                <Button variant="ghost" size="xs" onClick={editor.removePicture}>
                  <span className="sentence">{t('entity.editor.clearImage')}</span>
                </Button>
              )}
            </div>
          </div>
          <Textarea
            rows={4}
            value={fields.notes}
            maxLength={4096}
            aria-label={t('entity.editor.notesPlaceholder')}
            placeholder={t('entity.editor.notesPlaceholder')}
            onChange={({ target }) => set({ notes: target.value })}
          />
        </>
      )}
    </EditorDialog>
  );
}

async function readLogo(file: File) {
  const dataUrl = await fileToResizedJpegDataUrl(file, LARGEST_SIDE);
  return { dataUrl, base64: base64Of(dataUrl) };
}
