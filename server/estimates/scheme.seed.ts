/** The property schemes of the seed, one as drawn in the app and one as drawn in the web version. */
import type { Body } from '../core/domain.ts';
import { type Colour, png } from '../seeding.ts';

const [width, height] = [390, 520];

/** Draws a property from above: a house with its drive, and trees on the lawn. With `isDrawnOn`, the oak is circled. */
function property(isDrawnOn: boolean): string {
  const trees = [
    [90, 110, 46],
    [300, 400, 58],
    [110, 430, 34],
    [330, 90, 28],
  ] as const;
  const picture = png(width, height, (x, y): Colour => {
    const fromOak = Math.hypot(x - 300, y - 400);
    if (isDrawnOn && Math.abs(fromOak - 72) < 4) return [229, 57, 53];
    const crown = trees.find(([left, top, size]) => Math.hypot(x - left, y - top) < size);
    if (crown) return [52, 96 + ((x * 7 + y * 13) % 18), 54];
    if (x > 130 && x < 290 && y > 170 && y < 310) return x < 210 ? [142, 82, 70] : [118, 66, 58];
    if (x > 185 && x < 235 && y >= 310) return [172, 170, 164];
    return [122, 158, 88];
  });
  return `data:image/png;base64,${picture.toString('base64')}`;
}

const ring = {
  type: 'Circle',
  version: '7.4.0',
  originX: 'center',
  originY: 'center',
  left: 300,
  top: 400,
  radius: 72,
  fill: '',
  stroke: '#e53935',
  strokeWidth: 8,
};
const drawing = {
  version: '7.4.0',
  objects: { version: '7.4.0', objects: [ring] },
  width,
  height,
  deg: 0,
};

let pictures: { original: string; result: string } | undefined;

/** A scheme as the app sends it when it was drawn offline. */
export const drawnScheme = (): Body => ({
  ...(pictures ??= { original: property(false), result: property(true) }),
  elements: JSON.stringify(drawing),
});

/** A scheme that was drawn in the web version, which the app can't change. */
export const schemeOfWeb = (): Body => ({ ...drawnScheme(), elements: '{"html":"<svg></svg>"}' });
