import { readFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { document, writeSession } from '../../store/testSessions';
import { readTranscript, transcriptPath } from './transcriptFile';

test('a transcript of an earlier version is read, and what lies behind it is cut off', async () => {
  expect(await readTranscript('none')).toBeNull();
  const utterances = [{ id: 'u0', speakerId: 's', startSec: 0, endSec: 1, text: 'say "}]" \\' }];
  const text = JSON.stringify(
    document('old', { speakers: [], utterances, progress: { doneChunks: 3, totalChunks: 8 } }),
  );
  await writeSession('old', {}, { 'transcript.json': `${text}ces":[]}` });
  expect(await readTranscript('old')).toMatchObject({
    utterances,
    progress: { doneSec: 15, totalSec: 40 },
  });
  expect(await readFile(transcriptPath('old'), 'utf8')).toBe(text);

  await writeSession('bad', {}, { 'transcript.json': '{"utterances": [' });
  await expect(readTranscript('bad')).rejects.toThrow('transcript.json: invalid JSON');
});
