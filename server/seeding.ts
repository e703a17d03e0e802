/** What the seeds of the company's records share. */
import { crc32, deflateSync } from 'node:zlib';
import { addDays, now, today } from './core/clock.ts';
import { type Actor, existing } from './core/domain.ts';
import type { DateTime } from './core/records.ts';
import type { Store } from './core/store.ts';
import type { Place } from './maps/places.ts';
import { house } from './maps/town.ts';
import { addFile, type Owner, type StoredFile } from './media/files.ts';
import { type Item, items } from './company/catalogue.ts';
import { users } from './signin/users.ts';

export const [olivia, marcus, sana, ines] = [1, 2, 3, 10];

export const acting = (store: Store, user: number): Actor => ({
  store,
  user: store.need(users, user),
});

/** A time in the office hours of that day; `salt` varies it. Never later than now. */
export function daysAgo(days: number, salt = 0): DateTime {
  // Salt 10 gives 09:50:00: hour 8 + 10 % 9 = 9, minute 170 % 60 = 50. Hours run from 8 to 16 for
  // any whole salt from 0 up.
  const clock = [8 + (salt % 9), (salt * 17) % 60, 0].map((part) => `${part}`.padStart(2, '0'));
  const time = `${addDays(today(), -days)} ${clock.join(':')}`;
  // Only day 0 can lie ahead of the clock. The text sort picks the earlier time, which needs
  // `now()` to be written in this same zero-padded form.
  return days ? time : [time, now()].sort()[0]!;
}

/** "61 Larkspur Crescent" */
export function placeAt(written: string, info = ''): Place {
  // The first word becomes the number and the rest, rejoined, the street, so the number must come
  // first.
  const [number, ...street] = written.split(' ');
  const { address, city, state, zip, country, lat, lng } = house(Number(number), street.join(' '));
  return { address, city, state, zip, country, info, lat, lng };
}

export const itemNamed = (store: Store, name: string): Item =>
  existing(store.find(items, { name }), name);

export type Colour = [red: number, green: number, blue: number];

export function png(width: number, height: number, at: (x: number, y: number) => Colour): Buffer {
  // The length counts the data alone, while the checksum covers the name as well.
  const chunk = (name: string, data: Buffer) => {
    const named = Buffer.concat([Buffer.from(name), data]);
    return Buffer.concat([word(data.length), named, word(crc32(named))]);
  };
  // Four bytes, highest first: 320 becomes 00000140. Needs a whole number from 0 to below 2 ** 32.
  const word = (value: number) => Buffer.from(value.toString(16).padStart(8, '0'), 'hex');
  const stride = 1 + width * 3; // each row begins with its filter: none
  // Zero-filled, so the filter byte that the loop skips in each row already reads 0.
  const pixels = Buffer.alloc(stride * height);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) pixels.set(at(x, y), y * stride + 1 + x * 3);
  }
  return Buffer.concat([
    Buffer.from('89504e470d0a1a0a', 'hex'),
    chunk('IHDR', Buffer.concat([word(width), word(height), Buffer.from([8, 2, 0, 0, 0])])),
    chunk('IDAT', deflateSync(pixels)),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}

/** Notes of one pitch as 8-bit sound, given by the second at which each starts. */
export function recording(seconds: number, starts: number[]): Buffer {
  const rate = 8000;
  const sound = Buffer.from(
    Array.from({ length: rate * seconds }, (_, index) => {
      const time = index / rate;
      // `starts` must ascend and begin at 0; a sample before the first start would come out as NaN
      // and be stored as 0.
      const since = time - starts.findLast((start) => start <= time)!;
      // Half a sine wave: loudest 0.15 s into the note and silent from 0.3 s until the next start.
      const loudness = Math.sin(Math.PI * Math.min(1, since / 0.3));
      // In unsigned 8-bit sound 128 is silence; a swing of 70 stays within 58 to 198.
      return 128 + Math.round(70 * loudness * Math.sin(2 * Math.PI * 440 * time));
    }),
  );
  const head = Buffer.alloc(44);
  head.write('RIFF', 0);
  // The size leaves out the first 8 bytes of the 44-byte head, hence 36.
  head.writeUInt32LE(36 + sound.length, 4);
  head.write('WAVEfmt ', 8);
  head.writeUInt32LE(16, 16); // length of what describes the format
  head.writeUInt16LE(1, 20); // uncompressed
  head.writeUInt16LE(1, 22); // mono
  head.writeUInt32LE(rate, 24);
  head.writeUInt32LE(rate, 28); // bytes a second
  head.writeUInt16LE(1, 32);
  head.writeUInt16LE(8, 34);
  head.write('data', 36);
  head.writeUInt32LE(sound.length, 40);
  return Buffer.concat([head, sound]);
}

const crowns: Colour[] = [
  [62, 125, 70],
  [196, 104, 44],
  [112, 146, 58],
  [160, 58, 52],
];

/** A tree on a lawn. */
export function drawTree(variant: number): Buffer {
  const middle = 130 + variant * 20;
  const clumps = [
    [0, 78, 52],
    [-46, 112, 40],
    [44, 108, 44],
  ] as const;
  return png(320, 240, (x, y) => {
    // The first match wins, so earlier clumps cover later ones, and the crown covers the trunk.
    const clump = clumps.findIndex(([dx, cy, size]) => Math.hypot(x - middle - dx, y - cy) < size);
    if (clump >= 0) return crowns[variant]!.map((part) => part - clump * 12) as Colour;
    if (y > 110 && y < 208 && Math.abs(x - middle) < 5 + y / 30) return [96, 70, 48];
    return y > 190 ? [134, 170, 96] : [176 + (y >> 2), 208 + (y >> 3), 238];
  });
}

// drawn once: tests go back to the seed all the time
const trees: Buffer[] = [];

export function addPhoto(actor: Actor, owner: Owner, client: number, name: string): StoredFile {
  // Owner 5 with a six-letter name gets 11 % 4 = 3, and gets the same tree on every run.
  const variant = (owner.id + name.length) % crowns.length;
  // Photos of one variant hand over the same Buffer, so its bytes must not be changed in place.
  const bytes = (trees[variant] ??= drawTree(variant));
  return addFile(actor.store, {
    name: `${name}.png`,
    bytes,
    uploader: actor.user.id,
    client,
    owner,
  });
}
