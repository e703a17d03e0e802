/*
 * Checks the calculations on a drawing with plain numbers, without a canvas or a browser picture:
 * reading and storing, turning, cropping, limiting a drag, and the size and format of an export.
 */
import type { MediaFile, SerializedCanvas } from '../../core/media-file';
import {
  calculateCoordsPostQuadRotation,
  cropRegion,
  Drawing,
  drawingOf,
  exportFormat,
  exportSize,
  isBlank,
  restrictObjMoveToCanvasEdge,
  serialize,
} from './drawing';

/**
 * The sides differ, so that a calculation which mixes up width and height fails.
 */
const CANVAS = { width: 400, height: 300 };
const drawing = (changes: Partial<Drawing>): Drawing => ({ ...drawingOf(CANVAS), ...changes });
const region = (left: number, top: number, right: number, bottom: number) => ({
  ...{ left, top, right, bottom },
});

describe('a drawing', () => {
  it.each<unknown>([
    undefined,
    {},
    { version: '', objects: [] },
    { objects: { objects: 'broken' }, deg: null },
    { objects: null, deg: 360, region: region(0.5, 0, 0.5, 1) },
    { deg: NaN, region: {} },
    { deg: Infinity },
  ])('is blank when it was stored as %j', (stored) => {
    // 360 counts as no turn, and a region from 0.5 to 0.5 has no width, so the whole picture is
    // used.
    expect(isBlank(drawingOf(stored as SerializedCanvas))).toBe(true);
  });

  it.each([
    [-270, 90],
    [270, -90],
    [180, 180],
    [-450, -90],
  ])('turned by %i is stored as turned by %i, and comes back with its crop', (deg, stored) => {
    const made = drawing({ deg, objects: [{ type: 'Rect' }], region: region(0, 0.25, 0.5, 1) });
    // The trip through JSON leaves just what can be stored as text.
    const canvas = JSON.parse(JSON.stringify(serialize(made, '7')));
    expect(drawingOf(canvas)).toEqual({ ...made, deg: stored });
  });

  it.each([
    [90, { left: 250, top: 100, angle: 100 }],
    [-90, { left: 50, top: 300, angle: -80 }],
  ])('carries an object along with a turn by %i', (delta, placed) => {
    const object = { left: 100, top: 50, angle: 10 };
    // For 90, `left` is 300 - 50 and `top` is the old `left`.
    expect(calculateCoordsPostQuadRotation(object, delta, CANVAS)).toEqual(placed);
  });

  it.each([
    [0, region(0.5, 0, 0.75, 0.25)],
    [90, region(0.5, 0.5, 0.625, 1)],
    [-180, region(0.75, 0.75, 1, 1)],
    [-90, region(0.875, 0, 1, 0.5)],
  ])('turned by %i and cropped a second time keeps the corner that was shown', (deg, left) => {
    const rightHalf = drawing({ deg, region: region(0.5, 0, 1, 1) });
    // At 90, the frame turned back is 0 to 0.25 across and 0.5 to 1 down; within the right half,
    // across becomes 0.5 to 0.625.
    expect(cropRegion(rightHalf, region(0, 0, 0.5, 0.25))).toEqual(left);
  });

  it.each([
    [{ left: -1, top: -1, angle: 0 }, [20, 10]],
    [{ left: -1, top: -1, angle: 45 }, [-20, -5]],
    [{ left: 401, top: 301, angle: 0 }, [360, 280]],
    [{ left: 0, top: 300, angle: 0 }, [0, 300]],
  ])('keeps an object dragged to %j within reach', (object, [left, top]) => {
    const size = { width: 80, height: 40 };
    // Rotated objects may go past the edge: -80 / 4 and -40 / 8. A centre exactly on the edge
    // stays.
    expect(restrictObjMoveToCanvasEdge(object, size, CANVAS)).toEqual({ left, top });
  });

  it.each<[number[], Partial<Drawing>, number[]]>([
    [[4000, 3000], {}, [4000, 3000]],
    [[4000, 3000], { deg: 90 }, [3000, 4000]],
    [[4000, 3000], { region: region(0, 0, 0.25, 0.5) }, [2000, 3000]],
    [[200, 150], {}, [400, 300]],
    [[8000, 8000], {}, [4000, 4000]],
  ])('on %j pixels with %j is exported at %j', ([width, height], changes, size) => {
    // The crop measures 1000 by 1500 and is doubled, as its height reaches 3000 first. The last
    // case is halved to 16 million pixels.
    expect(Object.values(exportSize({ width, height }, drawing(changes)))).toEqual(size);
  });

  it.each([
    ['7_scheme.png', 'image/png', undefined],
    ['7_scheme.jpeg', 'image/jpeg', 0.9],
    ['7_scheme.jpg', 'image/jpeg', 0.92],
  ])('on %s is exported as %s', (fileName, type, quality) => {
    const file = { fileName, ext: fileName.split('.')[1] } as MediaFile;
    // `toEqual` ignores undefined properties, so PNG passes without a `quality`.
    expect(exportFormat(file)).toEqual({ type, quality });
  });
});
