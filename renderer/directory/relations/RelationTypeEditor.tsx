import { type FormEvent, useId, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { ENTITY_KINDS, HUES, PROPERTY_FIELD_TYPES } from '../../../shared/choices';
import type { RelationTypeWire } from '../../../shared/records';
import type { TextKey } from '../../../shared/translations';
import { invoke } from '../../data/bridge';
import { storedWord } from '../../data/relationWords';
import { FailureLine } from '../../parts/FailureLine';
import { Button } from '../../ui/Button';
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '../../ui/Dialog';
import { CheckRow, Input, Label, Textarea } from '../../ui/fields';
import { Icon } from '../../ui/Icon';
import { ErrorLine } from '../../ui/messages';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../ui/Select';
import {
  canBeSymmetric,
  nameToId,
  newForm,
  problemOf,
  requestOf,
  type TypeForm,
  type TypeProperty,
  withNewProperty,
} from './relationTypeForm';
import { reworded } from './relationTypes';
import styles from './relationTypes.module.css';

/** Makes a type of relation, or changes one. The caller closes it. */
export function RelationTypeEditor({
  existing,
  onClose,
  onSaved,
}: {
  existing?: RelationTypeWire;
  onClose: () => void;
  onSaved: () => Promise<void>;
}) {
  const { t } = useTranslation();
  const [written, setWritten] = useState(() => newForm(existing));
  const [isSaving, setIsSaving] = useState(false);
  const [problem, setProblem] = useState<ReturnType<typeof problemOf>>(null);
  const [failure, setFailure] = useState<unknown>(null);
  // Until somebody writes an id, it follows the name.
  const form = { ...written, id: written.id || nameToId(written.name) };
  const set = (change: Partial<TypeForm>) => setWritten({ ...written, ...change });

  const save = async (event: FormEvent) => {
    event.preventDefault();
    if (isSaving) return;
    const found = problemOf(form);
    setProblem(found);
    setFailure(null);
    if (found) return;
    setIsSaving(true);
    try {
      const { aKind, bKind, ...request } = requestOf(form);
      await (existing
        ? invoke('relationTypes:update', existing.builtin ? reworded(request, storedWord) : request)
        : invoke('relationTypes:create', { ...request, aKind, bKind }));
      await onSaved();
    } catch (error) {
      setFailure(error);
      setIsSaving(false);
    }
  };

  return (
    <Dialog open onOpenChange={(open) => !open && onClose()}>
      <DialogContent className={styles.editor} aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>
            {existing
              ? t('relations.typeEditor.titleEdit', { name: existing.name })
              : t('relations.typeEditor.titleNew')}
          </DialogTitle>
        </DialogHeader>
        <form className={styles.form} onSubmit={save}>
          <RelationTypeFields form={form} isNew={!existing} set={set} />
          <ColorPicker color={form.color} onSelect={(color) => set({ color })} />
          <PropertyList
            properties={form.properties}
            onChange={(properties) => set({ properties })}
          />
          {problem && <ErrorLine>{t(...problem)}</ErrorLine>}
          {Boolean(failure) && <FailureLine of={failure} />}
          <DialogFooter>
            <Button variant="ghost" onClick={onClose}>
              {t('common.cancel')}
            </Button>
            <Button type="submit" variant="primary" disabled={isSaving}>
              {t(
                isSaving
                  ? 'common.saving'
                  : existing
                    ? 'common.save'
                    : 'relations.typeEditor.create',
              )}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  );
}

/** The id and the two kinds are settled when a type is made. */
function RelationTypeFields({
  form,
  isNew,
  set,
}: {
  form: TypeForm;
  isNew: boolean;
  set: (change: Partial<TypeForm>) => void;
}) {
  const { t } = useTranslation();
  const id = useId();
  const text = (
    key: 'name' | 'id' | 'forwardVerb' | 'inverseVerb',
    placeholder: string,
    disabled = false,
  ) => (
    <div className="field">
      <Label htmlFor={id + key}>{t(`relations.typeEditor.${key}`)}</Label>
      <Input
        id={id + key}
        value={form[key]}
        maxLength={64}
        placeholder={placeholder}
        disabled={disabled}
        onChange={({ target }) => set({ [key]: target.value })}
      />
    </div>
  );
  const kind = (key: 'aKind' | 'bKind') => (
    <div className="field">
      <Label id={id + key}>{t(`relations.typeEditor.${key}`)}</Label>
      <Choice
        labelledBy={id + key}
        value={form[key]}
        options={ENTITY_KINDS}
        textOf={(one) => `nav.${one}`}
        disabled={!isNew}
        onChange={(chosen) => set({ [key]: chosen })}
      />
    </div>
  );
  return (
    <div className={styles.fields}>
      {text('name', t('relations.typeEditor.namePlaceholder'))}
      {text('id', 'mentors', !isNew)}
      {text('forwardVerb', t('relations.builtin.mentors.forward'))}
      {text('inverseVerb', t('relations.builtin.mentors.inverse'))}
      {kind('aKind')}
      {kind('bKind')}
      {canBeSymmetric(form) && (
        <CheckRow
          className={styles.across}
          checked={form.symmetric}
          onChange={({ target }) => set({ symmetric: target.checked })}
        >
          {t('relations.typeEditor.symmetric')}
        </CheckRow>
      )}
      <div className={`field ${styles.across}`}>
        <Label htmlFor={`${id}description`}>{t('relations.typeEditor.description')}</Label>
        <Textarea
          id={`${id}description`}
          rows={2}
          value={form.description}
          maxLength={280}
          placeholder={t('relations.typeEditor.descriptionPlaceholder')}
          onChange={({ target }) => set({ description: target.value })}
        />
      </div>
    </div>
  );
}

function ColorPicker({
  color,
  onSelect,
}: {
  color: TypeForm['color'];
  onSelect: (color: TypeForm['color']) => void;
}) {
  const { t } = useTranslation();
  return (
    <fieldset>
      <legend data-slot="label">{t('relations.typeEditor.color')}</legend>
      <div className={styles.colors}>
        {HUES.map((hue) => (
          <button
            type="button"
            key={hue}
            className={`hue-${hue}`}
            title={hue}
            aria-label={hue}
            aria-pressed={hue === color}
            onClick={() => onSelect(hue)}
          />
        ))}
      </div>
    </fieldset>
  );
}

const MOST_PROPERTIES = 16;

function PropertyList({
  properties,
  onChange,
}: {
  properties: TypeProperty[];
  onChange: (properties: TypeProperty[]) => void;
}) {
  const { t } = useTranslation();
  const add = useRef<HTMLButtonElement>(null);
  const patch = (at: number, change: Partial<TypeProperty>) =>
    onChange(properties.map((field, index) => (index === at ? { ...field, ...change } : field)));
  const remove = (at: number) => {
    onChange(properties.filter((_, index) => index !== at));
    add.current?.focus(); // the button that was pressed goes with its row
  };
  return (
    <fieldset className={styles.properties}>
      <legend className="visually-hidden">{t('relations.typeEditor.properties')}</legend>
      <header>
        <span data-slot="label">{t('relations.typeEditor.properties')}</span>
        <Button
          ref={add}
          variant="ghost"
          size="xs"
          disabled={properties.length >= MOST_PROPERTIES}
          onClick={() => onChange(withNewProperty(properties))}
        >
          {t('relations.typeEditor.addField')}
        </Button>
      </header>
      {properties.length === 0 && (
        <p className="field-help">{t('relations.typeEditor.propertiesEmpty')}</p>
      )}
      {properties.map(({ key, label, type, placeholder = '' }, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a field's key is being written
        <div key={at} className={styles.property}>
          <Input
            value={key}
            maxLength={32}
            aria-label={t('relations.typeEditor.propKey')}
            placeholder={t('relations.typeEditor.propKey')}
            onChange={({ target }) => patch(at, { key: target.value })}
          />
          <Input
            // Only a field that was just added has none.
            autoFocus={label === ''}
            value={label}
            maxLength={64}
            aria-label={t('relations.typeEditor.propLabel')}
            placeholder={t('relations.typeEditor.propLabel')}
            onChange={({ target }) => patch(at, { label: target.value })}
          />
          <Choice
            label={label || key}
            value={type}
            options={PROPERTY_FIELD_TYPES}
            textOf={(one) => `relations.typeEditor.fieldType.${one}`}
            onChange={(chosen) => patch(at, { type: chosen })}
          />
          <Input
            value={placeholder}
            maxLength={128}
            aria-label={t('relations.typeEditor.propPlaceholder')}
            placeholder={t('relations.typeEditor.propPlaceholder')}
            onChange={({ target }) => patch(at, { placeholder: target.value })}
          />
          <Button
            variant="ghost"
            size="icon-sm"
            title={t('common.remove')}
            aria-label={`${t('common.remove')}: ${label || key}`}
            onClick={() => remove(at)}
          >
            <Icon name="x" />
          </Button>
        </div>
      ))}
    </fieldset>
  );
}

function Choice<Value extends string>({
  label,
  labelledBy,
  value,
  options,
  textOf,
  disabled,
  onChange,
}: {
  label?: string;
  labelledBy?: string;
  value: Value;
  options: readonly Value[];
  textOf: (value: Value) => TextKey;
  disabled?: boolean;
  onChange: (value: Value) => void;
}) {
  const { t } = useTranslation();
  return (
    <Select value={value} disabled={disabled} onValueChange={(next) => onChange(next as Value)}>
      <SelectTrigger size="sm" aria-label={label} aria-labelledby={labelledBy}>
        <SelectValue />
      </SelectTrigger>
      <SelectContent position="popper">
        {options.map((option) => (
          <SelectItem key={option} value={option}>
            {t(textOf(option))}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  );
}
