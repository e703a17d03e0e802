import { inject } from '@angular/core';
import { CanActivateFn, Router, UrlTree } from '@angular/router';
import { CoreService } from '../../core/core.service';
import { LocalStorageService } from '../../core/local-storage.service';
import type { UserModel } from '../../signin/user.model';
import { LAST_PAGE_KEY, Role, UserService } from '../../signin/user.service';
import { homeUrl } from '../../signin/home-url';

/** Guards the sign-in screens, which aren't available to signed-in users. */
export const GuestGuard: CanActivateFn = async () => {
  const router = inject(Router);
  const user = await signedInUser();
  return user ? router.parseUrl(homeUrl(user)) : true;
};

/** Guards the screens for all signed-in users. */
export const AuthorizedGuard: CanActivateFn = async (_, { url }) => {
  const signIn = injectSignIn(url);
  return !!(await signedInUser()) || signIn();
};

export const EstimatorGuard: CanActivateFn = async (_, { url }) => {
  const router = inject(Router);
  const signIn = injectSignIn(url);
  const core = inject(CoreService);
  const useRole = injectRole();
  const user = await signedInUser();
  if (!user) return signIn();
  if (user.isEstimator) return useRole('estimator');
  if (user.isFieldworker) return router.parseUrl(homeUrl(user));
  core.emit('logout');
  core.emit('sessionEnded');
  // returning false at the start of the app would leave it without any screen
  return router.parseUrl('/');
};

export const FieldworkerGuard: CanActivateFn = async (_, { url }) => {
  const router = inject(Router);
  const signIn = injectSignIn(url);
  const useRole = injectRole();
  const user = await signedInUser();
  if (!user) return signIn();
  if (user.isFieldworker) return useRole('fieldworker');
  return router.parseUrl(homeUrl(user));
};

/** Returns a function that redirects to the sign-in screen, from which the user gets to the requested URL. */
function injectSignIn(url: string): () => UrlTree {
  const router = inject(Router);
  const storage = inject(LocalStorageService);
  return () => {
    // a step back after a sign-out isn't a request for that screen
    if (!router.navigated) storage.setUnprefixed(LAST_PAGE_KEY, url);
    return router.parseUrl('/');
  };
}

async function signedInUser(): Promise<UserModel | null> {
  const users = inject(UserService);
  await users.restored;
  return users.isAuthorized() ? users.user() : null;
}

export type ChosenRole = Exclude<Role, ''>;

/** Returns a function that sets the role in which the user works, according to the area that they enter. */
export function injectRole(): (role: ChosenRole) => true {
  const users = inject(UserService);
  return (role) => {
    users.useRole(role);
    return true;
  };
}
