/*
 * Tests photos and voice notes against the browser's media devices, with the emphasis on releasing
 * them. A script added before sign-in wraps `getUserMedia` and collects the opened tracks in a
 * page global, `tracks`, which the tests read to see what is still live. Screens are changed with
 * `stepTo`, which doesn't load the page again, so that list survives the change. `refuseAll`
 * replaces the wrapper for the rest of the page's life, so it comes last in the tests that use it.
 */
import type { Page } from '@playwright/test';
import { answer, expect, expectTold, signIn, test } from '../fixtures.ts';
import { stepTo } from './documents.ts';
import { fingersOn } from './fingers.ts';
import { saveInEditor, tiles } from './strip.ts';

/**
 * Exists in the page, not in the test process, so it may be used only inside functions passed to
 * `evaluate`.
 */
declare const tracks: MediaStreamTrack[];

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const camera = (page: Page) => page.getByRole('dialog', { name: 'Camera' });
const photo = (page: Page) => page.locator('note-composer photo-tile');

/** Opens the notes of a client, which take a photo. */
async function openNotes(page: Page): Promise<void> {
  await stepTo(page, '/estimator/client/profile/10017?tab=4');
  await expect(button(page, 'Camera')).toBeEnabled();
}

/** Refuses the camera and the microphone from now on, as a user may do. */
const refuseAll = (page: Page) =>
  page.evaluate(() => {
    navigator.mediaDevices.getUserMedia = () =>
      Promise.reject(new DOMException('', 'NotAllowedError'));
  });

/**
 * Polls, because a track may be opened or stopped a little after the click that causes it.
 */
const expectLiveTracks = (page: Page, count: number) =>
  expect
    .poll(() => page.evaluate(() => tracks.filter((it) => it.readyState === 'live').length))
    .toBe(count);

test.beforeEach(async ({ page }) => {
  // Init scripts run on later page loads, before the app's own scripts, so this has to be added
  // before `signIn`. Each load starts with an empty list.
  await page.addInitScript(() => {
    const opened: MediaStreamTrack[] = [];
    // `bind` is needed, as the browser rejects a call of `getUserMedia` without its `MediaDevices`
    // object.
    const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
    navigator.mediaDevices.getUserMedia = async (constraints) => {
      const stream = await open(constraints);
      opened.push(...stream.getTracks());
      return stream;
    };
    Object.assign(window, { tracks: opened });
  });
  await signIn(page, 'olivia.hart');
});

test('a double tap takes one photo, a real PNG, and the camera is released', async ({ page }) => {
  await openNotes(page);
  await button(page, 'Camera').click();
  await expect(button(page, 'Take photo')).toBeEnabled();
  await button(page, 'Switch camera').click();
  // Each opening of the camera adds one track, so two means that the switch has opened the camera
  // anew.
  await expect.poll(() => page.evaluate(() => tracks.length)).toBe(2);
  await expect(button(page, 'Take photo')).toBeEnabled();
  await button(page, 'Take photo').dblclick();
  await expect(camera(page)).toHaveCount(0);
  // The switch must have ended the first track, and taking the photo the second.
  expect(await page.evaluate(() => tracks.map((it) => it.readyState))).toEqual(['ended', 'ended']);
  // a second photo would open the editor again
  await saveInEditor(page);
  await expect(photo(page).getByRole('button')).toHaveAccessibleName(/^tmp_\d+\.png$/);
  const taken = await photo(page)
    .locator('img')
    .evaluate(async (image: HTMLImageElement) => {
      await image.decode();
      // Bytes 1 to 3 of a PNG file are the letters PNG, so this checks the content and not just
      // the file name.
      const head = await (await (await fetch(image.src)).blob()).slice(1, 4).text();
      return { head, width: image.naturalWidth };
    });
  expect(taken).toEqual({ head: 'PNG', width: 1920 });
});

test('every way out of the camera releases it and gives no photo', async ({ page }) => {
  await openNotes(page);
  const ways = [
    () => button(page, 'Close').click(),
    async () => {
      // A handle keeps the array in the page, so the listener can add the key press to it after
      // this call has returned.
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
    await button(page, 'Camera').click();
    await expect(button(page, 'Take photo')).toBeEnabled();
    // Exactly one live track also shows that the previous way out left nothing running. The event
    // dispatched by hand in the third way doesn't stop a track by itself, so the later count of 0
    // shows that the app does.
    await expectLiveTracks(page, 1);
    await leave();
    await expect(camera(page)).toHaveCount(0);
    await expectLiveTracks(page, 0);
    await expect(page.locator('[inert]')).toHaveCount(0);
    await expect(page.locator('#ieCloseBtn')).toHaveCount(0);
  }

  await openNotes(page);
  await expect(photo(page)).toHaveCount(0);
  await refuseAll(page);
  await button(page, 'Camera').click();
  await expectTold(page, 'Camera access was denied.');
  await expect(camera(page)).toHaveCount(0);
});

test('a pinch zooms a camera as far as it can', async ({ page }) => {
  await openNotes(page);
  // the browser's fake camera has no zoom
  await page.evaluate(() => {
    // One object serves both functions below, so an applied zoom is what `getSettings` returns
    // next.
    const settings = { zoom: 100 };
    Object.assign(MediaStreamTrack.prototype, {
      getCapabilities: () => ({ zoom: { min: 100, max: 400 } }),
      getSettings: () => settings,
      applyConstraints: async ({ advanced }: MediaTrackConstraints) =>
        Object.assign(settings, advanced![0]),
    });
  });
  const zoom = () => page.evaluate(() => (tracks[0].getSettings() as { zoom?: number }).zoom);
  await button(page, 'Camera').click();
  await expect(button(page, 'Take photo')).toBeEnabled();
  const fingers = await fingersOn(page);
  // The spread grows from 100 to 150, so the zoom goes from 100 to 150. The next pinch is
  // sevenfold, which would give 1050, and is held at the maximum of 400, shown as 4.0×.
  await fingers.pinch([200, 400], 100, 150);
  await expect.poll(zoom).toBe(150);
  await fingers.pinch([200, 400], 50, 350);
  await expect.poll(zoom).toBe(400);
  await expect(camera(page).getByText('4.0×')).toBeVisible();
});

test("a voice note joins a line's files and plays; Save keeps another one, and going back drops it", async ({
  page,
}) => {
  await stepTo(page, '/estimator/estimate/create?type=estimate&client_id=10002&lead_id=20072');
  await button(page, 'Crown cleaning').click();
  const strip = page.locator('line-files');
  const record = button(page, 'Record audio');
  await record.click();
  // Waits for at least one second of sound; stopping at once could leave nothing to play.
  await expect(record).toHaveText(/^00:0[1-9]$/);
  await record.click();
  await expectLiveTracks(page, 0);
  await expect(tiles(strip)).toHaveAccessibleName(/^recording_\d+\.(webm|m4a)$/);
  await expect(strip.locator('[aria-busy]')).toHaveCount(0);
  await tiles(strip).click();
  const played = await page.locator('audio').evaluate(async (audio: HTMLAudioElement) => {
    await audio.play();
    // Resolves at the end of playback, when `currentTime` is about the length of the recording.
    await new Promise((resolve) => (audio.onended = resolve));
    return audio.currentTime;
  });
  expect(played).toBeGreaterThan(0.3);
  await page.keyboard.press('Escape');

  await record.click();
  await expect(record).toHaveText(/^00:0[1-9]$/);
  // The second recording is still running here. Save has to finish it and keep it, which the two
  // tiles show when the line is opened again.
  await button(page, 'Save').click();
  await expectLiveTracks(page, 0);

  await page.locator('estimate-line').getByRole('button', { name: 'Crown cleaning' }).click();
  await expect(tiles(strip)).toHaveCount(2);
  await record.click();
  await expectLiveTracks(page, 1);
  await page.locator('#usBack').click();
  await answer(page, 'Yes');
  await expectLiveTracks(page, 0);

  await page.locator('estimate-line').getByRole('button', { name: 'Crown cleaning' }).click();
  await refuseAll(page);
  await record.click();
  await expectTold(page, 'Microphone access was denied.');
  // After a refusal the button must not look as if it were recording.
  await expect(record).toHaveAttribute('aria-pressed', 'false');
});
