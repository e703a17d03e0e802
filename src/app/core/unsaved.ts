import { DestroyRef, inject } from '@angular/core';

const checks = new Set<() => boolean>();

/** Whether a restart of the app would lose something that the user has typed, drawn or recorded. */
export const hasUnsavedWork = () => [...checks].some((isUnsaved) => isUnsaved());

/** Makes `hasUnsavedWork` ask `isUnsaved` too, until the returned function is called. */
export function reportUnsavedWork(isUnsaved: () => boolean): () => void {
  const check = () => isUnsaved();
  checks.add(check);
  return () => checks.delete(check);
}

/**
 * Makes `hasUnsavedWork` ask `isUnsaved` too, until the calling component or service is destroyed. Must be called in an
 * injection context.
 */
export function holdRestartWhile(isUnsaved: () => boolean): void {
  inject(DestroyRef).onDestroy(reportUnsavedWork(isUnsaved));
}

const begun = new Set<() => boolean>();

/** Whether the user has begun something. A restart would restore it, but interrupt them. */
export const hasBegunWork = () => [...begun].some((isBegun) => isBegun());

/**
 * Makes `hasBegunWork` ask `isBegun` too, until the calling component or service is destroyed. Must be called in an
 * injection context.
 */
export function reportBegunWork(isBegun: () => boolean): void {
  begun.add(isBegun);
  inject(DestroyRef).onDestroy(() => begun.delete(isBegun));
}
