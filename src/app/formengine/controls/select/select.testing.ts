import { TestBed } from '@angular/core/testing';

/** Lets that many milliseconds pass on the faked clock, and draws what has changed. */
export async function pass(time = 20): Promise<void> {
  await vi.advanceTimersByTimeAsync(time);
  TestBed.tick();
}

const texts = (selector: string) =>
  [...document.querySelectorAll(selector)].map((element) =>
    element.textContent.replace(/[ \n]+/g, ' ').trim(),
  );

/** What the closed selects of the page show. */
export const shown = () => texts('.select-field');
/** The lines of the open popup. */
export const lines = () => texts('.select-line');

export async function open(position = 0): Promise<void> {
  document.querySelectorAll<HTMLElement>('.select-field')[position].click();
  await vi.waitFor(() => expect(document.querySelector('#selectList')).not.toBeNull(), 10_000);
  await pass();
}

/** Taps the first line that holds the text, or the element with that "#id". */
export async function tap(what: string, wait = 20): Promise<void> {
  const element = what.startsWith('#')
    ? document.querySelector(what)
    : [...document.querySelectorAll('.select-line > *')].find((row) =>
        row.textContent.includes(what),
      );
  (element as HTMLElement).click();
  await pass(wait);
}

export function searchFor(text: string): Promise<void> {
  const box = document.querySelector<HTMLInputElement>('#selectSearch')!;
  box.value = text;
  box.dispatchEvent(new Event('input'));
  return pass();
}
