/*
 * Sends different users through the four guards and checks the address where they end up, whether
 * they are still signed in, and the role that their requests carry. The route table is a small
 * copy of the app's structure without components, so the guards and their redirects alone decide
 * the outcome.
 */
import { TestBed } from '@angular/core/testing';
import { CanActivateFn, Route, Router } from '@angular/router';
import { HttpService } from '../../core/http.service';
import { signedIn, startApp } from '../../signin/session.testing';
import { AuthorizedGuard, EstimatorGuard, FieldworkerGuard, GuestGuard } from './app.guards';

/**
 * The empty `children` of the inner route make it valid, as the router rejects a route that has
 * neither a component, a redirect nor children.
 */
const area = (path: string, guard: CanActivateFn, screen: string): Route => ({
  path,
  canActivate: [guard],
  children: [{ path: screen, children: [] }],
});
/**
 * Two areas share the empty path. `/profile` gets past the first one, as that has no such child,
 * and so meets `AuthorizedGuard` instead of `GuestGuard`.
 */
const routes = [
  area('', GuestGuard, ''),
  area('fieldworker', FieldworkerGuard, 'dashboard'),
  area('estimator', EstimatorGuard, 'dashboard'),
  area('', AuthorizedGuard, 'profile'),
  { path: '**', redirectTo: 'profile' },
];

const token = 'header.claims.signature';
const people = {
  nobody: {},
  'an estimator': signedIn(token, { isEstimator: true }),
  'a field worker': signedIn(token, { isFieldworker: true }),
  'who is both': signedIn(token, { isEstimator: true, isFieldworker: true }),
  'who is neither': signedIn(token, {}),
  'half a sign-in': { ...signedIn(token), quorvin_user: '' },
};

const [estimator, fieldworker] = ['/estimator/dashboard', '/fieldworker/dashboard'];

beforeEach(() => localStorage.clear());

// A row without `role` expects the user to be signed out at the end. An estimator's address does
// this to a user with neither role, whereas a field worker's address only leads them to
// `/profile`. The header says `worker` where the guard sets `fieldworker`.
it.each<[who: keyof typeof people, asked: string, url: string, role?: string]>([
  ['nobody', estimator, '/'],
  ['nobody', '/profile', '/'],
  ['an estimator', '/', estimator, 'estimator'],
  ['an estimator', fieldworker, estimator, 'estimator'],
  ['a field worker', '/', fieldworker, 'worker'],
  ['a field worker', estimator, fieldworker, 'worker'],
  ['who is both', '/', estimator, 'estimator'],
  ['who is both', fieldworker, fieldworker, 'worker'],
  ['who is neither', '/nowhere', '/profile', ''],
  ['who is neither', fieldworker, '/profile', ''],
  ['who is neither', estimator, '/'],
  ['half a sign-in', '/profile', '/'],
])('%s asks for %s and stands on %s', async (who, asked, url, role) => {
  startApp(people[who]);
  const router = TestBed.inject(Router);
  router.resetConfig(routes);
  await router.navigateByUrl(asked);
  const http = TestBed.inject(HttpService);
  // The sign-out that `EstimatorGuard` emits may still be going on when the navigation ends, so
  // the check is repeated until all three values fit.
  await vi.waitFor(() => {
    const isSignedIn = !!http.header('authorization');
    expect([router.url, isSignedIn, http.header('role')]).toEqual([url, role !== undefined, role]);
  });
});
