import type { Pen } from './pin-canvas';

/** SVG paths from the icon sprite, in a box of 24 by 24. */
const SYMBOLS = {
  phone:
    'M13.832 16.568a1 1 0 0 0 1.213-.303l.355-.465A2 2 0 0 1 17 15h3a2 2 0 0 1 2 2v3a2 2 0 0 1-2 2A18 18 0 0 1 2 4a2 2 0 0 1 2-2h3a2 2 0 0 1 2 2v3a2 2 0 0 1-.8 1.6l-.468.351a1 1 0 0 0-.292 1.233 14 14 0 0 0 6.392 6.384',
  star: 'M12 2l3.1 6.3 6.9 1-5 4.9 1.2 6.8-6.2-3.2L5.8 21 7 14.2 2 9.3l6.9-1z',
  priority: 'M18 11l-6-6-6 6M18 19l-6-6-6 6',
  flame:
    'M12 3q1 4 4 6.5t3 5.5a1 1 0 0 1-14 0 5 5 0 0 1 1-3 1 1 0 0 0 5 0c0-2-1.5-3-1.5-5q0-2 2.5-4',
  home: 'M15 21v-8a1 1 0 0 0-1-1h-4a1 1 0 0 0-1 1v8M3 10a2 2 0 0 1 .709-1.528l7-6a2 2 0 0 1 2.582 0l7 6A2 2 0 0 1 21 10v9a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2z',
};

interface Placing {
  x: number;
  y: number;
  size: number;
  fill?: string;
  stroke?: string;
  /** Width of the line in the units of the symbol's own box. */
  lineWidth?: number;
}

/** Draws a symbol with its middle at (x, y). */
export function drawSymbol(pen: Pen, name: keyof typeof SYMBOLS, placing: Placing): void {
  const { x, y, size, fill, stroke, lineWidth = 2.25 } = placing;
  const shape = new Path2D(SYMBOLS[name]);
  pen.save();
  pen.translate(x - size / 2, y - size / 2);
  pen.scale(size / 24, size / 24);
  if (fill) {
    pen.fillStyle = fill;
    pen.fill(shape);
  }
  if (stroke) {
    pen.strokeStyle = stroke;
    pen.lineWidth = lineWidth;
    pen.stroke(shape);
  }
  pen.restore();
}
