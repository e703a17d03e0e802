/** What the browser tests and the benchmarks of maps share. */
import type { Locator, Page } from '@playwright/test';
import { house } from '../../server/maps/town.ts';
import { keptOnDevice } from '../device.ts';
import { expect } from '../fixtures.ts';

/** Pixels east and south of a map's middle. */
export type Offset = [x: number, y: number];

/** The map that is open on the page, below any dialog. */
export const mapOn = (page: Page): Locator => page.locator('main wmap canvas');

async function openMap(page: Page, address: string): Promise<Locator> {
  await page.goto(address);
  await expect(mapOn(page)).toBeVisible({ timeout: 60_000 });
  return mapOn(page);
}

/** Where the lead stands that `openLeadMap` shows. */
export const SITE = house(61, 'Larkspur Crescent');

/** The lead map, at zoom 20 over an emergency. */
export const openLeadMap = (page: Page): Promise<Locator> =>
  openMap(page, '/estimator/lead/map?lead_id=20072');

/** Where the lead map will open the next time. */
export async function keptCamera(page: Page): Promise<{ zoom: number } | undefined> {
  const kept = Object.entries(await keptOnDevice(page));
  const camera = kept.find(([key]) => key.endsWith('LeadMapCameraConfig'));
  return camera && JSON.parse(camera[1] as string);
}

/** A project of six trees with a survey on the ground, at zoom 19 on a phone. */
export const openTrees = (page: Page): Promise<Locator> =>
  openMap(page, '/estimator/tree_inventory_scheme/90001?clientId=10026');

export async function pointOf(map: Locator, [x, y]: Offset): Promise<{ x: number; y: number }> {
  const box = (await map.boundingBox())!;
  return { x: Math.round(box.x + box.width / 2 + x), y: Math.round(box.y + box.height / 2 + y) };
}

export async function click(map: Locator, offset: Offset): Promise<void> {
  const { x, y } = await pointOf(map, offset);
  await map.page().mouse.click(x, y);
}

/** A finger on the map, which goes down at its first point. */
export async function fingerOn(map: Locator, start: Offset) {
  const device = await map.page().context().newCDPSession(map.page());
  const send = async (
    type: 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel',
    at?: Offset,
  ) => {
    const touchPoints = at ? [await pointOf(map, at)] : [];
    await device.send('Input.dispatchTouchEvent', { type, touchPoints });
  };
  await send('touchStart', start);
  return {
    /** Until it has picked up what lies under it, by the page's own timers: those of a busy page are late. */
    rest: () => map.evaluate(() => new Promise((resolve) => setTimeout(resolve, 700))),
    moveTo: (to: Offset) => send('touchMove', to),
    lift: () => send('touchEnd'),
    interrupt: () => send('touchCancel'),
  };
}

/** The colours of a picture at points that are counted from its middle, as if it were `width` pixels wide. */
export function coloursIn(page: Page, url: string, width: number, offsets: Offset[]) {
  return page.evaluate(
    async ({ url, width, offsets }) => {
      const picture = await createImageBitmap(await (await fetch(url)).blob());
      const pen = new OffscreenCanvas(picture.width, picture.height).getContext('2d')!;
      pen.drawImage(picture, 0, 0);
      const scale = picture.width / width;
      return offsets.map(([x, y]) => {
        const at = [picture.width / 2 + x * scale, picture.height / 2 + y * scale];
        const [red, green, blue] = pen.getImageData(at[0], at[1], 1, 1).data;
        return '#' + ((red << 16) | (green << 8) | blue).toString(16).padStart(6, '0');
      });
    },
    { url, width, offsets },
  );
}

/** The colours that the screen shows at points of the map. */
export async function coloursOn(map: Locator, ...offsets: Offset[]): Promise<string[]> {
  const clip = (await map.boundingBox())!;
  const picture = await map.page().screenshot({ clip });
  const url = `data:image/png;base64,${picture.toString('base64')}`;
  return coloursIn(map.page(), url, clip.width, offsets);
}
