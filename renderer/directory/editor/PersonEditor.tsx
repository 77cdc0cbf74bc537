import { type RefObject, useId, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '../../ui/Button';
import { Input, Label, Textarea } from '../../ui/fields';
import type { DirectoryEntry } from '../entries';
import { EditorDialog } from './EditorDialog';
import styles from './editor.module.css';
import { ImageChooser } from './ImageChooser';
import { normalizePhoto } from './pictures';
import { type EntryEditor, useEntryEditor } from './useEntryEditor';

/** Creates a person, or changes or removes one. The caller closes it. */
export function PersonEditor({
  person,
  onClose,
  onSaved,
}: {
  person?: DirectoryEntry;
  onClose: () => void;
  onSaved: (personId: string) => Promise<void>;
}) {
  const { t } = useTranslation();
  const editor = useEntryEditor({
    kind: 'person',
    entry: person,
    readPicture: normalizePhoto,
    onSaved,
  });
  return (
    <EditorDialog
      title={
        person ? t('person.editor.titleEdit', { name: person.name }) : t('person.editor.titleNew')
      }
      editor={editor}
      canSave={editor.fields.name.trim() !== ''}
      saveText={t(person ? 'common.save' : 'person.editor.addPerson')}
      remove={
        person && {
          text: t(editor.busy === 'deleting' ? 'person.editor.removing' : 'common.remove'),
          question: t('person.editor.confirmRemove', { name: person.name }),
          act: t('common.remove'),
        }
      }
      onClose={onClose}
    >
      {(nameField) => (
        <>
          <PersonPhotoSource editor={editor} />
          <PersonFormFields editor={editor} nameField={nameField} />
        </>
      )}
    </EditorDialog>
  );
}

function PersonPhotoSource({
  editor: { picture, pictureDrop, takePicture, removePicture },
}: {
  editor: EntryEditor;
}) {
  const { t } = useTranslation();
  const chooser = useRef<HTMLInputElement>(null);
  return (
    <div className={styles.photoSource} {...pictureDrop}>
      <span className={styles.photo}>
        {picture ? <img src={picture} alt="" /> : t('person.editor.noPhoto')}
      </span>
      <div>
        <p>
          {t('person.editor.photoHintPrefix')}{' '}
          <button type="button" className={styles.link} onClick={() => chooser.current?.click()}>
            {t('person.editor.pickFile')}
          </button>
        </p>
        {picture && (
          <Button variant="ghost" size="xs" onClick={removePicture}>
            <span className="sentence">{t('person.editor.removePhoto')}</span>
          </Button>
        )}
      </div>
      <ImageChooser ref={chooser} onChoose={takePicture} />
    </div>
  );
}

function PersonFormFields({
  editor: { fields, set },
  nameField,
}: {
  editor: EntryEditor;
  nameField: RefObject<HTMLInputElement | null>;
}) {
  const { t } = useTranslation();
  const id = useId();
  return (
    <>
      <div className="field">
        <Label htmlFor={`${id}name`}>{t('person.editor.name')}</Label>
        <Input
          id={`${id}name`}
          ref={nameField}
          value={fields.name}
          maxLength={256}
          placeholder={t('person.editor.namePlaceholder')}
          onChange={({ target }) => set({ name: target.value })}
        />
      </div>
      <div className="field">
        <Label htmlFor={`${id}aliases`}>
          {t('person.editor.aliases')} <small>{t('person.editor.commaSeparated')}</small>
        </Label>
        <Input
          id={`${id}aliases`}
          value={fields.aliases}
          placeholder={t('person.editor.aliasesPlaceholder')}
          onChange={({ target }) => set({ aliases: target.value })}
        />
      </div>
      <div className="field">
        <Label htmlFor={`${id}email`}>{t('person.editor.email')}</Label>
        <Input
          id={`${id}email`}
          type="email"
          value={fields.email}
          maxLength={320}
          placeholder={t('person.editor.emailPlaceholder')}
          onChange={({ target }) => set({ email: target.value })}
        />
      </div>
      <div className="field">
        <Label htmlFor={`${id}notes`}>{t('person.editor.notes')}</Label>
        <Textarea
          id={`${id}notes`}
          rows={3}
          value={fields.notes}
          maxLength={4096}
          placeholder={t('person.editor.notesPlaceholder')}
          onChange={({ target }) => set({ notes: target.value })}
        />
      </div>
    </>
  );
}
