import { afterAll, beforeAll, expect, test } from 'vitest';
import { type RunningApp, startApp } from './app';

let app: RunningApp;
beforeAll(async () => {
  app = await startApp();
});
afterAll(() => app.stop());

test('the menu lies above the page, opens by key and leaves the page its own keys', async () => {
  const { window } = app;
  const bar = window.getByRole('menubar');
  await bar.waitFor();
  const { height } = (await bar.boundingBox())!;
  expect(await window.evaluate(() => document.body.getBoundingClientRect().top)).toBe(height);
  expect(await window.evaluate(() => document.documentElement.scrollHeight - innerHeight)).toBe(0);

  await window.evaluate(() => {
    const heard: string[] = [];
    addEventListener('keydown', ({ key, defaultPrevented }) => defaultPrevented || heard.push(key));
    Object.assign(globalThis, { heard });
  });
  const keys = ['Space', 'ArrowDown', 'Escape', '+', '-', '0'];
  for (const key of keys) await window.keyboard.press(key);
  await window.keyboard.press('Alt+s');
  const session = window.getByRole('menu', { name: 'Session' });
  expect(await session.getByRole('menuitem', { disabled: true }).count()).toBe(7);
  await window.keyboard.press('ArrowDown');
  await window.keyboard.press('Escape');
  expect(await session.count()).toBe(0);
  const heard = await window.evaluate(() => (globalThis as unknown as { heard: string[] }).heard);
  expect(heard).toEqual([' ', ...keys.slice(1), 'Alt']);
});

test('an editing command reaches the field that has the focus', async () => {
  const { window } = app;
  await window.evaluate(() => {
    const field = document.createElement('input');
    field.value = 'kept';
    document.body.append(field);
    field.focus();
  });
  const edit = async (command: string) => {
    await window.getByRole('menuitem', { name: 'Edit', exact: true }).click();
    await window.getByRole('menuitem', { name: command }).first().click();
  };
  const text = () => window.evaluate(() => (document.activeElement as HTMLInputElement).value);
  await edit('Select All');
  await edit('Cut');
  await expect.poll(text).toBe('');
  await edit('Paste');
  await expect.poll(text).toBe('kept');
});

test('the About box closes with Escape, and the page hears nothing of it', async () => {
  const { window } = app;
  await window.keyboard.press('Alt+h');
  await window.keyboard.press('Enter');
  const box = window.getByRole('dialog', { name: 'About Orbelo' });
  await box.getByRole('button', { name: 'OK' }).waitFor();
  // Nor does the browser, which would open a window.
  const isLeftToBrowser = await window.evaluate(() => {
    const press = { key: 'n', ctrlKey: true, bubbles: true, cancelable: true };
    return document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', press));
  });
  expect(isLeftToBrowser).toBe(false);
  await window.keyboard.press('Escape');
  await expect.poll(() => box.count()).toBe(0);
});

test('the browser shows no menu of its own and takes no drops, but in text fields', async () => {
  const { window } = app;
  const isLeftToBrowser = await window.evaluate(() => {
    const field = document.createElement('textarea');
    document.body.append(field);
    const init = { bubbles: true, cancelable: true };
    const link = new DataTransfer();
    link.setData('text/uri-list', 'https://example.org/');
    return [document.body, field].map((target) =>
      [
        new MouseEvent('contextmenu', init),
        new DragEvent('dragover', { ...init, dataTransfer: link }),
      ].map((event) => target.dispatchEvent(event)),
    );
  });
  expect(isLeftToBrowser).toEqual([
    [false, false],
    [true, true],
  ]);
});
