import { signal } from '@angular/core';
import { fetchBytes, readFileAsDataURL } from '../../core/bytes';

/** The file of each sticker, and the key of its name. */
const STICKERS = {
  arrow: 'x.stickerArrow',
  forklift: 'x.stickerForklift',
  excavator: 'x.stickerExcavator',
  lorry: 'x.stickerTruck',
  branch_chipper: 'x.stickerChipper',
  branch_chipper_2: 'x.stickerTrackedChipper',
  hook: 'x.stickerHook',
  bee: 'x.stickerBee',
  chainsaw: 'x.stickerChainsaw',
  cross: 'x.stickerCross',
  green: 'x.stickerGreenCrown',
  grey: 'x.stickerGreyCrown',
  home: 'x.stickerHouse',
  lightning: 'x.stickerPowerLine',
  roof: 'x.stickerRoof',
  tree: 'x.stickerTree',
  wood: 'x.stickerLogs',
  xmastree: 'x.stickerConifer',
};

const pathOf = (file: string) => `assets/stickers/sm_${file}.svg`;

export const stickers = Object.entries(STICKERS).map(([file, name]) => ({
  path: pathOf(file),
  name,
}));
export const NUMBER_STICKER = pathOf('xx_number_99');

const cache = new Map<string, Promise<Blob>>();

/** A sticker is fetched once and then kept in memory, so that it is there without network. */
export function loadSticker(path: string): Promise<Blob> {
  let bytes = cache.get(path);
  if (!bytes) {
    cache.set(path, (bytes = fetchBytes(path)));
    bytes.catch(() => cache.delete(path));
  }
  return bytes;
}

/** The data URLs of the stickers that have been fetched, by their paths. */
export const stickerUrls = signal<Partial<Record<string, string>>>({});

/** One that fails is tried again the next time. */
export async function loadStickers(): Promise<void> {
  const paths = [NUMBER_STICKER, ...stickers.map(({ path }) => path)];
  const load = async (path: string) => {
    // not every web server knows the type
    const svg = new Blob([await loadSticker(path)], { type: 'image/svg+xml' });
    const url = await readFileAsDataURL(svg);
    stickerUrls.update((urls) => ({ ...urls, [path]: url }));
  };
  await Promise.allSettled(paths.filter((path) => !stickerUrls()[path]).map(load));
}
