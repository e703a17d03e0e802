import { isNative } from './platform/platform';

/** Milliseconds that the page's server may take: a later reload would take what the user has begun meanwhile. */
const LONGEST_WAIT = 3000;

/**
 * Starts the app anew. A browser has to fetch the page for that, and shows its own error page when it can't: so this
 * asks for the page first, and gives false when it doesn't come.
 */
export async function reloadIfReachable(beforeThat?: () => void): Promise<boolean> {
  if (!isNative && !(await isPageThere())) return false;
  beforeThat?.();
  location.reload();
  return true;
}

/** For a tab that must not be used any more: it shows only this text until it can be loaded anew. */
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
