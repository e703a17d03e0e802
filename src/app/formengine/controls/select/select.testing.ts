import { TestBed } from '@angular/core/testing';

/** Advances the fake timers by these milliseconds, and renders the changes. */
export async function pass(time = 20): Promise<void> {
  await vi.advanceTimersByTimeAsync(time);
  TestBed.tick();
}

const texts = (selector: string) =>
  [...document.querySelectorAll(selector)].map((element) =>
    element.textContent.replace(/[ \n]+/g, ' ').trim(),
  );

/** Texts of the closed selects on the page. */
export const shown = () => texts('.select-field');
/** Texts of the lines in the open popup. */
export const lines = () => texts('.select-line');

export async function open(position = 0): Promise<void> {
  document.querySelectorAll<HTMLElement>('.select-field')[position].click();
  await vi.waitFor(() => expect(document.querySelector('#selectList')).not.toBeNull(), 10_000);
  await pass();
}

/** Taps the first line that contains the text, or the element with the given "#id". */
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
