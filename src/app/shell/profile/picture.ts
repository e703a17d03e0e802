export const PICTURE_TYPES = ['image/jpeg', 'image/jpg', 'image/png'];

/** Pixels: sharp in the largest avatar, and small enough for a weak network. */
const SIDE = 512;

/** The square in the middle of a JPEG or PNG, upright and scaled down, as a data URL. Null for any other file. */
export async function avatarOf(file: File): Promise<string | null> {
  if (!PICTURE_TYPES.includes(file.type)) return null;
  const image = new Image(); // it turns the picture as the camera has noted
  image.src = URL.createObjectURL(file);
  try {
    await image.decode();
    const { naturalWidth: width, naturalHeight: height } = image;
    const crop = Math.min(width, height);
    const side = Math.min(crop, SIDE);
    const canvas = Object.assign(document.createElement('canvas'), { width: side, height: side });
    const pen = canvas.getContext('2d')!;
    pen.fillStyle = 'white'; // what is transparent would turn black
    pen.fillRect(0, 0, side, side);
    pen.imageSmoothingQuality = 'high';
    pen.drawImage(image, (width - crop) / 2, (height - crop) / 2, crop, crop, 0, 0, side, side);
    return canvas.toDataURL('image/jpeg', 0.85);
  } catch {
    return null;
  } finally {
    URL.revokeObjectURL(image.src);
  }
}
