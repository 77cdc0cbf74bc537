import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import type { Page } from 'playwright-core';
import { build, type Rolldown } from 'vite';
import type { Recording, RecordingNotices } from '../renderer/recording/useRecordingControl';
import { buildConstants } from '../scripts/buildConstants';

/** What `openRecording` puts into a page. */
export interface WithRecording {
  recording: Recording;
  notices: RecordingNotices;
}

let code: Promise<string> | null = null;

/** Gives a page of the program a recording context that tests can use by name. */
export async function openRecording(page: Page): Promise<void> {
  code ??= bundle();
  await page.evaluate(await code);
  await page.waitForFunction(() => 'recording' in globalThis);
}

async function bundle(): Promise<string> {
  const entry = fileURLToPath(new URL('../renderer/recording/testPage.tsx', import.meta.url));
  const [result] = (await build({
    configFile: false,
    logLevel: 'error',
    plugins: [react()],
    define: { ...buildConstants(), 'process.env.NODE_ENV': '"development"' },
    build: { write: false, lib: { entry, formats: ['iife'], name: 'recordingPage' } },
  })) as Rolldown.RolldownOutput[];
  return result!.output[0].code;
}
