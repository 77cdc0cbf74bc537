import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { type RunningApp, startApp } from './app';
import { makeProfile } from './profile';

// The address book: people, organisations and projects, and what ties them together.

let app: RunningApp | undefined;
let userData: string;

afterEach(async () => {
  await app?.stop();
  await rm(userData, { recursive: true, force: true });
});

test('pictures are stored small: photos as squares, logos in their own shape', async () => {
  userData = await makeProfile();
  app = await startApp({ userData });
  const page = app.window;
  await page.getByRole('button', { name: 'People', exact: true }).click();
  await page.getByRole('button', { name: '+ Add person' }).click();
  await page.keyboard.type('Ada');
  await pastePicture(page, 400, 300);
  await page.getByRole('dialog').locator('img').waitFor();
  await page.keyboard.press('Enter');
  await expect.poll(() => storedPicture(page)).toEqual([256, 256]);

  await page.getByRole('button', { name: 'Organisations' }).click();
  await page.getByRole('button', { name: '+ Add organisation' }).click();
  await page.keyboard.type('Kystlinjen');
  await pastePicture(page, 2000, 1000);
  await page.getByRole('dialog').locator('img').waitFor();
  await page.keyboard.press('Enter');
  await expect.poll(() => storedPicture(page)).toEqual([512, 256]);
});

test('a relation reads from both of its ends, and a role takes the place of its verb', async () => {
  userData = await makeProfile();
  await writeDirectory({ people: ['Ada Berg'], organisations: ['Kystlinjen'] });
  app = await startApp({ userData });
  const page = app.window;
  await page.getByRole('button', { name: 'People', exact: true }).click();
  await page.getByRole('main').getByText('Ada Berg').click();
  await page.getByRole('button', { name: '+ Link…' }).click();
  await page.keyboard.type('kyst');
  await page.getByRole('dialog').getByText('Kystlinjen').waitFor();
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Link', exact: true }).click();
  await page.getByRole('button', { name: 'Kystlinjen works at', exact: true }).click();

  const employee = page.getByRole('listitem').filter({ hasText: 'Ada Berg' });
  await employee.getByText('employs').waitFor();
  await employee.hover();
  await employee.getByRole('button', { name: /^Edit relation/ }).click();
  await page.getByLabel('Role').fill('CTO');
  await page.keyboard.press('Enter');
  await employee.getByText('CTO').waitFor();
  expect(await employee.getByText('employs').count()).toBe(0);
});

/** Each record gets the number of its name as its id: p0, o0, pr0. */
async function writeDirectory(names: Record<string, string[]>): Promise<void> {
  const at = '2026-01-01T00:00:00.000Z';
  for (const [list, ofKind] of Object.entries(names)) {
    const prefix = list === 'projects' ? 'pr' : list[0];
    const records = ofKind.map((name, number) => ({
      ...{ id: `${prefix}${number}`, name, createdAt: at, updatedAt: at },
    }));
    const file = JSON.stringify({ schemaVersion: 1, [list]: records });
    await writeFile(join(userData, `${list}.json`), file);
  }
}

/** Into the field that has the focus. */
function pastePicture(page: Page, width: number, height: number): Promise<void> {
  return page.evaluate(
    async ([width, height]) => {
      const canvas = Object.assign(document.createElement('canvas'), { width, height });
      canvas.getContext('2d')?.fillRect(0, 0, 9, 9);
      const picture = await new Promise<Blob>((resolve) => canvas.toBlob((png) => resolve(png!)));
      const clipboardData = new DataTransfer();
      clipboardData.items.add(new File([picture], 'image.png', { type: 'image/png' }));
      const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
      document.activeElement?.dispatchEvent(paste);
    },
    [width, height] as const,
  );
}

/** Width and height of the one picture on the page, as it comes from the disk. */
function storedPicture(page: Page): Promise<number[]> {
  return page
    .getByRole('main')
    .locator('img')
    .evaluateAll((pictures) =>
      pictures.flatMap((picture) => {
        const { naturalWidth, naturalHeight } = picture as HTMLImageElement;
        return [naturalWidth, naturalHeight];
      }),
    );
}
