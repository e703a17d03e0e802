import { drawPicture, loadPicture } from '../../offline/files/pictures';

export const PICTURE_TYPES = ['image/jpeg', 'image/jpg', 'image/png'];

/** Pixels: sharp in the largest avatar, and small enough for a weak network. */
const SIDE = 512;

/** The square in the middle of a JPEG or PNG, upright and scaled down, as a data URL. Null for any other file. */
export async function avatarOf(file: File): Promise<string | null> {
  if (!PICTURE_TYPES.includes(file.type)) return null;
  const address = URL.createObjectURL(file);
  try {
    const image = await loadPicture(address);
    const side = Math.min(image.naturalWidth, image.naturalHeight, SIDE);
    return drawPicture(image, { width: side, height: side }, 'image/jpeg', 0.85);
  } catch {
    return null;
  } finally {
    URL.revokeObjectURL(address);
  }
}
