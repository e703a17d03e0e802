import { readsWhite } from '../../core/ui/colour';
import { MAX_DENSITY } from '../map-geometry';

export type Pen = CanvasRenderingContext2D;

// Pins have the same colours by day and by night, so these are not read from the style sheet.
export const INK = '#000000';
export const WHITE = '#ffffff';
export const FONT = 'Figtree, Vazirmatn, system-ui, sans-serif';

export interface PinBox {
  /** Width of the picture on a screen of ordinary density. */
  width: number;
  height: number;
  /** Factor by which the maps show the picture smaller: 2 for one of 60 pixels that is shown at 30. */
  shrunk?: number;
}

let sharedPen: Pen | null | undefined;

/**
 * Returns the canvas context on which all pins are drawn. It is in main memory, as reading each pin back from the
 * graphics chip would be slow.
 */
function getPen(): Pen | null {
  return (sharedPen ??= document
    .createElement('canvas')
    .getContext('2d', { willReadFrequently: true }));
}

/**
 * Draws a pin and returns it as a PNG data URL; an empty text where there is no canvas. The drawing is made in the CSS
 * pixels in which the pin is shown. On a dense screen the picture gets more pixels, so that it stays sharp.
 */
export function drawPin({ width, height, shrunk = 1 }: PinBox, draw: (pen: Pen) => void): string {
  const pen = getPen();
  if (!pen) return '';
  const density = Math.max(1, Math.min(Math.ceil(devicePixelRatio), MAX_DENSITY) / shrunk);
  // Setting the size also clears the canvas and resets the pen.
  pen.canvas.width = Math.ceil(width * density);
  pen.canvas.height = Math.ceil(height * density);
  pen.scale(density * shrunk, density * shrunk);
  pen.lineJoin = pen.lineCap = 'round';
  draw(pen);
  return pen.canvas.toDataURL('image/png');
}

export function measureText(text: string, font: string): number {
  const pen = getPen();
  if (!pen) return 0;
  pen.font = font;
  return pen.measureText(text).width;
}

/** Fills a shape and outlines it. A colour that the canvas can't read gives a light grey. */
export function paint(pen: Pen, shape: Path2D, fill: string, outline = INK, lineWidth = 1.5): void {
  pen.fillStyle = '#dde3d9';
  pen.fillStyle = fill;
  pen.fill(shape);
  if (!lineWidth) return;
  pen.strokeStyle = outline;
  pen.lineWidth = lineWidth;
  pen.stroke(shape);
}

export function disc(x: number, y: number, radius: number): Path2D {
  const shape = new Path2D();
  shape.arc(x, y, radius, 0, 2 * Math.PI);
  return shape;
}

/** Makes the shape of a pin: a round head around (x, y) whose sides narrow to a tip straight below it. */
export function teardrop(x: number, y: number, radius: number, tipY: number): Path2D {
  const drop = tipY - y;
  const shape = new Path2D();
  shape.moveTo(x, tipY);
  shape.bezierCurveTo(
    x - radius * 0.3,
    y + drop * 0.64,
    x - radius,
    y + drop * 0.42,
    x - radius,
    y,
  );
  shape.arc(x, y, radius, Math.PI, 0);
  shape.bezierCurveTo(x + radius, y + drop * 0.42, x + radius * 0.3, y + drop * 0.64, x, tipY);
  shape.closePath();
  return shape;
}

/** Colour in which a text is readable on that fill. */
export const inkOn = (fill: string) => (readsWhite(fill) ? WHITE : INK);

interface Lettering {
  x: number;
  y: number;
  size: number;
  /** Width in pixels above which the text is written smaller. */
  maxWidth: number;
  colour?: string;
  weight?: number;
}

/** Writes a text with its middle at (x, y). */
export function write(pen: Pen, value: unknown, lettering: Lettering): void {
  const { x, y, maxWidth, colour = INK, weight = 700 } = lettering;
  const text = String(value ?? '');
  let { size } = lettering;
  const width = measureText(text, `${weight} ${size}px ${FONT}`);
  if (width > maxWidth) {
    // Below three quarters of its size a text is condensed instead, which is easier to read.
    size = Math.floor(size * Math.max(maxWidth / width, 0.75) * 2) / 2;
    pen.font = `${weight} ${size}px ${FONT}`;
  }
  pen.fillStyle = colour;
  pen.textAlign = 'center';
  pen.fillText(text, x, y + size * 0.35, maxWidth);
}
