import { isNative } from './platform/platform';

/** Milliseconds to wait for the page before a reload. A later reload would lose what the user has begun meanwhile. */
const LONGEST_WAIT = 3000;

/**
 * Restarts the app. A browser would show its own error page without a connection, so there this fetches the page first,
 * and returns false without a reload when that fails.
 */
export async function reloadIfReachable(beforeThat?: () => void): Promise<boolean> {
  if (!isNative && !(await isPageThere())) return false;
  beforeThat?.();
  location.reload();
  return true;
}

/** Replaces the page of a tab that must not be used any more by a text, until it can be reloaded. */
export async function reloadWhenReachable(text: string): Promise<void> {
  const note = Object.assign(document.createElement('p'), {
    className: 'top-note',
    role: 'status',
  });
  note.style.cssText = 'padding-block: 40vh 0; text-align: center';
  document.body.replaceChildren(note);
  while (!(await reloadIfReachable())) {
    note.textContent = text;
    await new Promise((resolve) => setTimeout(resolve, LONGEST_WAIT));
  }
}

async function isPageThere(): Promise<boolean> {
  try {
    const signal = AbortSignal.timeout(LONGEST_WAIT);
    // a public network's sign-in page comes by a redirect
    return (await fetch(location.href, { cache: 'no-store', redirect: 'error', signal })).ok;
  } catch {
    return false;
  }
}
