/*
 * Runs the app's real route table with its lazy areas, and checks at which screen signed-in users
 * arrive, depending on their roles.
 */
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { signedIn, startApp } from '../../signin/session.testing';
import { appRoutes } from './app.routes';

// Imported ahead, so that it doesn't count towards the time limit of the first test.
await Promise.all([
  import('../user-layout/user-layout.component'),
  import('../profile/profile.screen'),
]);

// With both roles, `/` leads to the estimator's dashboard, but `/fieldworker` isn't redirected
// there: `FieldworkerGuard` lets the user in, as it looks only at `isFieldworker`.
it.each<[roles: object, from: string, url: string]>([
  [{ isEstimator: true, isFieldworker: true }, '/', '/estimator/dashboard'],
  [{ isEstimator: true, isFieldworker: true }, '/fieldworker', '/fieldworker/dashboard'],
  [{ isEstimator: false, isFieldworker: true }, '/', '/fieldworker/dashboard'],
  [{ isEstimator: false, isFieldworker: false }, '/', '/profile'],
])('leads %o from %s to %s', async (roles, from, url) => {
  localStorage.clear();
  startApp(signedIn(undefined, roles));
  const router = TestBed.inject(Router);
  router.resetConfig(appRoutes);
  await router.navigateByUrl(from);
  expect(router.url).toBe(url);
});
