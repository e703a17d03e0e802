import type { UserModel } from './user.model';

/** Address of a signed-in user's first screen: the dashboard of their role, or the profile without a role. */
export function homeUrl(user: Pick<UserModel, 'isEstimator' | 'isFieldworker'>): string {
  if (user.isEstimator) return '/estimator/dashboard';
  return user.isFieldworker ? '/fieldworker/dashboard' : '/profile';
}
