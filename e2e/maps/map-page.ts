/** What the browser tests and the benchmark of the map share. */
import type { Locator, Page } from '@playwright/test';
import { expect, signIn } from '../fixtures.ts';

/** Pixels east and south of a map's middle. */
export type Offset = [x: number, y: number];

export async function openMapPage(page: Page, username = 'olivia.hart'): Promise<Locator> {
  await signIn(page, username);
  await page.goto('/bench/map');
  await expect(page.locator('#reports')).toContainText('drawn 13', { timeout: 60_000 });
  return page.locator('main canvas');
}

export const press = (page: Page, name: string): Promise<void> =>
  page.getByRole('button', { name, exact: true }).click();

/** The values that the bench page has reported under that name, oldest first. */
export async function reported<T>(page: Page, name: string): Promise<T[]> {
  const lines = await page.locator('#reports li').allTextContents();
  return lines
    .filter((line) => line.startsWith(`${name} `))
    .map((line) => JSON.parse(line.slice(name.length)));
}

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
