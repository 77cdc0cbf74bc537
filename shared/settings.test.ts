import { expect, test } from 'vitest';
import { defaultSettings, Settings } from './settings';

test('the default settings are valid as they are', () => {
  expect(Settings.parse(defaultSettings())).toEqual(defaultSettings());
});

test.each([
  { lastScreenshotIntervalSec: 0.5 },
  { lastScreenshotMaxWidth: 7680 },
  { lastAutoStopSec: 86_400 },
  { globalRecordShortcut: '' },
  { wordHeadingColor: '#0e7490' },
  { llm: { provider: 'mock' } },
])('accepts %j', (change) => {
  expect(Settings.safeParse({ ...defaultSettings(), ...change }).success).toBe(true);
});

test.each([
  { languages: [] },
  { schemaVersion: 2 },
  { whisperModel: 'medium-q8_0' },
  { lastScreenshotIntervalSec: 0 },
  { lastScreenshotMaxWidth: 1600.5 },
  { lastAutoStopSec: 86_401 },
  { studyReminders: { enabled: true, hour: 24 } },
  { globalRecordShortcut: 'x'.repeat(65) },
  { wordHeadingColor: '0E7490' },
  { recordingDefaultLensId: '' },
  { artifactAudience: { ['x'.repeat(65)]: 'client' } },
  { llm: { ollamaModel: 'x' } },
  { llm: { provider: 'anthropic' } },
])('refuses %j', (change) => {
  expect(Settings.safeParse({ ...defaultSettings(), ...change }).success).toBe(false);
});
