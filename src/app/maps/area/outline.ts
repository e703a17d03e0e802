import { area } from '@turf/area';
import type { LatLng } from '../map-marker';

const METRES_PER_FOOT = 0.3048;

/**
 * Whether areas are measured in square feet, which companies write in two ways. Every other unit means square metres.
 */
export const isImperial = (unit: string | undefined): boolean =>
  unit === 'sq.ft' || unit === 'sq.f';

/** Direction in which the path from `a` over `b` turns to reach `c`: 1, -1, or 0 when it goes straight on. */
function turn(a: LatLng, b: LatLng, c: LatLng): number {
  return Math.sign((b.lng - a.lng) * (c.lat - a.lat) - (b.lat - a.lat) * (c.lng - a.lng));
}

/** Whether two sides of an outline cross, including the one from the last corner back to the first. */
export function crossesItself(corners: readonly LatLng[]): boolean {
  const sides = corners.map((from, index) => [from, corners[(index + 1) % corners.length]]);
  return sides.some(([a, b], index) =>
    sides
      .slice(index + 2)
      .some(([c, d]) => turn(a, b, c) * turn(a, b, d) < 0 && turn(c, d, a) * turn(c, d, b) < 0),
  );
}

/**
 * Area of an outline in square feet or metres. It is 0 unless the outline is closed: three or more corners whose sides
 * don't cross.
 */
export function areaOf(corners: readonly LatLng[], inFeet: boolean): number {
  if (corners.length < 3 || crossesItself(corners)) return 0;
  const ring = [...corners, corners[0]].map(({ lat, lng }) => [lng, lat]);
  const metres = area({ type: 'Polygon', coordinates: [ring] });
  return inFeet ? metres / METRES_PER_FOOT ** 2 : metres;
}
