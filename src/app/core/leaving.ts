import { DestroyRef, inject } from '@angular/core';
import { type CanDeactivateFn, Router } from '@angular/router';

type MayLeave = (url: string) => boolean | Promise<boolean>;

const checks = new Set<MayLeave>();
/** The answer for the latest navigation. One navigation may close several routes, and the user is asked once. */
let latest: { navigation: number; answer: Promise<boolean> } | undefined;

/** The `info` of a navigation whose user has already been asked whether to leave. */
export const IS_ASKED = 'is asked';

/** Route guard of every screen: decides whether the user may go on to another one. */
export const LeaveGuard: CanDeactivateFn<unknown> = (_component, _route, _state, { url }) => {
  if (!checks.size) return true;
  const { id, extras } = inject(Router).currentNavigation()!;
  if (extras.info === IS_ASKED) return true;
  if (latest?.navigation !== id) latest = { navigation: id, answer: mayLeaveFor(url) };
  return latest.answer;
};

async function mayLeaveFor(url: string): Promise<boolean> {
  for (const mayLeave of checks) if (!(await mayLeave(url))) return false;
  return true;
}

/**
 * Lets `mayLeave` decide whether another screen opens, until the returned function is called. It gets that screen's
 * address, and may ask the user.
 */
export function addLeaveCheck(mayLeave: MayLeave): () => void {
  const check: MayLeave = (url) => mayLeave(url);
  checks.add(check);
  return () => checks.delete(check);
}

/**
 * Lets `mayLeave` decide whether another screen opens, until the calling component or service is destroyed. Must be
 * called in an injection context.
 */
export function checkBeforeLeaving(mayLeave: MayLeave): void {
  inject(DestroyRef).onDestroy(addLeaveCheck(mayLeave));
}
