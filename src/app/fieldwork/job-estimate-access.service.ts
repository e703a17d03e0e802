import { inject, Service } from '@angular/core';
import { ActivatedRouteSnapshot, GuardResult, Router } from '@angular/router';
import { areIdsEqual } from '../core/records';
import type { PermissionCodes } from '../signin/user.model';
import { UserService } from '../signin/user.service';
import { EventsService } from './events.service';

/** Says who may open the screens on which a crew works on its job's estimate. */
@Service()
export class JobEstimateAccess {
  private readonly events = inject(EventsService);
  private readonly router = inject(Router);
  private readonly users = inject(UserService);

  /** The editor, in which a crew adds work. */
  editor(route: ActivatedRouteSnapshot): Promise<GuardResult> {
    const { client_id, lead_id, estimate_id } = route.queryParams;
    return this.open(
      route,
      { client_id, lead_id, estimate_id },
      (rights) => !!rights.fwAdditionalWork,
    );
  }

  /**
   * The screen on which the client signs. It shows prices, so it isn't for crews that add work without seeing any.
   */
  signature(route: ActivatedRouteSnapshot): Promise<GuardResult> {
    return this.open(
      route,
      { estimate_id: route.params['id'] },
      ({ fwAdditionalWork, SCPI }) => fwAdditionalWork === 1 && !!SCPI,
    );
  }

  /**
   * Whether the user leads the crew of the job that the address names, has the rights, and asks for that job's own records.
   * Anybody else of the crew gets to the job instead. A job that the device has needs no network.
   */
  private async open(
    { params }: ActivatedRouteSnapshot,
    asked: Partial<Record<'client_id' | 'lead_id' | 'estimate_id', unknown>>,
    hasRights: (rights: PermissionCodes) => boolean,
  ): Promise<GuardResult> {
    const user = this.users.user();
    const { job_id, job_date } = params as Record<string, string>;
    const job =
      (await this.events.event(job_id)) ?? (await this.events.fetch(Number(job_id), job_date)).data;
    if (!job) return this.router.parseUrl('/fieldworker/dashboard');

    const ids = Object.entries(asked) as [keyof typeof asked, unknown][];
    const mayOpen =
      areIdsEqual(job.team_leader_user_id, user.id) &&
      hasRights(user.permissions) &&
      ids.every(([name, id]) => areIdsEqual(job[name], id));
    return mayOpen || this.router.createUrlTree(['/fieldworker/job', job_id, job_date]);
  }
}
