import { endFirstScreen } from '../core/first-screen';

/** The element that index.html shows until the first screen is ready. */
const loader = () => document.getElementById('initialPageLoader');

/** Removes the loading page once the styles are loaded. */
export async function endStart(): Promise<void> {
  const sheet = document.querySelector<HTMLLinkElement>('link[rel=stylesheet]');
  if (sheet && !sheet.sheet) {
    await new Promise((resolve) => (sheet.onload = sheet.onerror = resolve));
  }
  if (!loader()) console.error('Loader not found');
  loader()?.remove();
  endFirstScreen();
}

/** Tells the user that the app couldn't start, with a button to try again. */
export function failStart(error: unknown): void {
  console.error(error);
  loader()?.classList.add('_failed');
}
