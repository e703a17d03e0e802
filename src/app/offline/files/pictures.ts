import { dataUrlToBlobConversion } from '../../core/bytes';

/** Loads a picture, upright as its camera has noted. One from another host can be drawn and read back too. */
export async function loadPicture(address: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.crossOrigin = 'anonymous';
  // Chromium keeps each picture that it has loaded from a data URL until the page ends: 6 MB for one photo
  const objectUrl = /^data:[^,]*;base64,/.test(address)
    ? URL.createObjectURL(dataUrlToBlobConversion(address))
    : undefined;
  // not decode(): that gives up when many large photos are opened at once
  await new Promise((resolve, reject) => {
    image.onload = resolve;
    image.onerror = () => reject(new Error('The picture cannot be loaded'));
    image.src = objectUrl ?? address;
  }).finally(() => objectUrl && URL.revokeObjectURL(objectUrl));
  return image;
}

export interface Size {
  width: number;
  height: number;
}

/** Draws the middle of a picture so that it fills this size. Returns a data URL. */
export function drawPicture(
  image: HTMLImageElement,
  { width, height }: Size,
  type: string,
  quality?: number,
): string {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const pen = canvas.getContext('2d');
  if (!pen || !width || !height) throw new Error('The picture cannot be drawn');
  if (type === 'image/jpeg') {
    pen.fillStyle = 'white'; // what is transparent would turn black
    pen.fillRect(0, 0, width, height);
  }
  const scale = Math.max(width / image.naturalWidth, height / image.naturalHeight);
  const [wide, high] = [image.naturalWidth * scale, image.naturalHeight * scale];
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(image, (width - wide) / 2, (height - high) / 2, wide, high);
  const dataUrl = canvas.toDataURL(type, quality);
  canvas.width = 0; // a phone has little memory for canvases, and takes it back late
  return dataUrl;
}

const sizeOf = (image: HTMLImageElement): Size => ({
  width: image.naturalWidth,
  height: image.naturalHeight,
});

/** Scales a picture's size down until its longer side fits. Smaller pictures stay as they are. */
export function fitWithin({ width, height }: Size, largestSide: number): Size {
  const longer = Math.max(width, height, largestSide);
  const scaled = (side: number) => Math.max(1, Math.floor((side * largestSide) / longer));
  return { width: scaled(width), height: scaled(height) };
}

export async function resizeDataURL(
  dataUrl: string,
  largestSide: number,
  type = 'image/png',
): Promise<string> {
  const image = await loadPicture(dataUrl).catch((error) => {
    console.error('Error loading image: ', error);
    throw error;
  });
  return drawPicture(image, fitWithin(sizeOf(image), largestSide), type);
}

// Part of this file's interface, not used by the app's screens.

/** A picture of the server as a data URL. */
export async function getImgAsDataUrlWhenDownload(address: string): Promise<string> {
  const image = await loadPicture(address);
  const type = /png($|\?)/i.test(address) ? 'image/png' : 'image/jpeg';
  return drawPicture(image, sizeOf(image), type);
}
