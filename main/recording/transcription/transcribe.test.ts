import { chmod, mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { installStandInModel, STAND_IN_RECOGNISER } from '../../../test/standIn/recogniser';
import { say } from '../../../test/standIn/speech';
import { addEntry } from '../../store/dictionary';
import { userDataFile } from '../../store/foundations';
import { readSession } from '../../store/sessions';
import { document, writeSession } from '../../store/testSessions';
import { readTimeline } from '../../store/timeline';
import { recordSpeech } from '../sound/testSpeech';
import { transcribeSession } from './transcribe';
import { readTranscript } from './transcriptFile';
import { onTranscriptionProgress, type TranscriptionProgress } from './transcriptionProgress';
import { cancelTranscription } from './transcriptionRuns';

let sessions = 0;

beforeEach(async () => {
  vi.stubEnv('ORBELO_WHISPER_CLI', STAND_IN_RECOGNISER);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await installStandInModel(userDataFile());
});

async function newSession(files: Record<string, unknown> = {}): Promise<string> {
  const id = `talk${sessions++}`;
  await writeSession(id, {}, files);
  return id;
}

function progressOf(sessionId: string): TranscriptionProgress[] {
  const records: TranscriptionProgress[] = [];
  onTranscriptionProgress((record) => {
    if (record.sessionId === sessionId) records.push(record);
  });
  return records;
}

/** Speaker, start and text of each utterance. */
async function said(sessionId: string) {
  const transcript = await readTranscript(sessionId);
  return transcript?.utterances.map(({ speakerId, startSec, text }) => [speakerId, startSec, text]);
}

/** A program that can misbehave before it hands over to the stand-in. */
async function recogniserScript(lines: string): Promise<void> {
  const path = userDataFile('whisper-cli.sh');
  await writeFile(path, `#!/bin/sh\n${lines}\nexec ${STAND_IN_RECOGNISER} "$@"\n`);
  await chmod(path, 0o755);
  vi.stubEnv('ORBELO_WHISPER_CLI', path);
}

describe('a session with both tracks', () => {
  test('becomes one text in time order, and progress follows it', async () => {
    const id = await newSession();
    const mic = [...say('shall we begin', 1), ...say('then we ship on friday', 12.4)];
    await recordSpeech(id, 'mic', mic, 16);
    await recordSpeech(id, 'system', say('the budget is approved', 6.2), 14);
    const records = progressOf(id);

    const running = transcribeSession(id);
    await expect(transcribeSession(id)).rejects.toThrow(
      'transcription already running for this session',
    );
    const last = await running;

    expect(await said(id)).toEqual([
      ['spk_self', 1, 'shall we begin'],
      ['spk_others', 6.2, 'the budget is approved'],
      ['spk_self', 12.4, 'then we ship on friday'],
    ]);
    expect(records.map(({ segment, finished }) => segment?.text ?? finished?.utterances)).toEqual([
      undefined,
      'shall we begin',
      'then we ship on friday',
      'the budget is approved',
      3,
    ]);
    const done = records.map(({ doneSec }) => doneSec);
    expect(done).toEqual(done.toSorted((a, b) => a - b));
    expect(last).toMatchObject({ doneSec: 30, totalSec: 30, finished: { language: 'en' } });
    expect((await readSession(id)).status).toBe('ready');
    expect((await readTimeline(id))?.events).toHaveLength(3);
  });
});

test('a cancelled run is taken up where it stopped, and ends with the same text', async () => {
  const mic = [
    ...say('first we look back', 1),
    ...say('the numbers are good', 6),
    ...say('nobody asked for more', 11),
  ];
  const system = [...say('can you hear me', 2), ...say('yes we can', 8)];
  const [whole, cut] = [await newSession(), await newSession()];
  for (const id of [whole, cut]) {
    await recordSpeech(id, 'mic', mic, 15);
    await recordSpeech(id, 'system', system, 15);
  }
  await transcribeSession(whole);

  await installStandInModel(userDataFile(), { speed: 100 });
  for (const lastHeard of ['the numbers are good', 'can you hear me']) {
    const stop = onTranscriptionProgress(({ segment }) => {
      if (segment?.text === lastHeard) cancelTranscription(cut);
    });
    const records = progressOf(cut);
    await expect(transcribeSession(cut)).rejects.toThrow('cancelled');
    stop();
    expect(records.at(-1)).toMatchObject({ error: 'cancelled', doneSec: 0 });
    const { utterances, progress } = (await readTranscript(cut))!;
    expect(utterances.map(({ text }) => text)).toContain(lastHeard);
    expect(progress).toMatchObject({ totalSec: 30 });
    expect((await readSession(cut)).status).toBe('ready');
  }
  const records = progressOf(cut);
  await transcribeSession(cut);
  expect(records.flatMap(({ segment }) => segment?.text ?? [])).toEqual(['yes we can']);
  expect((await readTranscript(cut))?.utterances.map(({ id }) => id)).toHaveLength(5);
  const { sessionId: _, ...text } = (await readTranscript(whole))!;
  expect(await readTranscript(cut)).toMatchObject({
    ...text,
    utterances: text.utterances.map(({ id: _, ...utterance }) => utterance),
  });
});

test.each([{}, { restart: true }])(
  'a new run (%j) leaves a finished transcript whole until it has another',
  async (options) => {
    const utterances = [{ id: 'u4', speakerId: 'spk_self', startSec: 1, endSec: 2, text: 'old' }];
    const old = { speakers: [{ id: 'spk_self' }], utterances };
    const id = await newSession();
    await writeSession(id, {}, { 'transcript.json': document(id, old) });
    await recordSpeech(id, 'mic', [...say('a new text', 1), ...say('and more', 5)], 10);

    await installStandInModel(userDataFile(), { speed: 50 });
    const stop = onTranscriptionProgress(({ segment }) => segment && cancelTranscription(id));
    await expect(transcribeSession(id, options)).rejects.toThrow('cancelled');
    stop();
    expect(await readTranscript(id)).toMatchObject(old);

    await transcribeSession(id, options);
    // Tasks may name the old u4.
    expect((await readTranscript(id))?.utterances.map(({ id }) => id)).toEqual(['u5', 'u6']);
  },
);

test('a missing model is named, and costs nothing', async () => {
  const old = { speakers: [], utterances: [] };
  const id = await newSession();
  await writeSession(id, {}, { 'transcript.json': document(id, old) });
  await recordSpeech(id, 'mic', say('hello', 1));
  const records = progressOf(id);
  await writeFile(await installStandInModel(userDataFile()), '<html>not found</html>');
  await expect(transcribeSession(id, { restart: true })).rejects.toThrow('speech-model-missing');
  expect(await readTranscript(id)).toMatchObject(old);
  expect(records).toEqual([]);
  await installStandInModel(userDataFile());
  await expect(transcribeSession(id, { source: 'system' })).rejects.toThrow(
    'no system audio to transcribe',
  );
});

test('lines that the recogniser repeats are recognised afresh', async () => {
  const id = await newSession();
  const murmur = ['if', 'only', 'someone', 'spoke', 'up'].map((word, index) => ({
    word,
    atSec: 5 + 3 * index,
    quiet: true,
  }));
  await recordSpeech(id, 'mic', [...say('thank you for watching', 1), ...murmur], 25);
  await transcribeSession(id);
  expect(await said(id)).toEqual([
    ['spk_self', 1, 'thank you for watching'],
    ...murmur.map(({ word, atSec }) => ['spk_self', atSec, word]),
  ]);
});

describe('a recogniser that fails', () => {
  test('on the graphics card runs again without it', async () => {
    await recogniserScript(`
      case "$*" in
        *-ng*) ;;
        *) echo '[00:00:00.100 --> 00:00:00.900]  half'; kill -SEGV $$ ;;
      esac`);
    const id = await newSession();
    await recordSpeech(id, 'mic', say('still here', 1));
    await transcribeSession(id);
    expect(await said(id)).toEqual([['spk_self', 1, 'still here']]);
  });

  test.each([
    {
      how: 'killed',
      script: 'echo loading >&2; echo "ran $*" >> "$HOME/runs"; kill -KILL $$',
      error:
        'out-of-memory: whisper-cli exited code=null signal=SIGKILL model=large-v3-turbo-q5_0: loading',
      runs: 2,
    },
    {
      how: 'crashing while it loads the model',
      script: 'echo whisper_model_load: >&2; echo "ran $*" >> "$HOME/runs"; kill -ABRT $$',
      error:
        'speech-model-damaged: whisper-cli exited code=null signal=SIGABRT model=large-v3-turbo-q5_0: whisper_model_load:',
      runs: 2,
    },
    {
      how: 'ending with an error',
      script: 'echo no memory >&2; echo "ran $*" >> "$HOME/runs"; exit 1',
      error:
        'speech-program-failed: whisper-cli exited code=1 signal=null model=large-v3-turbo-q5_0: no memory',
      runs: 1,
    },
    {
      how: 'ending well without a result',
      script: 'echo unknown language >&2; echo "ran $*" >> "$HOME/runs"; exit 0',
      error: 'speech-program-failed: whisper-cli wrote no result: unknown language',
      runs: 1,
    },
  ])('shows its last words when $how', async ({ script, error, runs }) => {
    const id = await newSession();
    const home = join(userDataFile(), id);
    await mkdir(home);
    vi.stubEnv('HOME', home);
    await recogniserScript(script);
    await recordSpeech(id, 'mic', say('hello', 1));
    const records = progressOf(id);
    await expect(transcribeSession(id)).rejects.toThrow(error);
    expect(records.at(-1)).toMatchObject({ error, doneSec: 0, totalSec: 0 });
    expect((await readFile(join(home, 'runs'), 'utf8')).match(/ran/g)).toHaveLength(runs);
    expect((await readSession(id)).status).toBe('error');
    expect(await readFile(userDataFile('logs/whisper-last-error.log'), 'utf8')).toContain(error);
  });
});

describe('the real program', () => {
  beforeEach(() => {
    vi.stubEnv('ORBELO_WHISPER_CLI', '');
  });

  test('refuses a broken model', async () => {
    const id = await newSession();
    await recordSpeech(id, 'mic', say('hello', 1));
    await expect(transcribeSession(id)).rejects.toThrow(
      /^speech-model-damaged: whisper-cli exited code=\d+ signal=null model=large-v3-turbo-q5_0: .*invalid model data/s,
    );
  });

  test('does what it is asked, and hears nothing with a model that knows nothing', async () => {
    await writeFile(await installStandInModel(userDataFile()), emptyModel());
    await addEntry({ term: 'Blåbærøl' });
    const id = await newSession();
    await recordSpeech(id, 'mic', say('hello', 1));
    const { finished } = await transcribeSession(id, { language: 'nb' });
    expect(finished).toMatchObject({ utterances: 0, language: 'unknown' });
  });
});

/** What whisper.cpp takes for a model of the smallest kind, without any weights. */
function emptyModel(): Buffer {
  const vocabulary = Array.from({ length: 256 }, (_, byte) => [1, 0, 0, 0, byte]);
  const [melBands, melBins] = [80, 201];
  const shape = [51865, 1500, 32, 1, 1, 448, 32, 1, 1, melBands, 1, melBands, melBins];
  return Buffer.concat([
    Buffer.from('lmgg'),
    Buffer.from(Int32Array.from(shape).buffer),
    Buffer.from(new Float32Array(melBands * melBins).fill(0.01).buffer),
    Buffer.from(Int32Array.of(vocabulary.length).buffer),
    Buffer.from(vocabulary.flat()),
  ]);
}
