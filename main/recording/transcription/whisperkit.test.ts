import { fileURLToPath } from 'node:url';
import { beforeEach, expect, test, vi } from 'vitest';
import { say, writeSpeech } from '../../../test/standIn/speech';
import { patchSettings } from '../../core/settings';
import { userDataFile } from '../../store/foundations';
import { chooseRecogniser } from './recogniser';
import { downloadWhisperkitModel, listInstalledWhisperkitModels } from './whisperkitModels';

const STAND_IN = fileURLToPath(
  new URL('../../../test/standIn/whisperkit-cli.mjs', import.meta.url),
);

beforeEach(async () => {
  vi.stubEnv('ORBELO_WHISPERKIT_CLI', STAND_IN);
  await patchSettings({ transcriptionBackend: 'whisperkit' });
});

test('a long sound is heard in pieces, with a model that is fetched when it is first needed', async () => {
  const wavPath = userDataFile('long.wav');
  await writeSpeech(wavPath, [...say('good morning', 1), ...say('one last thing', 330.5)], 340);
  const reported: string[] = [];
  const recogniser = await chooseRecogniser();
  const heard = await recogniser.recognise({
    wavPath,
    language: 'auto',
    signal: new AbortController().signal,
    onSegment: ({ text }) => reported.push(text),
  });
  expect(heard.language).toBe('en');
  expect(heard.segments.map(({ startSec, text }) => [Math.round(startSec * 10), text])).toEqual([
    [10, 'good morning'],
    [3305, 'one last thing'],
  ]);
  expect(reported).toEqual(['good morning', 'one last thing']);
  expect(await listInstalledWhisperkitModels()).toEqual([recogniser.model]);
}, 60_000);

test('says what is missing', async () => {
  vi.stubEnv('ORBELO_WHISPERKIT_CLI', userDataFile('nowhere'));
  await expect(chooseRecogniser()).rejects.toThrow(/^speech-program-missing: .+nowhere$/);
  const download = downloadWhisperkitModel('distil-whisper_distil-large-v3');
  await expect(download).rejects.toThrow(/^speech-program-missing/);
  vi.stubEnv('ORBELO_WHISPERKIT_CLI', '/bin/true'); // it ends with code 0 whatever happens
  const again = downloadWhisperkitModel('distil-whisper_distil-large-v3');
  await expect(again).rejects.toThrow('WhisperKit model download failed');
});
