import { writeFileSync } from 'node:fs';
import { readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { can } from '../../../shared/editions';
import { defaultProfile } from '../../../shared/gamification';
import { appendArtifactItem, readArtifact, updateArtifactItem } from '../../store/artifacts';
import { sessionDir, sessionsRoot, userDataFile } from '../../store/foundations';
import { updateSessionRecord } from '../../store/sessionFolder';
import { writeSession } from '../../store/testSessions';
import { getProfile } from '../../study/gamification';
import { readFolderQuizAttempts, readQuizAttempts } from '../../study/quiz/attempts';
import { artifact } from '../../study/testArtifacts';
import { cloudForTests, signIn } from '../testCloud';
import { isSyncEnabled, pairCreate, setSyncEnabled, syncNow } from './sync';

vi.mock('../../../shared/editions', { spy: true });

const service = cloudForTests();

/** What the phone sees of a session: its kinds of items, those that were deleted marked so. */
function phoneSees(sessionId: string, user = 'ada'): string[] {
  return service.sync
    .items(user)
    .filter(({ id }) => id.split('/')[0] === sessionId)
    .map(({ kind, deleted }) => (deleted ? `no ${kind}` : kind))
    .sort();
}

test('pairing switches sync on, and only lectures leave the computer', async () => {
  await writeSession(
    'lecture',
    { space: 'study' },
    { 'flashcards.json': artifact('lecture', 'flashcards', [{ front: 'Sill?', back: 'Ridge' }]) },
  );
  await writeSession('meeting', { space: 'business' });
  await writeSession('case', { space: 'legal' });
  expect(await isSyncEnabled()).toBe(false);
  expect(await pairCreate()).toMatchObject({ ok: true, code: expect.stringMatching(/^\d{6}$/) });
  await syncNow();
  expect(phoneSees('lecture')).toEqual(['extraction', 'flashcard', 'session']);
  expect(phoneSees('meeting')).toEqual([]);
  expect(phoneSees('case')).toEqual([]);

  // Nothing has changed since.
  const { length } = service.sync.pushes;
  await syncNow();
  expect(service.sync.pushes).toHaveLength(length);
});

test('a sessions folder that cannot be read for once is no deletion', async () => {
  const aside = userDataFile('aside');
  await rename(sessionsRoot(), aside);
  await writeFile(sessionsRoot(), 'no folder');
  await syncNow();
  await rm(sessionsRoot());
  await syncNow();
  await rename(aside, sessionsRoot());
  // Neither is a record that doesn't parse.
  const record = join(sessionDir('lecture'), 'session.json');
  const text = await readFile(record, 'utf8');
  await writeFile(record, '{');
  await syncNow();
  expect(phoneSees('lecture')).toEqual(['extraction', 'flashcard', 'session']);
  await writeFile(record, text);
});

test('a lecture that is moved out of the study space, or deleted, goes from the service', async () => {
  await writeSession('waste', { space: 'study' });
  await syncNow();
  await updateSessionRecord('lecture', (session) => ({ ...session, space: 'legal' }));
  await rm(sessionDir('waste'), { recursive: true });
  await syncNow();
  expect(phoneSees('lecture')).toEqual(['no extraction', 'no flashcard', 'no session']);
  expect(phoneSees('waste')).toEqual(['no extraction', 'no session']);
  const { length } = service.sync.pushes;
  await syncNow();
  expect(service.sync.pushes).toHaveLength(length);
});

test('what arrived before the line broke is not sent again', async () => {
  await writeSession('kept', { space: 'study' });
  service.trouble = ({ path }) => (path.endsWith('/pull') ? 'broken' : undefined);
  await syncNow();
  service.trouble = () => undefined;
  const { length } = service.sync.pushes;
  await syncNow();
  expect(phoneSees('kept')).toEqual(['extraction', 'session']);
  expect(service.sync.pushes).toHaveLength(length);
});

test('what still waits for the line goes out no more when it has left the study space', async () => {
  await writeSession('secret', { space: 'study', title: 'The case of Kari' });
  service.trouble = () => 'broken';
  await syncNow();
  await updateSessionRecord('secret', (session) => ({ ...session, space: 'legal' }));
  service.trouble = () => undefined;
  await syncNow();
  expect(phoneSees('secret')).toEqual(['no extraction', 'no session']);
  expect(JSON.stringify(service.sync.items('ada'))).not.toContain('Kari');
});

test('each account gets all there is, and hears of its own deletions alone', async () => {
  await writeSession('ours', { space: 'study' });
  await syncNow();
  signIn(service, 'kari');
  service.sync.send('kari', [
    {
      kind: 'flashcard',
      id: 'mobile-cards/k',
      updatedAt: '',
      data: artifact('x', 'flashcards', []),
    },
  ]);
  await syncNow();
  expect(phoneSees('ours', 'kari')).toEqual(['extraction', 'session']);
  expect(service.sync.items('kari').filter(({ deleted }) => deleted)).toEqual([]);
  expect(await readArtifact('mobile-cards', 'flashcards')).toMatchObject({ items: [] });
  await rm(sessionDir('ours'), { recursive: true });
  signIn(service, 'ada');
  await syncNow();
  expect(phoneSees('ours')).toEqual(['no extraction', 'no session']);
  expect(await readFile(userDataFile('sync-state.json'), 'utf8')).not.toContain('token');
});

test('the phone’s profile, cards and quizzes are taken in, each once', async () => {
  await writeSession('quizzed', { space: 'study' });
  const answered = {
    startedAt: '2026-01-01T09:00:00.000Z',
    completedAt: '2026-01-01T09:05:00.000Z',
    ...{ lensId: 'student', endless: false, questionCount: 1 },
    ...{ total: 1, correct: 1, scorePct: 100, answers: [] },
  };
  const attempt = { ...answered, id: 'qa-1', scope: 'session', extractionId: 'primary' };
  const updatedAt = answered.completedAt;
  const send = (kind: string, id: string, data: unknown) =>
    service.sync.send('ada', [{ kind, id, updatedAt, data }]);
  const ofSession = (sessionId: string) => ({ ...attempt, sessionId });
  send('quizAttempt', 'quizzed/qa-1', ofSession('quizzed'));
  send('quizAttempt', 'quizzed/qa-2', ofSession('quizzed'));
  send('quizAttempt', 'unknown/qa-1', ofSession('unknown'));
  send('quizAttempt', 'folder:f7/qa-1', {
    ...answered,
    id: 'qa-1',
    scope: 'folder',
    folderId: 'f7',
  });
  send('flashcard', 'mobile-cards/primary', artifact('x', 'flashcards', [{ front: 'Ebb?' }]));
  send('flashcard', 'quizzed/primary', artifact('quizzed', 'flashcards', [{ front: 'Mine?' }]));
  send('gamification', 'profile', { ...defaultProfile(), totalXp: 5000 });
  await syncNow();

  expect((await readQuizAttempts('quizzed')).attempts).toHaveLength(1);
  expect((await readFolderQuizAttempts('f7')).attempts).toHaveLength(1);
  const cards = await readFile(join(sessionDir('mobile-cards'), 'flashcards.json'), 'utf8');
  expect(JSON.parse(cards)).toMatchObject({ sessionId: 'mobile-cards', items: [{ id: 'a0' }] });
  await expect(readFile(join(sessionDir('quizzed'), 'flashcards.json'))).rejects.toThrow();
  expect((await getProfile()).totalXp).toBe(5000);
  // Another device, which was offline, sends less than all have earned together.
  send('gamification', 'profile', { ...defaultProfile(), totalXp: 70 });
  await syncNow();
  await syncNow();
  const known = service.sync.item('ada', 'gamification/profile');
  expect(known!.data).toMatchObject({ totalXp: 5000 });
  const { length } = service.sync.pushes;
  await syncNow();
  expect(service.sync.pushes).toHaveLength(length);
  expect(phoneSees('mobile-cards')).toEqual(['flashcard']);
});

test('what the user changes here outlives what the service sends back', async () => {
  const profile = await getProfile();
  const path = userDataFile('gamification.json');
  await writeFile(path, JSON.stringify({ ...profile, dailyGoal: 60 }));
  service.trouble = ({ path: asked }) => {
    if (asked.endsWith('/push')) {
      writeFileSync(path, JSON.stringify({ ...profile, dailyGoal: 90 }));
    }
    return undefined;
  };
  await syncNow();
  expect(await getProfile()).toMatchObject({ dailyGoal: 90 });

  service.trouble = () => undefined;
  const sendCards = async (...fronts: string[]) => {
    const data = artifact(
      'x',
      'flashcards',
      fronts.map((front) => ({ front })),
    );
    const updatedAt = `${fronts}`;
    service.sync.send('ada', [{ kind: 'flashcard', id: 'mobile-cards/primary', updatedAt, data }]);
    await syncNow();
    const { items } = (await readArtifact('mobile-cards', 'flashcards'))!;
    return items.map(({ fields: { front, note } }) => (note ? `${front} (${note})` : front));
  };
  await sendCards('Ebb?', 'Flow?');
  for (const [id, note] of [
    ['a0', 'ask Ida'],
    ['a1', 'p. 3'],
  ] as const) {
    await updateArtifactItem('mobile-cards', 'flashcards', 'primary', id, { fields: { note } });
  }
  await appendArtifactItem('mobile-cards', 'flashcards', 'primary', { front: 'Mine?' });
  const merged = ['Ebb? (ask Ida)', 'Flood? (p. 3)', 'New?', 'Mine?'];
  expect(await sendCards('Ebb?', 'Flood?', 'New?')).toEqual(merged);
  // What the phone has deleted goes here too.
  expect(await sendCards('Ebb?')).toEqual(['Ebb? (ask Ida)', 'Mine?']);
});

test('switched off, or in an edition without it, nothing reaches the service', async () => {
  await setSyncEnabled(false);
  const before = service.requests.length;
  await syncNow();
  expect(service.requests).toHaveLength(before);

  await setSyncEnabled(true);
  await syncNow();
  expect(service.requests.length).toBeGreaterThan(before);
  const { length } = service.requests;
  vi.mocked(can).mockReturnValue(false);
  expect(await isSyncEnabled()).toBe(false);
  expect(await pairCreate()).toEqual({ ok: false, error: 'unsupported' });
  await syncNow();
  expect(service.requests).toHaveLength(length);
});
