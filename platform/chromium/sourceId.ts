import { randomUUID } from 'node:crypto';
import { setTimeout as delay } from 'node:timers/promises';
import type { Page } from './page';
import { sourceIdByTitle } from './screens';

/** The browser doesn't tell which of the system's windows is whose, so it gives this one a title to find it by. */
export async function findSourceId(page: Page): Promise<string | null> {
  const mark = `orbelo-${randomUUID()}`;
  const setTitle = (title: string) =>
    page.send('Runtime.evaluate', {
      expression: `{ const before = document.title; document.title = ${JSON.stringify(title)}; before }`,
    });
  const { result } = await setTitle(mark);
  try {
    for (let tries = 0; tries < 25; tries++) {
      const sourceId = await sourceIdByTitle(mark);
      if (sourceId) return sourceId;
      await delay(20);
    }
    return null;
  } finally {
    await setTitle(result.value);
  }
}
