import { DestroyRef, inject } from '@angular/core';

const KEY = 'screen_before_restart';

interface Screen {
  address: string;
  parts: Record<string, unknown>;
}

const parts = new Map<string, () => unknown>();
const address = () => location.pathname + location.search;

let before: Screen | undefined;
try {
  before = JSON.parse(sessionStorage.getItem(KEY) ?? 'null') ?? undefined;
  sessionStorage.removeItem(KEY);
} catch {
  // a browser that lets the page store nothing
}

/** Right before the app starts itself anew. */
export function rememberScreen(): void {
  const values = Object.fromEntries([...parts].map(([name, read]) => [name, read()]));
  try {
    sessionStorage.setItem(KEY, JSON.stringify({ address: address(), parts: values }));
  } catch (error) {
    console.error(error);
  }
}

/**
 * For what the user has chosen on a screen and its address doesn't say, such as a tab: the next restart remembers what `read`
 * gives. Gives what the last one has remembered, once, to the same screen. Call it where `inject` works.
 */
export function overRestart<T>(name: string, read: () => T): T | undefined {
  parts.set(name, read);
  inject(DestroyRef).onDestroy(() => parts.get(name) === read && parts.delete(name));
  if (before?.address !== address()) return undefined;
  const value = before.parts[name] as T | undefined;
  delete before.parts[name];
  return value;
}
