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

/** Remembers the screen and the values of `overRestart`. Call it right before the app restarts itself. */
export function rememberScreen(): void {
  const values = Object.fromEntries([...parts].map(([name, read]) => [name, read()]));
  try {
    sessionStorage.setItem(KEY, JSON.stringify({ address: address(), parts: values }));
  } catch (error) {
    console.error(error);
  }
}

/**
 * Keeps over a restart what the user has chosen on a screen and its address doesn't say, such as a tab: the restart
 * remembers what `read` returns. Returns the remembered value, once, to the same screen. Must be called in an injection
 * context.
 */
export function overRestart<T>(name: string, read: () => T): T | undefined {
  parts.set(name, read);
  inject(DestroyRef).onDestroy(() => parts.get(name) === read && parts.delete(name));
  if (before?.address !== address()) return undefined;
  const value = before.parts[name] as T | undefined;
  delete before.parts[name];
  return value;
}
