import { beforeEach, expect, test, vi } from 'vitest';
import { pipelineBus } from '../data/pipelineBus';
import { afterStopKicked, retryAfterStopArtifacts, runAfterStopOnce } from './afterStop';

const ALL = { transcribe: true, summarize: true, extract: true };

let answers: Record<string, unknown>;
let asked: string[];

beforeEach(() => {
  afterStopKicked.clear();
  asked = [];
  answers = {
    'extractions:list': { extractions: [{ id: 'primary', lensId: 'own' }] },
    'lenses:list': {
      lenses: [{ id: 'own', artifactTypeIds: ['summary', 'tasks', 'topics', 'mentions'] }],
    },
    'sessions:get': { session: { title: 'Recording 3', space: 'study' } },
    'transcription:get': { transcript: { utterances: [{}] } },
    'title:suggest': { title: ' Tides ' },
  };
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.stubGlobal('orbelo', {
    invoke: async (channel: string, input: object) => {
      const isReading = /:(list|get)$/.test(channel);
      if (!isReading) asked.push(`${channel} ${Object.values(input).slice(1).join()}`.trim());
      if (answers[channel] instanceof Error) throw answers[channel];
      return answers[channel] ?? {};
    },
  });
});

const GENERATED = ['summary:generate', 'tasks:generate', 'artifact:generate topics'];

test('a recording is transcribed, read through its own lens and titled, once', async () => {
  const twice = [runAfterStopOnce('s1', ALL, 'no'), runAfterStopOnce('s1', ALL, 'no')];
  await Promise.all(twice);
  expect(asked).toEqual([
    'transcription:run no',
    'dictionary:applyToSession',
    ...GENERATED,
    'title:suggest',
    'sessions:updateTitle Tides',
  ]);
  expect(pipelineBus.get()).toMatchObject({
    status: 'done',
    space: 'study',
    phaseLabels: ['Transcribe', 'Refine', 'Summarize', 'Tasks', 'Topics', 'titling'],
  });
});

test('a suggested title waits beside one that somebody chose, even while the model was thinking', async () => {
  Object.defineProperty(answers, 'title:suggest', {
    get() {
      answers['sessions:get'] = { session: { title: 'Budget review' } };
      return { title: 'Tides' };
    },
  });
  await runAfterStopOnce('s1', { transcribe: false, summarize: true, extract: false }, 'auto');
  expect(asked).toEqual(['summary:generate', 'title:suggest', 'sessions:setSuggestedTitle Tides']);
});

test('one list that fails leaves the others to be written, and can be tried again', async () => {
  answers['tasks:generate'] = new Error('fetch failed');
  await runAfterStopOnce('s1', { ...ALL, transcribe: false });
  expect(asked).toEqual(GENERATED);
  expect(pipelineBus.get()).toMatchObject({ status: 'error', error: 'fetch failed', index: 1 });

  delete answers['tasks:generate'];
  await retryAfterStopArtifacts('s1');
  expect(pipelineBus.get().status).toBe('done');
});

test('a recording whose transcription failed is transcribed at the next try', async () => {
  answers['transcription:run'] = new Error('speech-model-damaged');
  await expect(runAfterStopOnce('s1', { ...ALL, extract: false }, 'no')).rejects.toThrow();
  expect(pipelineBus.get()).toMatchObject({ status: 'error', error: 'speech-model-damaged' });

  delete answers['transcription:run'];
  asked = [];
  await retryAfterStopArtifacts('s1');
  expect(asked.slice(0, 3)).toEqual([
    'transcription:run no',
    'dictionary:applyToSession',
    'summary:generate',
  ]);
});

test.each([
  {
    when: 'nothing was said',
    answer: { 'transcription:get': { transcript: { utterances: [] } } },
    ends: { status: 'error', error: 'no-speech', index: 0 },
  },
  {
    when: 'the user stopped the transcription',
    answer: { 'transcription:run': new Error('cancelled') },
    ends: { status: 'idle' },
  },
])('nothing is written when $when', async ({ answer, ends }) => {
  Object.assign(answers, answer);
  await runAfterStopOnce('s1', ALL);
  expect(asked.filter((request) => /generate|title/i.test(request))).toEqual([]);
  expect(pipelineBus.get()).toMatchObject(ends);
  expect(afterStopKicked.has('s1')).toBe(false);
});
