import { expect, test } from 'vitest';
import { parseSessionFile, type SessionFileName, serializeSessionFile } from './sessionFiles';

const head = { schemaVersion: 1, sessionId: 's1' } as const;
const utterance = { id: 'u0', speakerId: 'spk_self', startSec: 2, endSec: 1.5, text: '' };
const transcript = { ...head, speakers: [], utterances: [utterance] };
const task = { id: 't0', title: 'Call back', sources: ['u0'], reviewed: false };
const mention = { id: 'm0', kind: 'organization', name: 'Nordlys', sources: [], reviewed: true };

test('a file is written with its known keys only, in their order, and reads back', () => {
  const text = serializeSessionFile('tasks.json', {
    items: [{ ...task, email: 'a@b.no' } as typeof task],
    ...head,
  });
  expect(text).toBe(JSON.stringify({ ...head, items: [task] }, null, 2));
  expect(parseSessionFile('tasks.json', text)).toEqual({ ...head, items: [task] });
});

test('what is wrong names the file and counts the issues', () => {
  expect(() => parseSessionFile('transcript.json', '{')).toThrow(
    /^file-damaged: transcript\.json: invalid JSON — ./,
  );
  expect(() =>
    parseSessionFile('transcript.json', JSON.stringify({ ...transcript, schemaVersion: 2 })),
  ).toThrow('transcript.json: schema mismatch — 1 issue(s)');
  const { reviewed, ...unreviewed } = task;
  expect(() =>
    serializeSessionFile('tasks.json', { ...head, items: [unreviewed as typeof task] }),
  ).toThrow('tasks.json: refusing to write invalid value — 1 issue(s)');
});

test.each<[SessionFileName, object, boolean]>([
  ['transcript.json', transcript, true],
  ['transcript.json', { ...transcript, language: 'unknown' }, true],
  ['transcript.json', { ...transcript, language: 'x' }, false],
  ['transcript.json', { ...transcript, utterances: [{ ...utterance, confidence: 1.5 }] }, false],
  ['transcript.json', { ...transcript, utterances: [{ ...utterance, kind: 'partial' }] }, false],
  ['transcript.json', { ...transcript, progress: { doneChunks: 1, totalChunks: 2 } }, false],
  ['mentions.json', { ...head, items: [mention] }, true],
  ['mentions.json', { ...head, items: [{ ...mention, kind: 'organisation' }] }, false],
  ['timeline.json', { ...head, events: [{ kind: 'pause', atSec: 1 }] }, true],
  ['timeline.json', { ...head, events: [{ kind: 'note', atSec: 1 }] }, false],
])('%s %j is valid: %s', (file, value, isValid) => {
  const read = () => parseSessionFile(file, JSON.stringify(value));
  if (isValid) expect(read()).toEqual(value);
  else expect(read).toThrow('schema mismatch');
});
