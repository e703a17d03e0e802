import { drawPicture, loadPicture } from '../../offline/files/pictures';

export const PICTURE_TYPES = ['image/jpeg', 'image/jpg', 'image/png'];

/** Side length of the profile picture in pixels: sharp in the largest avatar, and small enough for a slow network. */
const SIDE = 512;

/** Cuts a square from the middle of a picture, scales it down, and returns it as a data URL. */
export async function avatarOf(address: string): Promise<string> {
  const image = await loadPicture(address);
  const side = Math.min(image.naturalWidth, image.naturalHeight, SIDE);
  return drawPicture(image, { width: side, height: side }, 'image/jpeg', 0.85);
}
