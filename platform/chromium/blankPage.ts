import { setTimeout as delay } from 'node:timers/promises';
import { START_PAGE_MESSAGE } from '../pageNames';
import type { ShownMessage } from '../shownDialogs';
import type { Session } from './browser';
import { bridgeScript } from './pageFiles';

const BLANK_PAGE = 'data:text/html,<title>Orbelo</title><body style="background:%230a0a0a">';

/** Shows a message in a window that has no page of ours to show it. Settles with the button's index. */
export async function askInBlankPage(session: Session, message: ShownMessage): Promise<unknown> {
  const run = async (expression: string) =>
    (await session.send('Runtime.evaluate', { expression, awaitPromise: true })).result.value;
  await session.send('Page.navigate', { url: BLANK_PAGE });
  while (!(await run('location.protocol === "data:"'))) await delay(20); // it still loads
  await run(await bridgeScript());
  return run(`${START_PAGE_MESSAGE}(${JSON.stringify(message)})`);
}
