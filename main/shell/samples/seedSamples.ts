import { mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { platform } from '../../../platform';
import type { Space } from '../../../shared/session';
import { serializeSessionFile, type Utterance } from '../../../shared/sessionFiles';
import type { TextKey } from '../../../shared/translations';
import { atomicWriteFile, exists } from '../../core/files';
import { appendArtifactItem } from '../../store/artifacts';
import { now, sessionDir, sessionsRoot, userDataFile } from '../../store/foundations';
import { addDecision, addTask } from '../../store/itemEdits';
import { PRIMARY_EXTRACTION_ID } from '../../store/readings';
import { tMain } from '../i18n';

const SAMPLES_VERSION = 1;
const STUDY_SAMPLE_ID = 'brivana-welcome';
const MEET_SAMPLE_ID = 'orbelo-welcome';

/** Shows a new user what a recording becomes. Once a profile: deleted samples stay away. */
export async function seedSamplesIfNeeded(): Promise<void> {
  const marker = userDataFile(`.orbelo-samples-v${SAMPLES_VERSION}`);
  try {
    if (await exists(marker)) return;
    if (!(await hasSessions())) {
      await seedStudySample();
      await seedMeetSample();
    }
    await atomicWriteFile(marker, now());
  } catch (error) {
    console.error(`[sampleContent] seed failed: ${error}`);
  }
}

/** A lecture on how studying works here, which is the first deck of cards too. */
async function seedStudySample(): Promise<void> {
  const text = textsOf('study');
  await writeSession(STUDY_SAMPLE_ID, 'study', text, 7);
  for (let card = 0; card < 6; card++) {
    const fields = {
      front: text(`card${card}Front`),
      back: text(`card${card}Back`),
      ...(card === 2 && { note: text('card2Note') }),
    };
    // The first paragraph only says welcome.
    const sources = [`u${card + 1}`];
    await appendArtifactItem(STUDY_SAMPLE_ID, 'flashcards', PRIMARY_EXTRACTION_ID, fields, sources);
  }
}

async function seedMeetSample(): Promise<void> {
  const text = textsOf('meet');
  await writeSession(MEET_SAMPLE_ID, 'business', text, 5);
  await addTask(MEET_SAMPLE_ID, { title: text('task0Title'), assignee: text('task0Assignee') });
  await addTask(MEET_SAMPLE_ID, {
    title: text('task1Title'),
    assignee: text('task1Assignee'),
    deadline: text('task1Deadline'),
  });
  await addTask(MEET_SAMPLE_ID, { title: text('task2Title'), assignee: text('task2Assignee') });
  await addDecision(MEET_SAMPLE_ID, {
    text: text('decision0Text'),
    rationale: text('decision0Rationale'),
  });
  await addDecision(MEET_SAMPLE_ID, { text: text('decision1Text') });
}

/** Cards, tasks and paragraphs are numbered, so their keys are put together here. */
function textsOf(sample: 'study' | 'meet') {
  return (key: string) => tMain(`sample.${sample}.${key}` as TextKey);
}

async function writeSession(
  id: string,
  space: Space,
  text: (key: string) => string,
  paragraphs: number,
): Promise<void> {
  const folder = sessionDir(id);
  const time = now();
  const session = serializeSessionFile('session.json', {
    schemaVersion: 1,
    id,
    title: text('title'),
    startedAt: time,
    endedAt: time,
    status: 'ready',
    sources: ['imported'],
    producedBy: `orbelo@${platform.app.version}`,
    space,
  });
  const transcript = serializeSessionFile('transcript.json', {
    schemaVersion: 1,
    sessionId: id,
    speakers: [{ id: 'spk_1', label: text('speakerLabel') }],
    utterances: toUtterances(Array.from({ length: paragraphs }, (_, index) => text(`p${index}`))),
  });
  await mkdir(folder, { recursive: true });
  await atomicWriteFile(join(folder, 'session.json'), session);
  await atomicWriteFile(join(folder, 'transcript.json'), transcript);
  await atomicWriteFile(join(folder, 'summary.md'), text('summary'));
}

/** One after the other, each as long as it takes to say. */
export function toUtterances(paragraphs: string[]): Utterance[] {
  let startSec = 0;
  return paragraphs.map((text, index) => {
    const endSec = startSec + Math.min(30, Math.max(2, Math.ceil(text.length / 15)));
    const utterance: Utterance = {
      id: `u${index}`,
      speakerId: 'spk_1',
      startSec,
      endSec,
      text,
      kind: 'final',
    };
    startSec = endSec;
    return utterance;
  });
}

/** Hidden entries are the file manager's own. */
async function hasSessions(): Promise<boolean> {
  const names = await readdir(sessionsRoot()).catch(() => []);
  return names.some((name) => !name.startsWith('.'));
}
