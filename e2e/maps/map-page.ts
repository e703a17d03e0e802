/** Helpers that the browser tests and the benchmarks of maps share. */
import type { Locator, Page } from '@playwright/test';
import { house } from '../../server/maps/town.ts';
import { keptOnDevice } from '../device.ts';
import { expect } from '../fixtures.ts';

/** A point on a map, in pixels east and south of its middle. */
export type Offset = [x: number, y: number];

/** The map on the page, below any dialog. */
export const mapOn = (page: Page): Locator => page.locator('main wmap canvas');

async function openMap(page: Page, address: string): Promise<Locator> {
  await page.goto(address);
  await expect(mapOn(page)).toBeVisible({ timeout: 60_000 });
  return mapOn(page);
}

/** Position of the lead that `openLeadMap` shows. */
export const SITE = house(61, 'Larkspur Crescent');

/**
 * Opens the lead map at zoom 20 over an emergency. A task and a field worker are at the same house: of pins that share a place the
 * first one has it, so the users' positions come after the leads.
 */
export async function openLeadMap(page: Page): Promise<Locator> {
  const leads = page.waitForResponse('**/leads/get').then((response) => response.finished());
  const isThere = leads.catch(() => undefined);
  await page.route('**/gps/show_latest', (route) => isThere.then(() => route.fallback()));
  return openMap(page, '/estimator/lead/map?lead_id=20072');
}

/** Reads the camera with which the lead map will open the next time. */
export async function keptCamera(page: Page): Promise<{ zoom: number } | undefined> {
  const kept = Object.entries(await keptOnDevice(page));
  const camera = kept.find(([key]) => key.endsWith('LeadMapCameraConfig'));
  return camera && JSON.parse(camera[1] as string);
}

/** Opens a project of six trees with a survey on the ground, at zoom 19 on a phone. */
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

/** Puts a finger on the map, and gives what it can do. */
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
    /** Waits until the finger has picked up what lies under it, by the page's timers: those of a busy page are late. */
    rest: () => map.evaluate(() => new Promise((resolve) => setTimeout(resolve, 700))),
    moveTo: (to: Offset) => send('touchMove', to),
    lift: () => send('touchEnd'),
    interrupt: () => send('touchCancel'),
  };
}

/** Reads a picture's colours at points counted from its middle, as if it were `width` pixels wide. */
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

/** Reads the colours that the screen shows at points of the map. */
export async function coloursOn(map: Locator, ...offsets: Offset[]): Promise<string[]> {
  const clip = (await map.boundingBox())!;
  const picture = await map.page().screenshot({ clip });
  const url = `data:image/png;base64,${picture.toString('base64')}`;
  return coloursIn(map.page(), url, clip.width, offsets);
}
