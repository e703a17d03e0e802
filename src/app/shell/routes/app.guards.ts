import { inject } from '@angular/core';
import { CanActivateFn, Router } from '@angular/router';
import { CoreService } from '../../core/core.service';
import { HttpService } from '../../core/http.service';
import type { UserModel } from '../../signin/user.model';
import { Role, UserService } from '../../signin/user.service';
import { homeUrl } from '../../signin/home-url';

/** The sign-in screens: closed to who is signed in. */
export const GuestGuard: CanActivateFn = async () => {
  const router = inject(Router);
  const user = await signedInUser();
  return user ? router.parseUrl(homeUrl(user)) : true;
};

/** The screens of everybody who is signed in. */
export const AuthorizedGuard: CanActivateFn = async () => {
  const router = inject(Router);
  return !!(await signedInUser()) || router.parseUrl('/');
};

export const EstimatorGuard: CanActivateFn = async () => {
  const router = inject(Router);
  const core = inject(CoreService);
  const useRole = injectRole();
  const user = await signedInUser();
  if (!user) return router.parseUrl('/');
  if (user.isEstimator) return useRole('estimator');
  if (user.isFieldworker) return router.parseUrl(homeUrl(user));
  core.emit('logout');
  return false;
};

export const FieldworkerGuard: CanActivateFn = async () => {
  const router = inject(Router);
  const useRole = injectRole();
  const user = await signedInUser();
  if (!user) return router.parseUrl('/');
  if (user.isFieldworker) return useRole('fieldworker');
  return router.parseUrl(homeUrl(user));
};

async function signedInUser(): Promise<UserModel | null> {
  const users = inject(UserService);
  await users.restored;
  return users.isAuthorized() ? users.user() : null;
}

export type ChosenRole = Exclude<Role, ''>;

/** The area that a user enters decides which role he works in. */
export function injectRole(): (role: ChosenRole) => true {
  const users = inject(UserService);
  const http = inject(HttpService);
  return (role) => {
    users.role.set(role);
    http.set('role', role === 'fieldworker' ? 'worker' : role);
    return true;
  };
}
