import { drawPicture, loadPicture } from '../../offline/files/pictures';

export const PICTURE_TYPES = ['image/jpeg', 'image/jpg', 'image/png'];

/** Pixels: sharp in the largest avatar, and small enough for a weak network. */
const SIDE = 512;

/** The square in the middle of a picture, scaled down, as a data URL. */
export async function avatarOf(address: string): Promise<string> {
  const image = await loadPicture(address);
  const side = Math.min(image.naturalWidth, image.naturalHeight, SIDE);
  return drawPicture(image, { width: side, height: side }, 'image/jpeg', 0.85);
}
