import type { Locator, Page } from '@playwright/test';
import type { Team } from '../../server/workorders/records.ts';
import { expect } from '../fixtures.ts';
import type { At } from '../media/fingers.ts';

export interface ShownDay {
  day: string;
  teams: Team[];
}

/** Gives the day that the schedule loads when the user does something. */
export async function dayAfter(page: Page, act: () => Promise<unknown>): Promise<ShownDay> {
  const answer = page.waitForResponse('**/schedule/teams/get/*');
  await act();
  const reply = await answer;
  const { teams } = (await reply.json()) as { teams: Team[] };
  return { day: reply.url().split('/').pop()!, teams };
}

/** Opens today's schedule with three crews. The first works 07:30-09:15, 09:45-12:00, 13:00-14:15 and 14:45-16:30. */
export async function openSchedule(page: Page): Promise<ShownDay> {
  const shown = await dayAfter(page, () => page.goto('/estimator/schedule'));
  await expect(page.locator('crew-column')).toHaveCount(3);
  return shown;
}

/** Pixels for a quarter of an hour in the schedule. */
const STEP = 17;
const HOLD = 400;

export const eventsOf = (page: Page, crew = 0) =>
  page.locator('crew-column').nth(crew).locator('.event');
const times = (events: Locator) => events.locator('.event-time').allInnerTexts();
export const expectTimes = (events: Locator, expected: string[]) =>
  expect
    .poll(async () => (await times(events)).map((text) => text.replace(/ [AP]M/g, '')))
    .toEqual(expected);

export const down = ([x, y]: At, steps: number): At => [x, y + steps * STEP];

export async function dragByMouse(page: Page, from: At, to: At): Promise<void> {
  await page.mouse.move(...from);
  await page.mouse.down();
  await page.waitForTimeout(HOLD);
  // a busy browser takes hold of it later; that of a locked crew is never held
  const held = page.locator('.event._active').first();
  await held.waitFor({ timeout: 3000 }).catch(() => undefined);
  await page.mouse.move(...to, { steps: 5 });
  await page.mouse.up();
}
