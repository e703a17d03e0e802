import { signal } from '@angular/core';
import { fetchBytes, readFileAsDataURL } from '../../core/bytes';

/** Keys of the stickers' names by their file names. */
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

/** Loads a sticker and keeps it in memory, so that it is there without network. */
export function loadSticker(path: string): Promise<Blob> {
  let bytes = cache.get(path);
  if (!bytes) {
    cache.set(path, (bytes = fetchBytes(path)));
    bytes.catch(() => cache.delete(path));
  }
  return bytes;
}

/** Data URLs of the loaded stickers, by their paths. */
export const stickerUrls = signal<Partial<Record<string, string>>>({});

/** Loads all stickers. One that fails is loaded again by the next call. */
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
