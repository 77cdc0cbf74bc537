import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { MenuItem, MessageBox } from '../../platform';
import { initMainI18n, setMainLanguage } from './i18n';
import { formatBuildDate, installAppMenu, setSessionMenuOpen } from './menu';

const shell = vi.hoisted(() => ({
  menus: [] as MenuItem[][],
  boxes: [] as MessageBox[],
  answer: 1,
  opened: [] as string[],
  sent: [] as unknown[],
}));

vi.mock('../../platform', () => ({
  platform: {
    app: { name: 'Orbelo Legal', version: '1.2.3', locale: () => 'en', appPath: () => '/nowhere' },
    windows: {
      focused: () => null,
      all: () => [{ send: (_name: string, value: unknown) => shell.sent.push(value) }],
    },
    menu: { set: (items: MenuItem[]) => shell.menus.push(items) },
    system: { openAddress: async (url: string) => shell.opened.push(url) },
    dialogs: {
      message: async (box: MessageBox) => {
        shell.boxes.push(box);
        return shell.answer;
      },
    },
  },
}));

beforeAll(() => initMainI18n('en'));
beforeEach(() => {
  shell.menus.length = 0;
  installAppMenu();
});

const submenu = (label: string) =>
  shell.menus.at(-1)!.find((menu) => menu.label === label)!.submenu!;
const item = (menu: string, label: string) => submenu(menu).find((entry) => entry.label === label)!;
const usable = (menu: string) =>
  submenu(menu).filter((entry) => entry.type !== 'separator' && entry.enabled);

test('the Session menu is grey until a session page is open', () => {
  expect(usable('Session')).toEqual([]);
  setSessionMenuOpen(true);
  expect(usable('Session')).toHaveLength(7);
  setSessionMenuOpen(true);
  expect(shell.menus).toHaveLength(2);

  setMainLanguage('nb');
  installAppMenu();
  expect(usable('Økt')).toHaveLength(7);

  item('Økt', 'Transkriber på nytt').click!();
  expect(shell.sent).toEqual([{ action: 'retranscribe' }]);

  setMainLanguage('en');
  setSessionMenuOpen(false);
  expect(usable('Session')).toEqual([]);
});

test('no two items answer to the same keys', () => {
  const keys = shell.menus[0]!.flatMap((menu) => menu.submenu!.map((entry) => entry.accelerator));
  expect(keys.filter(Boolean).sort()).toEqual(['CmdOrCtrl+,', 'CmdOrCtrl+Shift+R']);
  expect(submenu('View').find((entry) => entry.role === 'forceReload')!.accelerator).toBe('');
});

test.skipIf(process.platform === 'darwin')(
  'only its first button opens the web site from the About box',
  async () => {
    const help = shell.menus.at(-1)!.find(({ role }) => role === 'help')!.submenu!;
    for (const answer of [1, 0]) {
      shell.answer = answer;
      help.find(({ label }) => label === 'About Orbelo Legal')!.click!();
      await new Promise(setImmediate);
      expect(shell.opened).toHaveLength(1 - answer);
    }
    expect(shell.boxes[0]).toMatchObject({
      message: 'Orbelo Legal',
      defaultIndex: 1,
      cancelIndex: 1,
    });
    expect(shell.boxes[0]!.detail).toMatch(/^Version 1\.2\.3\nBuilt \d+ \w+ \d{4}\n\n/);
  },
);

test('the build date is English, or the text as it stands', () => {
  expect(formatBuildDate('2026-03-03T23:30:00.000Z')).toBe('3 Mar 2026');
  expect(formatBuildDate('yesterday')).toBe('yesterday');
});
