/** The town as shapes on the ground (GeoJSON), which the map styles colour. Every size is in metres. */
import { frontOf, type Point, positionOf, SETBACK, streets, town } from './town.ts';

// prettier-ignore
const millRace: Point[] = [
  [-60000, -9000], [-47000, -2500], [-36000, -5200], [-27000, -1600], [-19000, 1700], [-12500, 2600], [-8000, 1100],
  [-4400, 500], [-3000, 760], [-2000, 640], [-1300, 700], [-800, 760], [-400, 800], [0, 850], [250, 900],
  [420, 1020], [640, 1090], [900, 980], [1300, 900], [2200, 1050], [3300, 900], [4800, 1300],
  [7500, 2100], [11000, 800], [16000, 1900], [22000, 5600], [30000, 4700], [41000, 9500], [60000, 13000],
];

const parks: [name: string, middle: Point, radius: number][] = [
  ['Pavilion Green', [640, 800], 95],
  ['Chapel Common', [200, 150], 100],
  ['Alder Wood', [-1350, 1150], 300],
  ['Foundry Park', [-600, -450], 100],
  ['Hawthorn Meadow', [-210, -1070], 110],
];

/** Metres that the country around the town extends to each side. */
const REACH = 60_000;
const FIELD = 2500;

/** Positions of a grid's lines on both sides of the town, where the first two meet the roads that leave it. */
function gridLines(low: number, high: number): number[] {
  const count = Math.floor((REACH - high) / FIELD);
  const steps = Array.from({ length: count }, (_, step) => step * FIELD);
  return [...steps.map((step) => low - step).reverse(), ...steps.map((step) => high + step)];
}

/** Shapes of the country: farm roads, highways, woods and a lake, so that pins never stand on an empty map. */
function countryShapes() {
  const [eastings, northings] = [gridLines(-4200, 4600), gridLines(-3900, 3300)];
  const numbered = (kind: string, name: string, courses: Point[][]) =>
    courses.map((course, index) => line({ kind, name: `${name} ${index + 1}` }, course));
  const highways: Point[][] = [
    [
      [-REACH, -21_000],
      [-14_000, -6400],
      [-4200, -3900],
      [4600, -3900],
      [17_000, -7600],
      [REACH, -15_000],
    ],
    [
      [9000, -REACH],
      [6000, -19_000],
      [4600, -3900],
      [4600, 3300],
      [1000, 15_000],
      [-6000, REACH],
    ],
  ];
  const woods = eastings.flatMap((east, column) =>
    northings.flatMap((north, row) => {
      const salt = (column * 37 + row * 61) % 23;
      const isFree = Math.abs(east) > 6000 || Math.abs(north) > 6000;
      const middle: Point = [east + 900 + salt * 30, north + 1300 - salt * 25];
      return isFree && salt < 4 ? [patch({ kind: 'park' }, blob(middle, 500 + salt * 170))] : [];
    }),
  );
  return [
    ...woods,
    patch({ kind: 'lake' }, blob([-21_500, 13_500], 5200)),
    ...numbered(
      'rural',
      'Sideroad',
      eastings.map((east) => [
        [east, -REACH],
        [east, REACH],
      ]),
    ),
    ...numbered(
      'rural',
      'Line',
      northings.map((north) => [
        [-REACH, north],
        [REACH, north],
      ]),
    ),
    ...numbered('highway', 'Highway', highways),
  ];
}

/** A house with its garden. */
interface Lot {
  number: number;
  /** The point that lies so many metres along the street and away from it, from the front door. */
  at(along: number, away: number): Point;
}

const LOT_WIDTH = 26;

const apart = (a: Point, b: Point) => Math.hypot(a[0] - b[0], a[1] - b[1]);

function distanceTo(course: Point[], point: Point): number {
  const distances = course.slice(1).map(([x, y], index) => {
    const [east, north] = course[index]!;
    const [dx, dy] = [x - east, y - north];
    const along = ((point[0] - east) * dx + (point[1] - north) * dy) / (dx * dx + dy * dy);
    const share = Math.min(1, Math.max(0, along));
    return apart(point, [east + dx * share, north + dy * share]);
  });
  return Math.min(...distances);
}

/** Lists the houses at the addresses, and between them as many others as there is room for in the town. */
export function lotsOf(addresses: string[]): Lot[] {
  const known = new Set(addresses);
  const [lots, others]: Lot[][] = [[], []];
  for (const street of streets) {
    for (let number = 1; number <= street.lastNumber; number++) {
      const isKnown = known.has(`${number} ${street.name}`);
      if (!isKnown && street.kind === 'rural') continue;
      const [door, [east, north]] = frontOf(street, number);
      const at = (along: number, away: number): Point => [
        door[0] + east * away + north * along,
        door[1] + north * away - east * along,
      ];
      (isKnown ? lots : others).push({ number, at });
    }
  }
  const middles = lots.map(({ at }) => at(0, 8));
  for (const lot of others) {
    const middle = lot.at(0, 8);
    if (middles.findLast((other) => apart(other, middle) < LOT_WIDTH + 2)) continue;
    if (streets.some(({ course }) => distanceTo(course, middle) < SETBACK + 7)) continue;
    if (distanceTo(millRace, middle) < 45) continue;
    lots.push(lot);
    middles.push(middle);
  }
  return lots;
}

function coordinatesOf(point: Point): number[] {
  const { lat, lng } = positionOf(point);
  return [lng, lat];
}

const feature = (properties: object, type: string, coordinates: unknown) => ({
  type: 'Feature',
  properties,
  geometry: { type, coordinates },
});
const spot = (properties: object, at: Point) => feature(properties, 'Point', coordinatesOf(at));
const line = (properties: object, course: Point[]) =>
  feature(properties, 'LineString', course.map(coordinatesOf));
const patch = (properties: object, corners: Point[]) =>
  feature(properties, 'Polygon', [[...corners, corners[0]!].map(coordinatesOf)]);

/** Makes a rectangle of a lot: from and to along the street, and from and to away from it. */
function part(properties: object, { at }: Lot, [left, right, front, back]: number[]) {
  return patch(properties, [at(left, front), at(right, front), at(right, back), at(left, back)]);
}

function aroundOf([east, north]: Point, radius: number, angle: number): Point {
  return [east + radius * Math.cos(angle), north + radius * Math.sin(angle)];
}

/** Makes an uneven round patch. */
function blob(middle: Point, radius: number): Point[] {
  return Array.from({ length: 36 }, (_, step) => {
    const angle = (step * Math.PI) / 18;
    return aroundOf(middle, radius * (1 + 0.08 * Math.sin(3 * angle + radius)), angle);
  });
}

/** The shapes of the road map. A house is 12 by 9 metres. */
export function townShapes(lots: Lot[]) {
  const features = [
    spot({ kind: 'town', name: town.name }, [0, 150]),
    line({ kind: 'water', name: 'Mill Race' }, millRace),
    ...streets.map(({ name, kind, course }) => line({ kind, name }, course)),
    ...countryShapes(),
    ...parks.flatMap(([name, middle, radius]) => [
      patch({ kind: 'park' }, blob(middle, radius)),
      spot({ kind: 'park-name', name }, middle),
    ]),
    ...lots.flatMap((lot) => [
      part({ kind: 'house', tone: lot.number % 3 }, lot, [-6, 6, 0, 9]),
      spot({ kind: 'number', name: String(lot.number) }, lot.at(0, 4.5)),
    ]),
  ];
  return { type: 'FeatureCollection', features };
}

/** The shapes that only the satellite picture shows. A lawn is 26 by 40 metres. */
export function gardenShapes(lots: Lot[]) {
  const crown = (at: Point, salt: number) =>
    spot({ kind: 'crown', radius: 2.5 + (salt % 4), tone: salt % 3 }, at);
  const features = [
    ...lots.flatMap((lot) => {
      const { number, at } = lot;
      return [
        part({ kind: 'lawn', tone: (number >> 1) % 3 }, lot, [
          -LOT_WIDTH / 2,
          LOT_WIDTH / 2,
          -8,
          32,
        ]),
        part({ kind: 'drive' }, lot, [6.5, 9.5, -SETBACK, 7]),
        part({ kind: 'shade' }, lot, [-6, 6, 4.5, 9]),
        crown(at((number % 15) - 7, 18 + (number % 9)), number * 7),
        ...(number % 5 < 2 ? [crown(at(-9, -4), number * 4)] : []),
      ];
    }),
    ...parks.flatMap(([, middle, radius]) => {
      const count = Math.round(radius ** 2 / 150);
      return Array.from({ length: count }, (_, index) =>
        crown(aroundOf(middle, radius * 0.85 * Math.sqrt(index / count), index * 2.4), index),
      );
    }),
  ];
  return { type: 'FeatureCollection', features };
}
