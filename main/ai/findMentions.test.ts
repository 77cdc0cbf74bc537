import { expect, test } from 'vitest';
import { patchSettings } from '../core/settings';
import { createPerson } from '../store/directory';
import { setOwnerExcluded } from '../store/sessionEdits';
import { createMention, readMentions, updateMention } from '../store/sessionMentions';
import { document, mention, writeSession } from '../store/testSessions';
import {
  ensureOwnerMention,
  findMentionUtterances,
  seedMentionsFromExtracts,
} from './findMentions';
import { ownerPromptHint } from './owner';

test('people who were given tasks are named, unless they were hidden or are everybody', async () => {
  const task = (assignee: string, id: string) => ({
    id,
    title: id,
    assignee,
    sources: [id],
    reviewed: false,
  });
  const items = ['@Sam', 'PM: Jordan.', 'team', 'N/A', 'jordan', 'Kim'].map((assignee, index) =>
    task(assignee, `u${index}`),
  );
  await writeSession(
    'seeded',
    {},
    {
      'tasks.json': document('seeded', { items }),
      'mentions.json': document('seeded', {
        items: [
          mention('m3', 'project', 'Harbour'),
          mention('m7', 'person', 'Sam', { dismissed: true }),
        ],
      }),
    },
  );
  const seeded = await seedMentionsFromExtracts('seeded');
  expect(seeded.items.map(({ id, name, sources }) => [id, name, ...sources])).toEqual([
    ['m7', 'Sam'],
    ['m8', 'Jordan', 'u1', 'u4'],
    ['m9', 'Kim', 'u5'],
    ['m3', 'Harbour'],
  ]);
});

test('the user is among those mentioned, until they keep themselves out', async () => {
  await writeSession('owned');
  expect(await ensureOwnerMention('owned')).toBeNull();
  expect(await readMentions('owned')).toBeNull();
  const owner = await createPerson({ name: 'Kari Nordmann', aliases: ['Kari'] });
  await patchSettings({ ownerPersonId: owner.id });
  expect(await ownerPromptHint('owned')).toContain('Kari Nordmann (also known as: Kari). When');
  expect((await ensureOwnerMention('owned'))?.items).toEqual([
    {
      id: 'm0',
      kind: 'person',
      name: 'Kari Nordmann',
      aliases: ['Kari'],
      sources: [],
      reviewed: true,
      personId: owner.id,
    },
  ]);
  await writeSession(
    'heard',
    {},
    {
      'mentions.json': document('heard', {
        items: [mention('m2', 'person', 'kari', { sources: ['u1'] })],
      }),
    },
  );
  expect((await ensureOwnerMention('heard'))?.items).toMatchObject([
    { id: 'm2', name: 'Kari Nordmann', sources: ['u1'], personId: owner.id },
  ]);
  await writeSession('without');
  await setOwnerExcluded('without', true);
  expect(await ensureOwnerMention('without')).toBeNull();
  expect(await ownerPromptHint('without')).toBe('');
});

test('adding a hidden mention brings it back with the link it has', async () => {
  const hidden = mention('m0', 'organization', 'Acme', { dismissed: true, organisationId: 'o1' });
  await writeSession('edited', {}, { 'mentions.json': document('edited', { items: [hidden] }) });
  const input = { kind: 'organization', name: ' ACME ', aliases: ['Acme Ltd'] } as const;
  const back = { ...mention('m0', 'organization', 'Acme'), reviewed: true, aliases: ['Acme Ltd'] };
  expect(
    await createMention('edited', { ...input, aliases: [...input.aliases], organisationId: 'o2' }),
  ).toEqual({
    ...back,
    organisationId: 'o1',
  });
  expect(await updateMention('edited', 'm0', { organisationId: null })).toEqual(back);
  await expect(updateMention('edited', 'm1', {})).rejects.toThrow('mention m1 not found');
});

test('a short name counts only as a whole word', () => {
  const texts = ['also', 'Ask Al.', 'Alanna', 'nobody'];
  const utterances = texts.map((text, index) => ({
    id: `u${index}`,
    speakerId: 's',
    startSec: index,
    endSec: index,
    text,
  }));
  expect(findMentionUtterances({ utterances }, 'Alan', ['Al'])).toEqual(['u1', 'u2']);
});
