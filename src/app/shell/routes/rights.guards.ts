import { inject, Injector } from '@angular/core';
import { ActivatedRouteSnapshot, CanActivateFn, GuardResult, Router } from '@angular/router';
import { areIdsEqual } from '../../core/records';
import type { PermissionCodes } from '../../signin/user.model';
import { UserService } from '../../signin/user.service';

/** Guards the screens of clients and sales. Who may not see the company's clients gets to the dashboard. */
export const ClientsGuard: CanActivateFn = () =>
  !!inject(UserService).user().permissions.CL || inject(Router).parseUrl('/estimator/dashboard');

/** Guards the editor in which a crew adds work to its job's estimate. */
export const AddedWorkGuard: CanActivateFn = (route) => {
  const { client_id, lead_id, estimate_id } = route.queryParams;
  return mayOpenEstimate(
    route,
    { client_id, lead_id, estimate_id },
    (rights) => !!rights.fwAdditionalWork,
  );
};

/**
 * Guards the screen on which a crew has the client sign its job's estimate. It shows prices, so it isn't for crews that
 * add work without seeing any.
 */
export const JobSignatureGuard: CanActivateFn = (route) =>
  mayOpenEstimate(
    route,
    { estimate_id: route.params['id'] },
    ({ fwAdditionalWork, SCPI }) => fwAdditionalWork === 1 && !!SCPI,
  );

/**
 * Whether the user leads the crew of the job that the address names, has the rights, and asks for that job's own records.
 * Anybody else of the crew gets to the job instead. A job that the device has needs no network.
 */
async function mayOpenEstimate(
  { params }: ActivatedRouteSnapshot,
  asked: Partial<Record<'client_id' | 'lead_id' | 'estimate_id', unknown>>,
  hasRights: (rights: PermissionCodes) => boolean,
): Promise<GuardResult> {
  const [router, injector] = [inject(Router), inject(Injector)];
  const user = inject(UserService).user();
  const { job_id, job_date } = params as Record<string, string>;
  const { EventsService } = await import('../../fieldwork/events.service');
  const events = injector.get(EventsService);
  const job = (await events.event(job_id)) ?? (await events.fetch(Number(job_id), job_date)).data;
  if (!job) return router.parseUrl('/fieldworker/dashboard');

  const ids = Object.entries(asked) as [keyof typeof asked, unknown][];
  const mayOpen =
    areIdsEqual(job.team_leader_user_id, user.id) &&
    hasRights(user.permissions) &&
    ids.every(([name, id]) => areIdsEqual(job[name], id));
  return mayOpen || router.createUrlTree(['/fieldworker/job', job_id, job_date]);
}
