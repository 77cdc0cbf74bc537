import { type FormEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { ChannelOutput } from '../../shared/contracts';
import { invoke } from '../data/bridge';
import { nothing } from '../data/sessionsBus';
import { patchSettings, useSettings } from '../data/settings';
import { useAttempts } from '../data/useAttempts';
import { useLoaded } from '../data/useLoaded';
import { PersonChip } from '../parts/PersonChip';
import { Row, Section, Stamp } from '../parts/Section';
import { Button } from '../ui/Button';
import { Input } from '../ui/fields';
import { Choice } from './Choice';
import styles from './words.module.css';

type Person = ChannelOutput<'people:list'>['people'][number];

/** Who of the directory the user is. */
export function OwnerPersonSection() {
  const { t } = useTranslation();
  const { ownerPersonId = '' } = useSettings();
  const { value } = useLoaded('people', () => invoke('people:list', {}), nothing);
  const [created, setCreated] = useState<Person[]>([]);
  const people = [...(value?.people ?? []), ...created];
  const owner = people.find(({ id }) => id === ownerPersonId);
  const [isCreating, setIsCreating] = useState(false);
  const saving = useAttempts();

  const choose = async (id: string) => {
    const saved = await patchSettings({ ownerPersonId: id || undefined });
    if (id && saved.ownerPersonId !== id) throw new Error(t('settings.you.persistError'));
  };
  const createAndChoose = async (name: string) => {
    const { person } = await invoke('people:create', { name });
    setCreated((before) => [...before, person]);
    setIsCreating(false);
    await choose(person.id);
  };
  return (
    <Section id="you" title={t('settings.you.title')} help={t('settings.you.help')}>
      <Row>
        {owner && <PersonChip name={owner.name} photoFile={owner.photoFile} tone="owner" />}
        <Choice
          label={t('settings.you.title')}
          value={owner ? ownerPersonId : ''}
          disabled={saving.isBusy}
          options={[
            ['', t('settings.you.notConfigured')],
            ...people.map(({ id, name }) => [id, name] as const),
          ]}
          onChange={(id) => void saving.attempt(() => choose(id))}
        />
        {!isCreating && (
          <Button variant="ghost" size="sm" onClick={() => setIsCreating(true)}>
            {t('settings.you.createNew')}
          </Button>
        )}
      </Row>
      {isCreating && (
        <NewPerson
          isBusy={saving.isBusy}
          onCancel={() => setIsCreating(false)}
          onCreate={(name) => void saving.attempt(() => createAndChoose(name))}
        />
      )}
      <Stamp of={saving} />
    </Section>
  );
}

function NewPerson({
  isBusy,
  onCancel,
  onCreate,
}: {
  isBusy: boolean;
  onCancel: () => void;
  onCreate: (name: string) => void;
}) {
  const { t } = useTranslation();
  const [name, setName] = useState('');
  const submit = (event: FormEvent) => {
    event.preventDefault();
    onCreate(name.trim());
  };
  return (
    <form className={styles.line} onSubmit={submit}>
      <Input
        autoFocus
        aria-label={t('settings.you.createNew')}
        placeholder={t('settings.you.namePlaceholder')}
        value={name}
        onChange={(event) => setName(event.target.value)}
        onKeyDown={(event) => event.key === 'Escape' && onCancel()}
      />
      <Button type="submit" size="sm" disabled={isBusy || !name.trim()}>
        {t('settings.you.createAndPick')}
      </Button>
      <Button variant="ghost" size="sm" onClick={onCancel}>
        {t('common.cancel')}
      </Button>
    </form>
  );
}
