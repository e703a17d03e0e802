import type { MediaFile, PictureRegion, SerializedCanvas } from '../../core/media-file';
import type { Size } from '../../offline/files/pictures';
import { safeObjects } from './stored-objects';

/**
 * Everything that the user has done to a picture. The picture itself is never changed: it is cropped to `region`,
 * rotated by `deg` and then drawn on, each time that it is shown or exported.
 */
export interface Drawing extends Size {
  /** The drawn objects as the canvas library serialises them, in pixels of a canvas of this size. */
  objects: object[];
  deg: number;
  region: PictureRegion;
}

/** Centre, scale and angle of an object on the canvas. */
export interface Placement {
  left: number;
  top: number;
  scaleX: number;
  scaleY: number;
  angle: number;
}

export const WHOLE: PictureRegion = { left: 0, top: 0, right: 1, bottom: 1 };

/** Direction in which each arrow key moves an object. */
export const ARROWS: Partial<Record<string, [x: number, y: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/** Largest number of pixels of a canvas; iOS refuses more. */
const LARGEST_AREA = 16_000_000;

export const isWhole = ({ left, top, right, bottom }: PictureRegion) =>
  left <= 0 && top <= 0 && right >= 1 && bottom >= 1;

export const isBlank = ({ objects, deg, region }: Drawing) =>
  !objects.length && !deg && isWhole(region);

/** Reads a stored canvas of any form. Invalid parts are left out. */
export function drawingOf(canvas: SerializedCanvas | undefined): Drawing {
  const { objects, deg, region, width, height } = canvas ?? {};
  const list = objects && !Array.isArray(objects) && objects.objects;
  const side = (length: unknown) =>
    Number(length) >= 1 && Number(length) < 1e5 ? Number(length) : 0;
  const isSound = (from: number, to: number) => 0 <= from && from < to && to <= 1;
  return {
    objects: safeObjects(list),
    deg: normalizeAngle((Math.round(Number(deg) / 90) % 4 || 0) * 90, { allowNegative: true }),
    region:
      region && isSound(region.left, region.right) && isSound(region.top, region.bottom)
        ? region
        : WHOLE,
    width: side(width),
    height: side(height),
  };
}

export function serialize(drawing: Drawing, version: string, madeOn?: string): SerializedCanvas {
  const { objects, region, width, height } = drawing;
  return {
    version,
    objects: { version, objects },
    deg: normalizeAngle(drawing.deg, { allowNegative: true }),
    width,
    height,
    ...(!isWhole(region) && { region }),
    ...(madeOn && { madeOn }),
  };
}

/** Normalises an angle to one turn; with `allowNegative` to the range from -180 to 180. */
export function normalizeAngle(angle: number, { allowNegative = false } = {}): number {
  const turn = Math.abs(angle) >= 360 ? angle - Math.floor(angle / 360) * 360 : angle;
  return allowNegative && Math.abs(turn) > 180 ? turn - Math.sign(turn) * 360 : turn;
}

/** Calculates an object's place after its canvas was rotated by a quarter turn, clockwise for a positive `delta`. */
export function calculateCoordsPostQuadRotation(
  { left, top, angle }: Pick<Placement, 'left' | 'top' | 'angle'>,
  delta: number,
  before: Size,
) {
  const centre =
    delta > 0 ? { left: before.height - top, top: left } : { left: top, top: before.width - left };
  return { ...centre, angle: normalizeAngle(angle + delta) };
}

export function scalePlacement({ left, top, scaleX, scaleY }: Placement, ratio: number) {
  return { left: left * ratio, top: top * ratio, scaleX: scaleX * ratio, scaleY: scaleY * ratio };
}

/** Calculates the centre of a dragged object, so that it can't be lost beyond the canvas's edge. */
export function restrictObjMoveToCanvasEdge(
  { left, top, angle }: Pick<Placement, 'left' | 'top' | 'angle'>,
  { width, height }: Size,
  canvas: Size,
) {
  if (left < 0) left = angle ? -width / 4 : width / 4;
  else if (left > canvas.width) left = canvas.width - width / 2;
  if (top < 0) top = angle ? -height / 8 : height / 4;
  else if (top > canvas.height) top = canvas.height - height / 2;
  return { left, top };
}

/**
 * Calculates the region that is left of a picture after cropping it to `frame`, in fractions of the picture as it is
 * shown.
 */
export function cropRegion({ region, deg }: Drawing, frame: PictureRegion): PictureRegion {
  let cut = frame;
  for (let turn = (deg + 360) % 360; turn > 0; turn -= 90) {
    cut = { left: cut.top, top: 1 - cut.right, right: cut.bottom, bottom: 1 - cut.left };
  }
  const x = (part: number) => Math.min(1, region.left + part * (region.right - region.left));
  const y = (part: number) => Math.min(1, region.top + part * (region.bottom - region.top));
  return { left: x(cut.left), top: y(cut.top), right: x(cut.right), bottom: y(cut.bottom) };
}

/** Size of a picture after cropping and rotating, in its own pixels. */
export function viewSize(picture: Size, { region, deg }: Pick<Drawing, 'region' | 'deg'>): Size {
  const width = picture.width * (region.right - region.left);
  const height = picture.height * (region.bottom - region.top);
  return deg % 180 ? { width: height, height: width } : { width, height };
}

function scaled({ width, height }: Size, ratio: number): Size {
  const side = (length: number) => Math.max(1, Math.round(length * ratio));
  return { width: side(width), height: side(height) };
}

/** Enlarges or reduces a size until it just fits into `room`, in whole pixels. */
export function fitInto(size: Size, room: Size): Size {
  return scaled(size, Math.min(room.width / size.width, room.height / size.height));
}

/**
 * Size at which an edited picture is exported. The picture keeps its resolution, a crop is enlarged to it, and neither
 * is smaller than it was shown.
 */
export function exportSize(picture: Size, drawing: Drawing): Size {
  const view = viewSize(picture, drawing);
  const whole = viewSize(picture, { ...drawing, region: WHOLE });
  const own = Math.min(whole.width / view.width, whole.height / view.height);
  const largest = Math.sqrt(LARGEST_AREA / (view.width * view.height));
  return scaled(view, Math.min(Math.max(own, drawing.width / view.width), largest));
}

export function exportFormat({ ext, fileName }: MediaFile): { type: string; quality?: number } {
  if (ext === 'png') return { type: 'image/png' };
  const isScheme = ext === 'jpeg' && !!fileName?.includes('scheme');
  return { type: 'image/jpeg', quality: isScheme ? 0.9 : 0.92 };
}
