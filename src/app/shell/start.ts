import { endFirstScreen } from '../core/first-screen';

/** What index.html shows until the first screen is there. */
const loader = () => document.getElementById('initialPageLoader');

/** Gives the screen to the app. */
export async function endStart(): Promise<void> {
  const sheet = document.querySelector<HTMLLinkElement>('link[rel=stylesheet]');
  if (sheet && !sheet.sheet) {
    await new Promise((resolve) => (sheet.onload = sheet.onerror = resolve));
  }
  if (!loader()) console.error('Loader not found');
  loader()?.remove();
  endFirstScreen();
}

/** Tells the user that the app couldn't start, with a button that tries again. */
export function failStart(error: unknown): void {
  console.error(error);
  loader()?.classList.add('_failed');
}
