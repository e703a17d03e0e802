/**
 * Fernhollow, the invented town in which the development company works. Its streets serve the
 * seed's addresses, the geocoder, the place search and the drawn map, so that pins lie on streets.
 */

export const town = {
  name: 'Fernhollow',
  state: 'ON',
  region: 'Ontario',
  country: 'Canada',
  countryCode: 'CA',
};

export interface Position {
  lat: number;
  lng: number;
}

/** A point in metres east and north of the crossing of Main Street and Chapel Street. */
export type Point = [east: number, north: number];

export interface Street {
  name: string;
  kind: 'main' | 'local' | 'rural';
  /**
   * Highest house number. The numbers run from 1 at the start of the course to this one at its end, the odd ones on the
   * left.
   */
  lastNumber: number;
  /** Post codes of the street, each for an equal share of the house numbers. */
  postCodes: string[];
  course: Point[];
}

export interface House extends Position {
  number: number;
  street: string;
  /** House number and street, such as "12 Millrace Road". */
  address: string;
  city: string;
  state: string;
  zip: string;
  country: string;
}

// A grid south of the mill race, crescents on its edges, and roads that leave for the farms.
// Every street starts on another one.
// prettier-ignore
const plan: [string, Street['kind'], number, string, ...Point[]][] = [
  ['Main Street', 'main', 1200, '1A1 1A2 1A3', [-1600, -60], [-800, 0], [800, 0], [1700, 90]],
  ['Chapel Street', 'main', 1100, '1B1 1B2 1B3', [0, -1500], [0, 700], [80, 1500]],
  ['Millrace Road', 'main', 480, '2H4 2H5', [-400, 650], [0, 700], [400, 680], [800, 600], [1300, 720]],
  ['Station Road', 'main', 640, '1C1 1C2', [-800, -900], [-800, 600]],
  ['Ropewalk Avenue', 'main', 620, '1E1 1E2', [800, -900], [800, 600]],
  ['Orchard Street', 'main', 700, '1G1 1G2', [-800, -900], [800, -900]],
  ['Weir Street', 'local', 120, '2H1', [-800, 600], [-400, 650]],
  ['Maple Avenue', 'local', 520, '2A1 2A2', [-800, 300], [800, 300]],
  ['Elm Street', 'local', 520, '2B1 2B2', [-800, -300], [800, -300]],
  ['Birch Avenue', 'local', 520, '2C1 2C2', [-800, -600], [800, -600]],
  ['Foundry Street', 'local', 500, '2E1 2E2', [-400, -900], [-400, 650]],
  ['School Street', 'local', 500, '2G1 2G2', [400, -900], [400, 680]],
  ['Market Lane', 'local', 60, '2J1', [-200, 0], [-200, 300]],
  ["Cooper's Lane", 'local', 60, '2J2', [200, 0], [200, -300]],
  ['Pavilion Way', 'local', 40, '2K1', [400, 680], [430, 860], [560, 960], [700, 940]],
  ['Nursery Lane', 'local', 48, '1K7', [1300, 720], [1340, 480], [1480, 340]],
  ['Larkspur Crescent', 'local', 180, '3A1', [800, -300], [1100, -280], [1240, -370], [1240, -530], [1100, -620], [800, -600]],
  ['Tamarack Court', 'local', 36, '3A2', [1240, -450], [1420, -440], [1500, -500]],
  ['Heron Crescent', 'local', 160, '3B1', [-800, -300], [-1080, -290], [-1200, -380], [-1200, -520], [-1080, -610], [-800, -600]],
  ['Willow Bend', 'local', 140, '3C1', [-800, 300], [-1050, 340], [-1220, 220], [-1200, -30]],
  ['Hawthorn Drive', 'local', 260, '3E1', [-400, -900], [-420, -1150], [-250, -1250], [250, -1250], [420, -1150], [400, -900]],
  ['Cedar Ridge Drive', 'local', 220, '3G1', [40, 1100], [-260, 1140], [-520, 1080], [-760, 1200]],
  ['Quarry Hill Road', 'rural', 900, '4A1 4A2', [80, 1500], [420, 1900], [520, 2600], [1100, 3300]],
  ['Old Ferry Road', 'rural', 2600, '4B1 4B2', [1700, 90], [2500, 380], [3400, 300], [4600, 900]],
  ['Sugarbush Line', 'rural', 1800, '4C1 4C2', [-1600, -60], [-2600, -240], [-4200, -200]],
  ['Concession Road', 'rural', 2000, '4E1 4E2', [0, -1500], [-120, -2400], [200, -3900]],
];

export const streets: Street[] = plan.map(([name, kind, lastNumber, postCodes, ...course]) => ({
  name,
  kind,
  lastNumber,
  postCodes: postCodes.split(' ').map((code) => `L9F ${code}`),
  course,
}));

/** Metres from the middle of the street to a front door. */
export const SETBACK = 14;
const METRES_PER_DEGREE = 111_320;

/** Finds a house's front door, and a step of one metre from it away from the street. */
export function frontOf(
  { course, lastNumber }: Street,
  number: number,
): [door: Point, away: Point] {
  const stretches = course.slice(1).map(([x, y], index) => {
    const [east, north] = course[index]!;
    return { east, north, dx: x - east, dy: y - north, length: Math.hypot(x - east, y - north) };
  });
  let way = (stretches.reduce((sum, { length }) => sum + length, 0) * number) / (lastNumber + 1);
  const { east, north, dx, dy, length } = stretches.find(({ length }) => (way -= length) < 0)!;
  const [along, left] = [1 + way / length, (number % 2 ? 1 : -1) / length];
  const away: Point = [-dy * left, dx * left];
  return [[east + dx * along + away[0] * SETBACK, north + dy * along + away[1] * SETBACK], away];
}

const doorOf = (street: Street, number: number) => frontOf(street, number)[0];

// The office, 12 Millrace Road, ties the plan to the globe.
const office: Position = { lat: 44.352, lng: -79.547 };
const officeDoor = doorOf(streetNamed('Millrace Road'), 12);
const metresPerDegreeEast = METRES_PER_DEGREE * Math.cos((office.lat * Math.PI) / 180);

export function positionOf([east, north]: Point): Position {
  const round = (degrees: number) => Number(degrees.toFixed(6));
  return {
    lat: round(office.lat + (north - officeDoor[1]) / METRES_PER_DEGREE),
    lng: round(office.lng + (east - officeDoor[0]) / metresPerDegreeEast),
  };
}

/** Straight distance in metres; exact enough in and around the town. */
export function distance(from: Position, to: Position): number {
  return Math.hypot(
    (to.lat - from.lat) * METRES_PER_DEGREE,
    (to.lng - from.lng) * metresPerDegreeEast,
  );
}

function streetNamed(name: string): Street {
  const street = streets.find((one) => one.name === name);
  if (!street) throw new Error(`${town.name} has no ${name}`);
  return street;
}

/** Finds a house: `house(61, 'Larkspur Crescent')`. Throws for a house that the town doesn't have. */
export function house(number: number, streetName: string): House {
  const street = streetNamed(streetName);
  const { name, lastNumber, postCodes } = street;
  if (!Number.isInteger(number) || number < 1 || number > lastNumber)
    throw new Error(`${name} has the numbers 1 to ${lastNumber}, not ${number}`);
  return {
    number,
    street: name,
    address: `${number} ${name}`,
    city: town.name,
    state: town.state,
    zip: postCodes[Math.floor(((number - 1) * postCodes.length) / lastNumber)]!,
    country: town.country,
    ...positionOf(doorOf(street, number)),
  };
}
