import { inject, Injector } from '@angular/core';
import { CanActivateFn, Router } from '@angular/router';
import { UserService } from '../../signin/user.service';

/** Guards the screens of clients and sales. Who may not see the company's clients gets to the dashboard. */
export const ClientsGuard: CanActivateFn = () =>
  !!inject(UserService).user().permissions.CL || inject(Router).parseUrl('/estimator/dashboard');

/** Guards a screen on which a crew works on its job's estimate. */
export const jobEstimateGuard =
  (screen: 'editor' | 'signature'): CanActivateFn =>
  async (route) => {
    const injector = inject(Injector);
    const { JobEstimateAccess } = await import('../../fieldwork/job-estimate-access.service');
    return injector.get(JobEstimateAccess)[screen](route);
  };
