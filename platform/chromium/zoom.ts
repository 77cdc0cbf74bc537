import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { openHiddenPage, type Target } from './browser';
import type { Host } from './window';

/**
 * Sets the page zoom of one window. The debugging protocol has no command for it; an extension may,
 * so an empty one is loaded when it is first needed.
 */
export async function setPageZoom(
  host: Pick<Host, 'browser' | 'profile'>,
  windowId: number,
  factor: number,
): Promise<void> {
  extension ??= loadExtension(host);
  const { session } = await extension;
  await session.send('Runtime.evaluate', {
    expression: `chrome.tabs.query({ windowId: ${windowId} }).then(async ([{ id }]) => {
      await chrome.tabs.setZoomSettings(id, { scope: 'per-tab' });
      await chrome.tabs.setZoom(id, ${factor});
    })`,
    awaitPromise: true,
  });
}

let extension: Promise<Target> | null = null;

async function loadExtension({ browser, profile }: Pick<Host, 'browser' | 'profile'>) {
  const path = join(profile, 'orbelo-zoom');
  mkdirSync(path, { recursive: true });
  const manifest = { manifest_version: 3, name: 'Orbelo zoom', version: '1' };
  writeFileSync(join(path, 'manifest.json'), JSON.stringify(manifest));
  writeFileSync(join(path, 'page.html'), '<!doctype html>');
  const { id } = await browser.send('Extensions.loadUnpacked', { path });
  return openHiddenPage(browser, `chrome-extension://${id}/page.html`);
}
