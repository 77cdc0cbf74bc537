import { access, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { updateSettings } from '../core/settings';
import {
  appendArtifactItem,
  readArtifact,
  readVisibleItems,
  updateArtifactItem,
} from './artifacts';
import { createFolder, setFolderDefaultLens } from './folders';
import {
  createExtraction,
  deleteExtraction,
  ensureExtractionDir,
  extractionDir,
  extractionIdFor,
  extractionOutputLanguage,
  lensIdForExtraction,
  listExtractions,
  rememberExtractionLanguage,
  setExtractionLens,
} from './readings';
import { writeSession } from './testSessions';

test('a session’s first lens comes from its folder, the settings or its space', async () => {
  const firstLens = async (id: string) => (await listExtractions(id))[0]?.lensId;
  await writeSession('business');
  await writeSession('study', { space: 'study' });
  await writeSession('filed', { space: 'legal' });
  await writeSession('chosen', { space: 'study' });
  await createFolder({ name: 'a', kind: 'manual', space: 'legal', sessionIds: ['filed'] });
  await setFolderDefaultLens('f0', 'intake');
  expect(await firstLens('business')).toBe('meetings');
  expect(await firstLens('study')).toBe('student');
  await updateSettings((settings) => ({ ...settings, recordingDefaultLensId: 'own' }));
  expect(await firstLens('chosen')).toBe('own');
  expect(await firstLens('filed')).toBe('intake');
  // Once settled it stays.
  expect(await firstLens('study')).toBe('student');
  await expect(listExtractions('nowhere')).rejects.toThrow('ENOENT');
  await expect(ensureExtractionDir('nowhere', 'student-1')).rejects.toThrow('ENOENT');
});

test.each([
  ['Über Lens!', 'berlens-1'],
  ['-x', 'x-1'],
  ['!', 'lens-1'],
  ['student', 'student-1-1'],
])('a reading through the lens %j gets the id %j', (lensId, id) => {
  expect(extractionIdFor(lensId, 1, new Set(['student-1']))).toBe(id);
});

test('readings are added, changed and removed with their folder', async () => {
  await writeSession('read');
  const [first, second] = await Promise.all([
    createExtraction('read', 'student', ' For the exam '),
    createExtraction('read', 'student'),
  ]);
  expect(first.label).toBe('For the exam');
  expect((await listExtractions('read')).map(({ id }) => id)).toEqual([
    'primary',
    first.id,
    second.id,
  ]);
  expect(await setExtractionLens('read', first.id, 'legal')).toMatchObject({ lensId: 'legal' });
  expect(await lensIdForExtraction('read', first.id)).toBe('legal');
  await expect(setExtractionLens('read', 'none', 'legal')).rejects.toThrow(
    'unknown extraction: none',
  );

  await ensureExtractionDir('read', first.id);
  await deleteExtraction('read', first.id);
  await expect(access(extractionDir('read', first.id))).rejects.toThrow('ENOENT');
  expect(await listExtractions('read')).toHaveLength(2);
  await expect(deleteExtraction('read', 'primary')).rejects.toThrow(
    'cannot delete the primary extraction',
  );
  await expect(deleteExtraction('read', '..')).rejects.toThrow('invalid extractionId: ..');
});

test('a reading that is deleted while a model writes it stays away', async () => {
  await writeSession('late');
  const { id } = await createExtraction('late', 'student');
  const add = () => appendArtifactItem('late', 'flashcards', id, { front: 'a' });
  await Promise.all([deleteExtraction('late', id), add().catch(() => {})]);
  await expect(add()).rejects.toThrow('unknown extraction');
  await vi.waitFor(() => expect(access(extractionDir('late', id))).rejects.toThrow('ENOENT'));
});

test('of an earlier start, a reading that nothing was written for is gone', async () => {
  const reading = (id: string, createdAt: string) => {
    return { id, lensId: 'student', createdAt, updatedAt: createdAt };
  };
  const before = '2026-01-01T09:00:00.000Z';
  const extractions = [
    reading('primary', before),
    reading('cut-off', before),
    reading('written', before),
    reading('being-written', new Date().toISOString()),
  ];
  await writeSession(
    'cut',
    {},
    {
      'extractions.json': { schemaVersion: 1, extractions },
      'extractions/written/summary.md': 'x',
    },
  );
  const ids = (await listExtractions('cut')).map(({ id }) => id);
  expect(ids).toEqual(['primary', 'written', 'being-written']);
});

test('the chosen language of a reading is remembered', async () => {
  await writeSession('language');
  expect(await rememberExtractionLanguage('language', 'primary', 'auto')).toBeUndefined();
  expect(await rememberExtractionLanguage('language', 'primary', 'nb')).toBe('nb');
  expect(await rememberExtractionLanguage('language', 'primary', 'auto')).toBe('nb');
  expect(await extractionOutputLanguage('language', 'primary', 'en')).toBe('en');
  expect(await extractionOutputLanguage('language', 'primary')).toBe('nb');
});

test('items are added and changed one at a time, in the reading they belong to', async () => {
  await writeSession('cards');
  const { id: own } = await createExtraction('cards', 'student');
  const add = (front: string) =>
    appendArtifactItem('cards', 'flashcards', own, { front }, front ? ['u1'] : []);
  expect(await Promise.all([add('a'), add('b'), add('c')])).toEqual([
    { itemId: 'a0' },
    { itemId: 'a1' },
    { itemId: 'a2' },
  ]);
  expect(await readArtifact('cards', 'flashcards')).toBeNull();
  const patch = { fields: { front: '', back: 'B' }, dismissed: true };
  expect(await updateArtifactItem('cards', 'flashcards', own, 'a1', patch)).toBe(true);
  expect(await updateArtifactItem('cards', 'flashcards', own, 'a9', patch)).toBe(false);
  expect(await updateArtifactItem('cards', 'topics', own, 'a0', patch)).toBe(false);
  expect((await readArtifact('cards', 'flashcards', own))?.items[1]).toEqual({
    id: 'a1',
    fields: { back: 'B' },
    sources: ['u1'],
    reviewed: false,
    dismissed: true,
    added: true,
  });
  expect((await readVisibleItems('cards', own, 'flashcards')).map(({ id }) => id)).toEqual([
    'a0',
    'a2',
  ]);
});

test('no artifact replaces another file of the session, nor a damaged one', async () => {
  const path = await writeSession('safe');
  for (const id of ['session', 'tasks', 'youtube', '../people', 'Cards']) {
    await expect(appendArtifactItem('safe', id, 'primary', {})).rejects.toThrow(
      'invalid artifactTypeId',
    );
  }
  await writeFile(join(path, 'flashcards.json'), '{"items": [precious');
  await expect(appendArtifactItem('safe', 'flashcards', 'primary', {})).rejects.toThrow(
    'flashcards.json: invalid JSON — ',
  );
  expect(await readFile(join(path, 'flashcards.json'), 'utf8')).toContain('precious');
  expect(await readVisibleItems('safe', 'primary', 'flashcards')).toEqual([]);
  await writeFile(join(path, 'extractions.json'), '{}');
  await expect(createExtraction('safe', 'student')).rejects.toThrow(
    'extractions.json: schema mismatch — 2 issue(s)',
  );
});
