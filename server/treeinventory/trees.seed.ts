/** The trees that a new company starts with. */
import { at, now } from '../core/clock.ts';
import type { Store } from '../core/store.ts';
import { addLines } from '../estimates/lines.changes.ts';
import { estimates } from '../estimates/tables.ts';
import { clients } from '../clients/tables.ts';
import { leads } from '../leads/tables.ts';
import { acting, addPhoto, type Colour, daysAgo, olivia, png } from '../seeding.ts';
import type { TreePriority } from './records.ts';
import { type StoredTree, treeProjects } from './tables.ts';
import { saveTree, setOverlay, treeLine } from './trees.changes.ts';

/** A tree, with its distance from the house in metres. */
type Entry = [
  north: number,
  east: number,
  species: number,
  priority: TreePriority,
  size: string,
  cost: number,
  stump: number,
  workTypes: number[],
  remark?: string,
];

// prettier-ignore
const grounds: { client: number; name: string; hasOverlay?: boolean; trees: Entry[] }[] = [
  { client: 10026, name: 'Heritage oaks', hasOverlay: true, trees: [
    [14, -12, 2, 'high', '82 cm', 1450, 0, [2, 6], 'Cavity at 4 m: have it looked at every spring.'],
    [18, 6, 2, 'medium', '74 cm', 640, 0, [1, 3]],
    [6, 16, 1, 'medium', '46 cm', 380, 0, [1]],
    [-9, 15, 6, 'high', '24 cm', 290, 85, [4, 5], 'Birch borer.'],
    [-14, -2, 5, 'low', '18 cm', 120, 0, [1], 'Hedge of nine, counted as one.'],
    [-6, -15, 0, 'low', '', 90, 0, [], 'Species to be found out in leaf.'],
  ] },
  { client: 10030, name: 'Ninth fairway', trees: [
    [30, -22, 3, 'low', '51 cm', 260, 0, [3]],
    [34, -8, 3, 'medium', '58 cm', 420, 0, [2]],
    [28, 9, 4, 'high', '39 cm', 510, 140, [4, 5], 'Leans over the path.'],
    [20, 24, 10, 'medium', '66 cm', 730, 0, [1, 6]],
    [2, 30, 10, 'high', '71 cm', 980, 210, [4, 5]],
    [-18, 26, 8, 'low', '33 cm', 180, 0, [1]],
    [-27, 4, 11, 'medium', '44 cm', 350, 0, [8], 'Spider mites last summer.'],
    [-22, -19, 12, 'low', '21 cm', 140, 0, [1, 7]],
  ] },
];

/**
 * Degrees per metre. A degree of latitude is about 111.2 km everywhere, but one of longitude
 * shrinks towards the poles; 79.5 km fits places near 44 degrees north or south. A tree 14 m north
 * of the house thus lies 14 / 111,200 = 0.000126 degrees further north.
 */
const METRE = { lat: 1 / 111_200, lng: 1 / 79_500 };

/** Draws a picture of the grounds: lawn, house and drive. */
function drawSurvey(): Buffer {
  const house = (x: number, y: number) => x > 130 && x < 190 && y > 100 && y < 145;
  // Starts at y = 145, the first row below the house, so the two touch without overlapping.
  const drive = (x: number, y: number) => y >= 145 && x > 150 && x < 168;
  // The first match decides the colour, so the order matters: the frame covers the lower end of
  // the drive, and lawn is whatever remains.
  return png(320, 240, (x, y): Colour => {
    // A frame three pixels wide: x from 0 to 2 and 317 to 319, y from 0 to 2 and 237 to 239.
    if (x % 320 < 3 || x > 316 || y < 3 || y > 236) return [60, 60, 60];
    if (house(x, y)) return [190, 120, 96];
    if (drive(x, y)) return [196, 192, 184];
    // Shifting by 4 divides by 16, which makes a chequered lawn of 16-pixel squares. Pixel (20,
    // 40) is in column 1 and row 2; one is odd and the other even, so it gets the second green.
    return (x >> 4) % 2 === (y >> 4) % 2 ? [164, 196, 132] : [156, 190, 124];
  });
}

/**
 * Clients must be in the store already, and so must the leads and estimates if trees are to reach
 * an estimate.
 */
export function seedTrees(store: Store): void {
  const actor = acting(store, olivia);
  for (const [index, { client, name, hasOverlay, trees }] of grounds.entries()) {
    const { place } = store.need(clients, client);
    // The first project is set 30 days back and the second 30 - 9 = 21.
    at(daysAgo(30 - index * 9, index), () => {
      const project = store.add(treeProjects, { client, name, place, created: now() });
      if (hasOverlay) setOverlay(actor, project, { name: 'survey.png', bytes: drawSurvey() });
      // Trees are numbered from 1 in the order of the list, which keeps the numbers unique as
      // saveTree demands.
      const added = trees.map((entry, place_) =>
        addTree(store, project.id, place, entry, place_ + 1),
      );
      // Gives the first tree a photo, so every entry of `grounds` needs at least one tree.
      addPhoto(actor, { kind: 'tree', id: added[0]!.id }, client, 'crown');
      if (hasOverlay) estimateTrees(store, client, added.slice(0, 2));
    });
  }
}

/**
 * Turns metres from the house into coordinates and saves through saveTree, so seeded trees obey
 * the same rule on numbers as those that users send.
 */
const addTree = (
  store: Store,
  project: number,
  place: { lat: number; lng: number },
  [north, east, species, priority, size, cost, stumpCost, workTypes, remark = '']: Entry,
  number: number,
) =>
  saveTree(store, {
    project,
    number: String(number),
    lat: place.lat + north * METRE.lat,
    lng: place.lng + east * METRE.lng,
    species,
    priority,
    size,
    cost,
    stumpCost,
    workTypes,
    remark,
  });

/** Adds trees to the client's latest estimate. */
function estimateTrees(store: Store, client: number, trees: StoredTree[]): void {
  const own = store.list(leads, { client }).map(({ id }) => id);
  // Takes the last match in the order in which the store lists estimates; dates are not compared.
  const estimate = store.list(estimates).findLast(({ lead }) => own.includes(lead));
  const lines = trees.map((tree) => treeLine(store, tree));
  // A client without an estimate is passed over silently.
  if (estimate) addLines(acting(store, olivia), estimate.id, client, lines);
}

/** Adds a project with many trees, in rows around the client's house. */
export function addManyTrees(store: Store, client: number, count: number): void {
  const { place } = store.need(clients, client);
  const project = store.add(treeProjects, { client, name: 'Forest', place, created: now() });
  const priorities = ['low', 'medium', 'high'] as const;
  for (let index = 0; index < count; index++) {
    // Rows hold 40 trees, 5 m apart. Index 45 is row 1, column 5: 5 m north and 5 * 5 - 100 = -75,
    // so 75 m west.
    const [row, column] = [Math.floor(index / 40), index % 40];
    // Runs from 0 to 12, which covers the twelve species of the catalogue and 0 for none.
    const species = index % 13;
    const priority = priorities[index % 3]!;
    const entry: Entry = [row * 5, column * 5 - 100, species, priority, '', 100, 0, [1]];
    addTree(store, project.id, place, entry, index + 1);
  }
}
