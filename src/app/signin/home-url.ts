import type { UserModel } from './user.model';

/**
 * The first screen of a signed-in user: the dashboard of their role, or the profile without a role. The route table
 * sends the address of a dashboard that doesn't exist yet on to the profile.
 */
export function homeUrl(user: Pick<UserModel, 'isEstimator' | 'isFieldworker'>): string {
  if (user.isEstimator) return '/estimator/dashboard';
  return user.isFieldworker ? '/fieldworker/dashboard' : '/profile';
}
