import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import {
  hasVirtualDisplay,
  startVirtualDisplay,
  type VirtualDisplay,
} from '../../test/virtualDisplay';
import { shortcuts } from './shortcuts';
import { openXDisplay, type XDisplay } from './x11Display';

const CONTROL = 37;
const SHIFT = 50;
const CAPS_LOCK = 66;
const R = 27;

describe.skipIf(!hasVirtualDisplay)('global shortcuts (need Xvfb)', () => {
  let server: VirtualDisplay;
  let keyboard: XDisplay;

  beforeAll(async () => {
    server = await startVirtualDisplay({ manager: false });
    vi.stubEnv('DISPLAY', server.name);
    vi.stubEnv('XDG_SESSION_TYPE', 'x11');
    keyboard = await openXDisplay();
  });
  afterAll(async () => {
    keyboard.close();
    await server.stop();
    vi.unstubAllEnvs();
  });

  async function press(...keycodes: number[]): Promise<void> {
    const fake = await keyboard.extension('xtest');
    for (const code of keycodes) fake.FakeInput!(2, code, 0, keyboard.root, 0, 0);
    for (const code of keycodes.reverse()) fake.FakeInput!(3, code, 0, keyboard.root, 0, 0);
    await keyboard.request('GetInputFocus');
  }

  test('fires with any lock key on, only once taken, and not after its release', async () => {
    const onPress = vi.fn();
    expect(await shortcuts.register('CommandOrControl+Shift+R', onPress)).toBe(true);
    await press(CONTROL, SHIFT, R);
    await vi.waitFor(() => expect(onPress).toHaveBeenCalledTimes(1));
    await press(CAPS_LOCK);
    await press(CONTROL, SHIFT, R);
    await vi.waitFor(() => expect(onPress).toHaveBeenCalledTimes(2));
    await press(CAPS_LOCK);

    const grabKey = () => keyboard.request('GrabKey', keyboard.root, 0, 5, R, 1, 1);
    await expect(grabKey()).rejects.toThrow();
    shortcuts.unregister('CommandOrControl+Shift+R');
    await vi.waitFor(grabKey);
    // now the other program holds it
    expect(await shortcuts.register('Ctrl+Shift+R', onPress)).toBe(false);
  });

  test.each(['', 'Ctrl+', 'Ctrl+Nonsense', 'Shift'])('"%s" names no key', async (text) => {
    await expect(shortcuts.register(text, () => {})).rejects.toThrow();
  });
});
