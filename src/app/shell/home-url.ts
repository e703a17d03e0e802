import { inject } from '@angular/core';
import { Router } from '@angular/router';
import { UserModel } from '../signin/user.model';

/**
 * Where a signed-in user first stands: on the dashboard of his role once there is one, until then on his profile.
 * After an `await`, hand in the router.
 */
export function homeUrl(
  user: Pick<UserModel, 'isEstimator' | 'isFieldworker'>,
  router = inject(Router),
): string {
  const area = user.isEstimator ? 'estimator' : user.isFieldworker ? 'fieldworker' : 'none';
  const hasDashboard = router.config.some(
    ({ path, children }) => path === area && children?.some((child) => child.path === 'dashboard'),
  );
  return hasDashboard ? `/${area}/dashboard` : '/profile';
}
