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

/** The same for as long as the calling component or service lives. Call it where `inject` works. */
export function holdRestartWhile(isUnsaved: () => boolean): void {
  inject(DestroyRef).onDestroy(reportUnsavedWork(isUnsaved));
}
