import { FabricObject, Group, util } from 'fabric';
import type { Size } from '../../offline/files/pictures';
import { Drawing, viewSize } from './drawing';

export const sizeOf = (picture: HTMLImageElement): Size => ({
  width: picture.naturalWidth,
  height: picture.naturalHeight,
});

/** Resizes the canvas, and fills it with the cropped and rotated picture. */
export function drawBackground(
  canvas: HTMLCanvasElement,
  picture: HTMLImageElement,
  { region, deg }: Drawing,
  size: Size,
): CanvasRenderingContext2D {
  const pen = Object.assign(canvas, size).getContext('2d');
  if (!pen) throw new Error('The picture cannot be drawn');
  const source = viewSize(sizeOf(picture), { region, deg: 0 });
  const [x, y] = [region.left * picture.naturalWidth, region.top * picture.naturalHeight];
  const [width, height] = deg % 180 ? [size.height, size.width] : [size.width, size.height];
  pen.save();
  pen.translate(size.width / 2, size.height / 2);
  pen.rotate((deg * Math.PI) / 180);
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(picture, x, y, source.width, source.height, -width / 2, -height / 2, width, height);
  pen.restore();
  return pen;
}

/** Rebuilds the objects of a stored drawing. If that fails, the picture opens without them. */
export async function rebuildObjects(objects: object[]): Promise<FabricObject[]> {
  try {
    const rebuilt = await util.enlivenObjects(structuredClone(objects));
    return rebuilt.filter((object) => object instanceof FabricObject);
  } catch (error) {
    console.error('Error while objects init: ', error);
    return [];
  }
}

/** Renders a picture with its drawing, as a data URL. */
export async function renderPicture(
  picture: HTMLImageElement,
  drawing: Drawing,
  size: Size,
  { type, quality }: { type: string; quality?: number },
): Promise<string> {
  const objects = await rebuildObjects(drawing.objects);
  const canvas = Object.assign(document.createElement('canvas'), { dir: 'ltr' });
  try {
    const pen = drawBackground(canvas, picture, drawing, size);
    if (type === 'image/jpeg') {
      // what is transparent would turn black
      Object.assign(pen, { globalCompositeOperation: 'destination-over', fillStyle: 'white' });
      pen.fillRect(0, 0, size.width, size.height);
      pen.globalCompositeOperation = 'source-over';
    }
    const ratio = size.width / (drawing.width || size.width);
    pen.scale(ratio, ratio);
    for (const object of objects) withoutCache(object).render(pen);
    const dataUrl = canvas.toDataURL(type, quality);
    if (!dataUrl.startsWith('data:image')) throw new Error('The picture cannot be exported');
    return dataUrl;
  } finally {
    canvas.width = 0; // a phone has little memory for canvases, and takes it back late
  }
}

/**
 * Turns off an object's cache. That is a canvas of its own, of up to 8 MB for one long stroke. It also has the
 * resolution of the screen, not that of the photo, and clips joined letters, whose width the library underestimates.
 */
export function withoutCache(object: FabricObject): FabricObject {
  object.objectCaching = false;
  if (object instanceof Group) object.forEachObject(withoutCache);
  return object;
}
