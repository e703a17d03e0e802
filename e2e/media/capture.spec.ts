import type { Page } from '@playwright/test';
import { expect, signIn, test } from '../fixtures.ts';
import { fingersOn } from './fingers.ts';

declare const tracks: MediaStreamTrack[];

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const camera = (page: Page) => page.getByRole('dialog', { name: 'Camera' });
const expectLiveTracks = (page: Page, count: number) =>
  expect
    .poll(() => page.evaluate(() => tracks.filter((it) => it.readyState === 'live').length))
    .toBe(count);

test.beforeEach(async ({ page }) => {
  await page.addInitScript(() => {
    const opened: MediaStreamTrack[] = [];
    const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
    navigator.mediaDevices.getUserMedia = async (constraints) => {
      const stream = await open(constraints);
      opened.push(...stream.getTracks());
      return stream;
    };
    Object.assign(window, { tracks: opened });
  });
  await signIn(page, 'diego.ramos');
  await page.goto('/bench');
  await page.getByRole('link', { name: 'capture' }).click();
});

test('a double tap takes one photo, a real PNG, and the camera is released', async ({ page }) => {
  await button(page, 'Open the camera').click();
  await expect(button(page, 'Take photo')).toBeEnabled();
  await button(page, 'Switch camera').click();
  await button(page, 'Take photo').dblclick();
  await expect(camera(page)).toHaveCount(0);
  await expect(page.locator('bench-reports').getByText(/tmp_\d+\.png.*image\/png/)).toHaveCount(1);
  const photo = await page.locator('#photo').evaluate(async (image: HTMLImageElement) => {
    await image.decode();
    const head = await (await (await fetch(image.src)).blob()).slice(1, 4).text();
    return { head, width: image.naturalWidth };
  });
  expect(photo).toEqual({ head: 'PNG', width: 1920 });
  expect(await page.evaluate(() => tracks.map((it) => it.readyState))).toEqual(['ended', 'ended']);
});

test('every way out of the camera releases it and gives no photo', async ({ page }) => {
  const ways = [
    () => button(page, 'Close').click(),
    async () => {
      const keys = await page.evaluateHandle(() => {
        const keys: Event[] = [];
        addEventListener('keydown', (event) => keys.push(event));
        return keys;
      });
      await page.keyboard.press('Escape');
      // else the key would also close the image editor, when the camera was opened from there
      expect(await keys.evaluate(([key]) => key.defaultPrevented)).toBe(true);
    },
    () => page.evaluate(() => tracks.at(-1)!.dispatchEvent(new Event('ended'))),
    () => page.evaluate(() => history.back()),
  ];
  for (const leave of ways) {
    await expect(page.locator('#photo')).toHaveCount(0);
    await button(page, 'Open the camera').click();
    await expectLiveTracks(page, 1);
    await leave();
    await expect(camera(page)).toHaveCount(0);
    await expectLiveTracks(page, 0);
    await expect(page.locator('[inert]')).toHaveCount(0);
  }
});

test('a pinch zooms a camera as far as it can', async ({ page }) => {
  // the browser's fake camera has no zoom
  await page.evaluate(() => {
    const settings = { zoom: 100 };
    Object.assign(MediaStreamTrack.prototype, {
      getCapabilities: () => ({ zoom: { min: 100, max: 400 } }),
      getSettings: () => settings,
      applyConstraints: async ({ advanced }: MediaTrackConstraints) =>
        Object.assign(settings, advanced![0]),
    });
  });
  const zoom = () => page.evaluate(() => (tracks[0].getSettings() as { zoom?: number }).zoom);
  await button(page, 'Open the camera').click();
  await expect(button(page, 'Take photo')).toBeEnabled();
  const fingers = await fingersOn(page);
  await fingers.pinch([200, 400], 100, 150);
  await expect.poll(zoom).toBe(150);
  await fingers.pinch([200, 400], 50, 350);
  await expect.poll(zoom).toBe(400);
  await expect(camera(page).getByText('4.0×')).toBeVisible();
});

test('a recording plays, and leaving the screen releases the microphone', async ({ page }) => {
  await button(page, 'Record').click();
  await expect(button(page, 'Stop')).toBeVisible();
  await page.waitForTimeout(1000); // the length of the recording
  await button(page, 'Stop').click();
  await expect(page.locator('bench-reports')).toContainText(/recording_\d+\.(webm|m4a).*audio\//);
  await expectLiveTracks(page, 0);
  const played = await page.locator('audio').evaluate(async (audio: HTMLAudioElement) => {
    await audio.play();
    await new Promise((resolve) => (audio.onended = resolve));
    return audio.currentTime;
  });
  expect(played).toBeGreaterThan(0.3);

  await button(page, 'Record').click();
  await expectLiveTracks(page, 1);
  await page.locator('#usBack').click();
  await expectLiveTracks(page, 0);
});

test('a refused camera or microphone is told, and leaves no cover', async ({ page }) => {
  await page.evaluate(() => {
    navigator.mediaDevices.getUserMedia = () =>
      Promise.reject(new DOMException('', 'NotAllowedError'));
  });
  await button(page, 'Open the camera').click();
  await expect(page.getByText('Camera access was denied.')).toBeVisible();
  await expect(camera(page)).toHaveCount(0);
  await button(page, 'Record').click();
  await expect(page.getByText('Microphone access was denied.')).toBeVisible();
  await expect(button(page, 'Record')).toBeVisible();
});
