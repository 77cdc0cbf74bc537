import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import ICAL from 'ical.js';
import { afterEach, beforeEach, expect, test } from 'vitest';
import yauzl from 'yauzl';
import { type RunningApp, sessionRow, startApp } from './app';
import { writeCaseMeeting, writeCaseReading } from './case';
import { makeProfile, sessionFolder } from './profile';

// A meeting as case work: what the lawyer does with it is kept, and only what may leaves the firm.

let app: RunningApp;
let userData: string;

beforeEach(async () => {
  userData = await makeProfile({ titles: ['Client meeting'], settings: { productMode: 'both' } });
  await writeCaseMeeting(userData);
  await open();
});
afterEach(async () => {
  await app.stop();
  await rm(userData, { recursive: true, force: true });
});

async function open(): Promise<void> {
  app = await startApp({ userData });
  await app.window.getByRole('button', { name: 'Legal', exact: true }).click();
  await sessionRow(app.window, 'Client meeting').click();
}

const list = (name: string) => app.window.getByRole('region', { name: new RegExp(`^${name}`) });
const press = (name: string) => app.window.getByRole('button', { name, exact: true }).click();
const stored = async (name: string, folder = '') =>
  JSON.parse(await readFile(join(sessionFolder(userData), folder, `${name}.json`), 'utf8')).items;

/** Answers what the file holds once it is there. */
async function saveAs(dialog: string, name: string): Promise<Buffer> {
  const path = join(userData, name);
  const shown = app.window.getByRole('dialog', { name: dialog });
  await shown.getByRole('textbox', { name: 'Name' }).fill(path);
  await shown.getByRole('button', { name: 'Save' }).click();
  await expect.poll(() => readFile(path).catch(() => null)).not.toBeNull();
  return readFile(path);
}

test('a confirmed deadline goes to the calendar, and what is done stays done', async () => {
  const deadlines = list('Deadlines');
  await deadlines.getByRole('button', { name: 'Confirm deadline' }).first().click();
  await deadlines.getByText('Confirmed by lawyer').waitFor();
  await deadlines.getByRole('button', { name: 'Calendar (.ics)' }).click();
  const calendar = await saveAs('Save calendar file', 'notice.ics');
  const [event] = new ICAL.Component(ICAL.parse(String(calendar))).getAllSubcomponents('vevent');
  const { summary, startDate, duration } = new ICAL.Event(event!);
  expect([summary, startDate.toString(), startDate.isDate, duration.toString()]).toEqual([
    'Notice of defects',
    '2025-12-31',
    true,
    'P1D',
  ]);

  await list('Documents').getByRole('button', { name: 'Mark received' }).first().click();
  await list('Documents')
    .getByRole('heading', { name: 'To obtain' })
    .waitFor({ state: 'detached' });
  await list('What is missing').getByRole('button', { name: 'Close' }).first().click();
  await list('What is missing').getByText('neighbour').waitFor({ state: 'detached' });
  await app.stop();
  await open();
  await list('Documents').getByRole('heading', { name: 'Received 2' }).waitFor();
  await list('What is missing').getByText('membrane').waitFor();
  expect(await list('What is missing').getByText('neighbour').count()).toBe(0);
  expect(await stored('open_questions')).toMatchObject([{ dismissed: true }, {}]);
});

test('the client’s document follows the settings of this very moment', async () => {
  const exportForClient = async () => {
    await app.window.getByTitle('Word', { exact: true }).click();
    await app.window.getByRole('menuitem', { name: 'Client follow-up' }).click();
    await app.window.getByRole('menuitemcheckbox', { name: 'Chronology' }).waitFor();
    await app.window.getByRole('menuitem', { name: 'Export' }).click();
  };
  const exported = async (name: string) => {
    await exportForClient();
    return textOfWord(await saveAs('Save Word document', name));
  };
  const first = await exported('first.docx');
  expect(first).toMatch(/Documents and evidence.*Handover record.*Open questions.*neighbour/s);
  expect(first).not.toMatch(/moisture behind|INTERNAL|Notice of defects|membrane that/i);

  await app.window.evaluate(async () => {
    const { orbelo } = window as unknown as {
      orbelo: { invoke: (...args: unknown[]) => Promise<object> };
    };
    const settings = await orbelo.invoke('settings:get', {});
    await orbelo.invoke('settings:set', {
      ...settings,
      artifactAudience: { open_questions: 'internal' },
    });
  });
  expect(await exported('second.docx')).not.toMatch(/Open questions|neighbour/);

  // Without the settings nobody knows what may leave.
  await app.window.evaluate(() => {
    navigator.locks.request = () => Promise.reject(new Error('no settings'));
  });
  await exportForClient();
  await app.window.getByRole('alert').waitFor();
  expect(await app.window.getByRole('dialog').count()).toBe(0);
});

test('in another reading the case is worked on without touching the first', async () => {
  await app.stop();
  await writeCaseReading(userData, 'board');
  await open();
  await press('Edit');
  await app.window.getByRole('button', { name: /Board/ }).click();
  await app.window.getByTitle('Back to overview').click();
  await list('Deadlines').getByText('Only here').waitFor();
  await press('Confirm deadline');
  await list('Deadlines').getByText('Confirmed by lawyer').waitFor();
  expect(await stored('case_deadlines', 'extractions/board')).toMatchObject([{ reviewed: true }]);
  expect(await stored('case_deadlines')).toMatchObject([{ reviewed: false }, {}, {}]);
  // Its tasks can only be read.
  await list('Tasks').getByText('Call the client').waitFor();
  expect(await list('Tasks').getByRole('checkbox').count()).toBe(0);
});

async function textOfWord(document: Buffer): Promise<string> {
  const zip = await yauzl.fromBufferPromise(document);
  for await (const entry of zip.eachEntry()) {
    if (entry.fileName !== 'word/document.xml') continue;
    return (await text(await zip.openReadStreamPromise(entry))).replace(/<[^>]+>/g, ' ');
  }
  throw new Error('no document in the file');
}
