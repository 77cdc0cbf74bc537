import { beforeEach, expect, test, vi } from 'vitest';
import { type Privacy, platform } from '../../platform';
import { getPermissionStatus, requestPermission } from './permissions';

const granted = { microphone: false, accessibility: false };
const asked: string[] = [];

function pretendMac(): void {
  const mac: Privacy = {
    mediaAccess: (kind) => (kind === 'microphone' && granted.microphone ? 'granted' : 'denied'),
    requestMicrophone: async () => granted.microphone,
    accessibility(prompt) {
      if (prompt) asked.push('accessibility prompt');
      return granted.accessibility ? 'granted' : 'denied';
    },
    openSettings: async (pane) => void asked.push(`${pane} pane`),
  };
  for (const name of Object.keys(mac) as (keyof Privacy)[])
    vi.spyOn(platform.privacy, name).mockImplementation(mac[name] as never);
}

beforeEach(() => {
  vi.restoreAllMocks();
  asked.length = 0;
});

test('where the system keeps no permissions nothing is asked', async () => {
  for (const kind of ['microphone', 'screen', 'accessibility'] as const) {
    expect(getPermissionStatus(kind)).toBe('unsupported');
    expect(await requestPermission(kind)).toBe('unsupported');
  }
});

test('each permission is asked for in its own way, and the status afterwards is told', async () => {
  pretendMac();
  expect(await requestPermission('screen')).toBe('denied');
  expect(await requestPermission('accessibility')).toBe('denied');
  expect(await requestPermission('microphone')).toBe('denied');
  granted.microphone = true;
  expect(await requestPermission('microphone')).toBe('granted');
  expect(asked).toEqual(['screen pane', 'accessibility prompt']);
});
