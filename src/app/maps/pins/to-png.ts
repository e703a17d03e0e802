// Part of the app's interface, not used by its screens.

/**
 * Converts a picture to a PNG data URL of its own size. One that is a PNG data URL already, as every pin is, stays as
 * it is.
 */
export async function toPng(url: string): Promise<string> {
  if (url.startsWith('data:image/png')) return url;
  const image = new Image();
  image.decoding = 'async';
  image.crossOrigin = 'anonymous';
  await new Promise((resolve, reject) => {
    image.onload = resolve;
    image.onerror = (event) => reject(new Error(`Image load failed: ${event}`));
    image.src = url;
  });
  const { naturalWidth: width, naturalHeight: height } = image;
  if (!width || !height) throw new Error('Image has zero width or height');
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('Canvas context not available');
  pen.drawImage(image, 0, 0);
  return canvas.toDataURL('image/png');
}
