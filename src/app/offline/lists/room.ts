/** Factor of all cache limits. A phone's database and a browser's IndexedDB both have room for many megabytes. */
const SCALE = 5;

/**
 * How many records of a kind are cached, given that kind's share. A list is written whole, so its length costs time
 * more than room. A client takes 1 kB, a lead 5, a work order 14.
 */
export const roomFor = (share: number) => share * SCALE;
