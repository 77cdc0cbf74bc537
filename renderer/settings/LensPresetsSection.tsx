import { type FormEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { LensWire } from '../../shared/records';
import { artifactTypeName, useArtifactTypes } from '../data/artifactTypes';
import { invoke } from '../data/bridge';
import { lensName, rereadLenses, useLenses } from '../data/lenses';
import { rereadSettings } from '../data/settings';
import { useAttempts } from '../data/useAttempts';
import { FailureLine } from '../parts/FailureLine';
import { Row, Section } from '../parts/Section';
import { Button } from '../ui/Button';
import { CheckRow } from '../ui/fields';
import { Choice } from './Choice';
import styles from './LensPresetsSection.module.css';
import { inOrder, pickableTypes, toggleType, typesOf } from './presets';
import { TextField } from './TextField';

/** The lenses, and the user's own among them: a built-in lens with other results. */
export function LensPresetsSection() {
  const { t } = useTranslation();
  const lenses = useLenses();
  const [edited, setEdited] = useState<LensWire | 'new' | null>(null);
  const { attempt, failure } = useAttempts();

  const remove = async ({ id }: LensWire) => {
    await attempt(() => invoke('lenses:delete', { id }));
    // It may have been the lens of new recordings.
    await Promise.allSettled([rereadLenses(), rereadSettings()]);
  };
  return (
    <Section id="presets" title={t('settings.presets.title')} help={t('settings.presets.help')}>
      <ul className={styles.lenses}>
        {lenses.map((lens) => (
          <li key={lens.id}>
            <b>{lensName(lens.id, lenses, t)}</b>
            <span>
              {lens.builtin
                ? t('settings.presets.builtin')
                : t('settings.presets.basedOn', {
                    base: lensName(lens.basedOn ?? lens.id, lenses, t),
                  })}
            </span>
            <span className={styles.count}>{lens.artifactTypeIds.length}</span>
            {!lens.builtin && (
              <span className={styles.tools}>
                <Button variant="ghost" size="xs" onClick={() => setEdited(lens)}>
                  {t('common.edit')}
                </Button>
                <Button
                  variant="ghost"
                  size="xs"
                  className={styles.delete}
                  onClick={() => void remove(lens)}
                >
                  {t('common.delete')}
                </Button>
              </span>
            )}
          </li>
        ))}
      </ul>
      {Boolean(failure) && <FailureLine of={failure} />}
      {edited ? (
        <PresetEditor
          key={edited === 'new' ? 'new' : edited.id}
          preset={edited === 'new' ? null : edited}
          lenses={lenses}
          onClose={() => setEdited(null)}
        />
      ) : (
        <Button variant="neutral" size="sm" onClick={() => setEdited('new')}>
          {t('settings.presets.new')}
        </Button>
      )}
    </Section>
  );
}

function PresetEditor({
  preset,
  lenses,
  onClose,
}: {
  /** Null for a new one. */
  preset: LensWire | null;
  lenses: LensWire[];
  onClose: () => void;
}) {
  const { t } = useTranslation();
  const registry = useArtifactTypes();
  const [name, setName] = useState(preset?.name ?? '');
  const [basedOn, setBasedOn] = useState(preset?.basedOn ?? 'meetings');
  const [selected, setSelected] = useState(() => typesOf(preset?.id ?? basedOn, lenses));
  const { attempt, isBusy, failure } = useAttempts();
  const base = typesOf(basedOn, lenses);

  const save = async (event: FormEvent) => {
    event.preventDefault();
    const artifactTypeIds = inOrder(selected, base);
    const isSaved = await attempt(() =>
      preset
        ? invoke('lenses:update', { id: preset.id, name, artifactTypeIds })
        : invoke('lenses:createPreset', { name, basedOn, artifactTypeIds }),
    );
    if (!isSaved) return;
    await rereadLenses();
    onClose();
  };
  return (
    <form className={styles.editor} onSubmit={save}>
      <div className={styles.fields}>
        <TextField
          label={t('settings.presets.name')}
          autoFocus
          maxLength={64}
          placeholder={t('settings.presets.namePlaceholder')}
          value={name}
          onChange={(text) => setName(text)}
        />
        {!preset && (
          <div className="field">
            <span data-slot="label">{t('settings.presets.base')}</span>
            <Choice
              isWide
              label={t('settings.presets.base')}
              value={basedOn}
              options={lenses
                .filter(({ builtin }) => builtin)
                .map(({ id }) => [id, lensName(id, lenses, t)])}
              onChange={(id) => {
                setBasedOn(id);
                setSelected(typesOf(id, lenses));
              }}
            />
          </div>
        )}
      </div>
      <div className={styles.types}>
        {pickableTypes(
          base,
          registry.map(({ id }) => id),
        ).map((id) => (
          <CheckRow
            key={id}
            checked={selected.includes(id)}
            onChange={() => setSelected((before) => toggleType(before, id))}
          >
            {artifactTypeName(id, registry, t)}
          </CheckRow>
        ))}
      </div>
      {Boolean(failure) && <FailureLine of={failure} />}
      <Row>
        <Button type="submit" size="sm" disabled={isBusy || !name.trim() || selected.length === 0}>
          {t('common.save')}
        </Button>
        <Button variant="ghost" size="sm" onClick={onClose}>
          {t('common.cancel')}
        </Button>
      </Row>
    </form>
  );
}
