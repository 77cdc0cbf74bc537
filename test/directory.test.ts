import { rm } from 'node:fs/promises';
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
