import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { wavHeader } from '../main/recording/sound/wav';
import type { invoke } from '../renderer/data/bridge';
import { type RunningApp, sessionRow, startApp } from './app';
import { writeLecture, writeRecording } from './lecture';
import { makeProfile, sessionId } from './profile';
import { type CloudService, startCloudService } from './standIn/cloud/service';
import { installStandInModel, STAND_IN_RECOGNISER } from './standIn/recogniser';
import { say, speechSamples } from './standIn/speech';

declare const orbelo: { invoke: typeof invoke };

let service: CloudService;
let apps: RunningApp[] = [];
let profiles: string[] = [];

beforeEach(async () => {
  service = await startCloudService();
});
afterEach(async () => {
  await Promise.all(apps.map((app) => app.stop()));
  await Promise.all(profiles.map((folder) => rm(folder, { recursive: true, force: true })));
  apps = [];
  profiles = [];
  service.stop();
});

/** Starts the program with a lecture that has a card; signed in when a user is given. */
async function start(user?: string, prepare?: (userData: string) => Promise<void>) {
  const userData = await makeProfile({ titles: ['Tides'] });
  profiles.push(userData);
  await writeLecture(userData, { flashcards: [{ fields: { front: 'What pulls?', back: 'x' } }] });
  await prepare?.(userData);
  const app = await startApp({
    userData,
    env: { ...service.environment(user), ORBELO_WHISPER_CLI: STAND_IN_RECOGNISER },
  });
  apps.push(app);
  await app.window.getByRole('button', { name: 'Study', exact: true }).click();
  return app.window;
}

test('two friends race in a league, and one leaves it', async () => {
  const [ada, kari] = await Promise.all([start('ada'), start('kari')]);
  await ada.getByRole('button', { name: 'Join a league' }).click();
  await ada.getByLabel('Your display name').fill('Ada');
  await ada.getByLabel('League name').fill('Tidal crew');
  await ada.keyboard.press('Enter');
  await ada.getByText('Ada (you)').waitFor();
  const code = await ada.getByText(/^RACE\d+$/).textContent();

  await kari.getByRole('button', { name: 'Join a league' }).click();
  const dialog = kari.getByRole('dialog');
  await dialog.getByRole('button', { name: 'Join', exact: true }).click();
  await dialog.getByLabel('Your display name').fill('Kari');
  await dialog.getByLabel('League code').fill('nobody');
  await dialog.getByRole('button', { name: 'Join league' }).click();
  await dialog.getByText('No league with that code.').waitFor();
  await dialog.getByLabel('League code').fill(code!.toLowerCase());
  await dialog.getByRole('button', { name: 'Join league' }).click();
  await kari.getByText('Kari (you)').waitFor();
  const racers = ada.getByRole('list', { name: 'Tidal crew' }).getByRole('listitem');
  await ada.getByRole('button', { name: 'Refresh' }).click();
  await racers.filter({ hasText: 'Kari' }).waitFor();

  const own = { code: service.leagues.create('kari', 'Surfers', 'Kari'), displayName: 'Kari' };
  await kari.evaluate((league) => orbelo.invoke('social:join', league), own);
  await kari.getByRole('button', { name: 'Progress', exact: true }).click();
  await kari.getByRole('navigation').getByRole('button', { name: 'Study Home' }).click();
  await kari.getByRole('button', { name: 'Tidal crew' }).click();
  const leave = kari.getByRole('button', { name: 'Leave league' });
  await leave.press('Enter');
  await kari.getByRole('list', { name: 'Surfers' }).waitFor();
  // The key was held a moment too long.
  await kari.keyboard.press('Enter');
  await leave.click();
  await kari.getByRole('button', { name: 'Join a league' }).waitFor();
  await expect.poll(() => service.requests).toContain('POST /v1/social/leave');
  await ada.getByRole('button', { name: 'Refresh' }).click();
  await racers.filter({ hasText: 'Kari' }).waitFor({ state: 'detached' });
  expect(await racers.count()).toBe(1);
});

test('a lecture is sent to the phone from a Mac alone, and taken back from everywhere', async () => {
  const page = await start('ada', (userData) => writeRecording(userData, 2));
  await sessionRow(page, 'Tides').click();
  await page.getByRole('button', { name: 'Send to phone' }).click();
  await page.getByText('Audio upload is macOS-only for now.').waitFor();
  service.media.blobs.set(`ada/${sessionId()}/audio`, Buffer.from('sound'));
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: 'On your phone' }).click();
  await page.getByRole('menuitem', { name: 'Remove from phone' }).click();
  await page.getByRole('button', { name: 'Send to phone' }).waitFor();
  expect(service.media.blobs.size).toBe(0);
});

test('what the phone has recorded comes as a lecture, with its text', async () => {
  const samples = speechSamples(say('the tide turns', 0), 3);
  const sound = Buffer.concat([wavHeader(samples.length), samples]);
  const id = '20260302T101500-abc123';
  service.media.blobs.set(`ada/${id}/audio`, sound);
  const record = {
    ...{ schemaVersion: 1, sessionId: id, title: 'Recorded under way', type: 'lecture' },
    ...{ recordedAt: '2026-03-02T10:15:00.000Z', durationMs: 3000, bytes: sound.length },
    ...{ mime: 'audio/mp4', status: 'uploaded' },
  };
  service.sync.send('ada', [{ kind: 'recording', id, updatedAt: record.recordedAt, data: record }]);
  const page = await start('ada', async (userData) => {
    await installStandInModel(userData);
    await writeFile(join(userData, 'sync-state.json'), JSON.stringify({ enabled: true }));
  });
  await sessionRow(page, 'Recorded under way').click();
  await page.getByText('the tide turns').first().waitFor();
  // The phone hears of it, a while after.
  const status = () => service.sync.item('ada', `recording/${id}`)?.data;
  await expect.poll(status, { timeout: 60_000 }).toMatchObject({ status: 'imported' });
});

test('signed out, every place says so, and nobody is asked', async () => {
  const page = await start(undefined, async (userData) => {
    await writeRecording(userData, 2);
    const league = { displayName: 'Ada', leagues: [{ code: 'RACE10', name: 'Crew' }] };
    await writeFile(join(userData, 'social.json'), JSON.stringify(league));
  });
  await page.getByText('Sign in to race with friends.').waitFor();
  await sessionRow(page, 'Tides').click();
  await page.getByRole('button', { name: 'Send to phone' }).click();
  await page.getByText('Sign in to use mobile playback.').waitFor();
  await page.getByRole('button', { name: 'Open sync settings' }).click();
  await page.getByLabel('Sync my Brivana data across my devices').click();
  await page.getByText("You're signed out, so nothing is synced yet.").waitFor();
  await page.getByRole('button', { name: 'Pair a device' }).click();
  await page.getByText("Couldn't generate a code.").waitFor();
  expect(service.requests).toEqual([]);
});
