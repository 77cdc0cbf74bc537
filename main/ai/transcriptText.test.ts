import { expect, test } from 'vitest';
import type { Utterance } from '../../shared/sessionFiles';
import {
  formatTranscript,
  formatTranscriptWithIds,
  stripFillers,
  windowUtterances,
} from './transcriptText';

const said = (id: string, startSec: number, text: string, speakerId = 'spk_self'): Utterance => ({
  id,
  speakerId,
  startSec,
  endSec: startSec + 1,
  text,
});

test('a model reads times, and on request who said what where', () => {
  const utterances = [
    said('u0', 59.9, 'Øh, ehm, we begin'),
    said('u1', 61, '[ BLANK_AUDIO ]'),
    said('u2', 62, 'um, uh, ok'),
    said('u3', 63, 'we begin'),
    said('u4', 64, 'we begin', 'spk_others'),
    said('u5', 6000, 'The [end] of it'),
  ];
  const transcript = { language: 'en', utterances };
  expect(formatTranscript(transcript).split('\n')).toEqual([
    '[00:59] we begin we begin',
    '[01:04] we begin',
    '[100:00] The [end] of it',
  ]);
  const speakers = [{ id: 'spk_others', label: 'Others' }];
  expect(formatTranscriptWithIds({ ...transcript, speakers }).split('\n')).toEqual([
    '[u0] [00:59] spk_self: we begin',
    '[u4] [01:04] Others: we begin',
    '[u5] [100:00] spk_self: The [end] of it',
  ]);
});

test.each([
  ['So, um, that is , uh ... it!', 'So, that is, it!'],
  ['Mmm. Umbrellas hmm, mhm and the eh UHM museum', 'Umbrellas, and the museum'],
  ['Well , no ! ?  fine', 'Well, no! fine'],
  ['It is 20 mm, mm, and 5  MM', 'It is 20 mm, and 5 MM'],
  ['Uhm, um acht, das ist eh klar, äh', 'um acht, das ist eh klar, äh', 'de'],
])('%s', (text, cleaned, language = 'en') => {
  expect(stripFillers(text, language)).toBe(cleaned);
});

test('parts hold whole utterances and stay within their size, unless one alone is longer', () => {
  const sizes = [60_000, 50_000, 120_000, 10];
  const utterances = sizes.map((size, index) => said(`u${index}`, index, 'x'.repeat(size)));
  const windows = windowUtterances(utterances, 100_000);
  expect(windows.map((window) => window.map(({ id }) => id))).toEqual([
    ['u0'],
    ['u1'],
    ['u2'],
    ['u3'],
  ]);
  expect(windowUtterances([], 100)).toEqual([[]]);
});
