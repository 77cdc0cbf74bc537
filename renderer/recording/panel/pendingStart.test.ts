import { expect, test } from 'vitest';
import { defaultSettings } from '../../../shared/settings';
import { capturesNothing, startOfForm, startOfPreset, startRequest } from './pendingStart';
import { editedAutoStop, firstOptions, stepInterval } from './recordingOptions';

const OPTIONS = firstOptions({ ...defaultSettings(), languages: ['no'], lastRecordVideo: true });

test.each([
  ['voice', ['withMic', 'withSystemAudio']],
  ['fullscreen', ['withMic', 'withScreenshots', 'withSystemAudio']],
  ['video-fullscreen', ['withMic', 'withSystemAudio', 'withVideo']],
  ['camera', ['withCamera', 'withMic', 'withSystemAudio', 'withVideo']],
] as const)('the preset %s records what it says, whatever the form has', (kind, wanted) => {
  const request = startRequest(startOfPreset(kind, 'no'), OPTIONS, 'A title');
  const on = Object.entries(request).filter(([key, value]) => /^with/.test(key) && value);
  expect(on.map(([key]) => key).sort()).toEqual(wanted);
  expect(request.screenshotIntervalSec).toBe(kind === 'fullscreen' ? 1 : undefined);
});

test('a form without screen or sound starts nothing, and has nothing to read', () => {
  const silent = { ...OPTIONS, withMic: false, withSystemAudio: false };
  const pictures = startOfForm(silent, { sourceId: '', cameraId: '' });
  expect(capturesNothing(pictures)).toBe(false);
  expect(startRequest(pictures, silent, 'A title').afterStop).toEqual({
    transcribe: false,
    summarize: false,
    extract: false,
  });
  const empty = { ...silent, withScreenshots: false };
  const nothing = startOfForm(empty, { sourceId: '', cameraId: '' });
  expect([capturesNothing(nothing), nothing.withVideo]).toEqual([true, false]);
});

test.each([
  [3630, 'minutes', '1440', 86_400],
  [3600, 'minutes', '', 1],
  [3600, 'minutes', '2.6', 180],
  [3600, 'seconds', '75', 3659],
  [3600, 'seconds', '-', 3600],
] as const)('%i s with "%s" set to "%s" become %i s', (before, field, text, after) => {
  expect(editedAutoStop(before, field, text)).toBe(after);
});

test('a step leads to the next interval, never beyond the last', () => {
  expect([stepInterval(10, 1), stepInterval(0.25, -1), stepInterval(1, -1)]).toEqual([
    null,
    null,
    0.5,
  ]);
  expect([stepInterval(3, 1), stepInterval(3, -1)]).toEqual([2, null]);
});
