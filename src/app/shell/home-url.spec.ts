/*
 * Checks `homeUrl` with bare route tables; handing in the router avoids the need for an injection
 * context.
 */
import { Router } from '@angular/router';
import { homeUrl } from './home-url';

const screen = (path: string) => ({ path, children: [{ path: 'dashboard' }] });

// The first row shows that estimator wins over fieldworker, the third that another role's
// dashboard doesn't count.
it.each([
  [{ isEstimator: true, isFieldworker: true }, [screen('estimator')], '/estimator/dashboard'],
  [{ isEstimator: false, isFieldworker: true }, [screen('fieldworker')], '/fieldworker/dashboard'],
  [{ isEstimator: false, isFieldworker: true }, [screen('estimator')], '/profile'],
  [{ isEstimator: false, isFieldworker: false }, [screen('')], '/profile'],
])('leads %o to the first screen that exists', (user, config, url) => {
  expect(homeUrl(user, { config } as unknown as Router)).toBe(url);
});
