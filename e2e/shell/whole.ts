import { readFileSync } from 'node:fs';
import type { Page } from '@playwright/test';
import type { AxeResults } from 'axe-core';
import { settled, test as base } from '../fixtures.ts';
import { otherScreensLoaded } from '../speed/benchmark.ts';

export const read = (path: string) =>
  readFileSync(new URL(`../../${path}`, import.meta.url), 'utf8');

const AXE = read('node_modules/axe-core/axe.min.js');
const groups = Object.keys(JSON.parse(read('src/app/shell/i18n/languages/en.json')) as object);
/** Matches a translation key that is shown in place of its text. */
const KEY = new RegExp(`(?<![\\w.@/])(${groups.join('|')})\\.[a-z]\\w+(?![\\w./])`, 'g');

interface Fixtures {
  /** Waits until the app has prefetched what it may need, and then serves it no more of its own files. */
  leaveWithFiles(page: Page): Promise<void>;
}

export const test = base.extend<Fixtures>({
  leaveWithFiles: async ({ app }, use) => {
    await use(async (page) => {
      // a browser lists 250 files unless it is told otherwise, and the app has more
      await page.evaluate(() => performance.setResourceTimingBufferSize(2000));
      // under load, a pause may be longer than those that `otherScreensLoaded` knows
      await page.waitForFunction(() => {
        const files = performance.getEntriesByType('resource').map(({ name }) => name);
        return files.some((name) => name.endsWith('/flags.json'));
      });
      await otherScreensLoaded(page);
      app.isAway = true;
    });
    app.isAway = false;
  },
});

/** Goes to an address of the running app. */
export const go = (page: Page, address: string) =>
  page.evaluate((address) => {
    history.pushState({}, '', address);
    dispatchEvent(new PopStateEvent('popstate', { state: {} }));
  }, address);

/** Opens an address of the running app, and waits until the screen has all it asks for. */
export async function open(page: Page, address: string): Promise<void> {
  await go(page, address);
  await settled(page);
}

/** Finds faults on the screen that a user would stumble over. */
export async function barriers(page: Page): Promise<string[]> {
  const text = await page.locator('body').innerText();
  const wide = await page.evaluate(() => {
    const scrolls = (element: Element) =>
      element.scrollHeight > element.clientHeight &&
      /auto|scroll/.test(getComputedStyle(element).overflowY);
    return [...document.querySelectorAll('html, main, :is(main, lib-modal) :not(.plan)')]
      .filter((element) => element.matches('html, main') || scrolls(element))
      .filter(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth + 1)
      .map(({ tagName, className }) => `wider than the screen: ${tagName} ${className}`);
  });
  const broken = await page.evaluate(() =>
    [...document.images]
      .filter(({ src, complete, naturalWidth }) => src && complete && !naturalWidth)
      .map(({ src }) => `isn't shown: ${src}`),
  );
  const { violations } = await page.evaluate(async (source) => {
    if (!('axe' in window))
      document.head.append(Object.assign(document.createElement('script'), { text: source }));
    const { axe } = window as unknown as { axe: typeof import('axe-core') };
    // a message that fades in or out has too little contrast for a moment
    for (const animation of document.getAnimations())
      if (Number.isFinite(animation.effect?.getComputedTiming().endTime)) animation.finish();
    return (await axe.run({ resultTypes: ['violations'] })) as AxeResults;
  }, AXE);
  const serious = violations.filter(({ impact }) => /serious|critical/.test(impact ?? ''));
  return [
    ...(text.match(KEY) ?? []),
    ...wide,
    ...broken,
    ...serious.map(({ id, nodes }) => `${id}: ${nodes.map(({ target }) => target).join(', ')}`),
  ];
}

/** Collects the page's errors. The returned function gives those that have come since its last call. */
export function errorsIn(page: Page): () => string[] {
  const errors: string[] = [];
  page.on('pageerror', ({ message }) => errors.push(message));
  page.on('requestfailed', (request) => {
    const isOfApp = request.url().startsWith(new URL(page.url()).origin);
    if (isOfApp) errors.push(`doesn't come: ${request.url()}`);
  });
  page.on('console', (message) => message.type() === 'error' && errors.push(message.text()));
  return () => errors.splice(0);
}
