import { answerMain } from './main';
import { whenPageHasBody } from './surface';

/** Windows can't be transparent, so a picture of what lay behind this one is put under its page. */
export function showBackdropForMain(): void {
  answerMain('window:backdrop', async (jpeg: ArrayBuffer) => {
    const picture = await createImageBitmap(new Blob([jpeg]));
    const canvas = document.createElement('canvas');
    Object.assign(canvas, { width: picture.width, height: picture.height });
    // Pixel for pixel, also where the window turned out a little smaller.
    const width = picture.width / devicePixelRatio;
    canvas.style.cssText = `position: fixed; top: 0; left: 0; z-index: -1; width: ${width}px`;
    canvas.getContext('2d')!.drawImage(picture, 0, 0);
    whenPageHasBody(() => document.body.prepend(canvas));
  });
}
