import { inject, Service } from '@angular/core';
import { Router, UrlTree } from '@angular/router';
import type { Estimate } from '../../../../server/estimates/records';
import type { Workorder } from '../../../../server/workorders/records';
import { BROWSER } from '../../core/platform/browser';
import { AskService } from '../../offline/ask.service';
import { UserService } from '../../signin/user.service';

const INVOICE = '/estimator/client/project/invoice';
const JOB = '/estimator/workorder/appointment';

/** Opens the company's records from links in messages. */
@Service()
export class RecordLinksService {
  private readonly server = inject(AskService);
  private readonly router = inject(Router);
  private readonly users = inject(UserService);
  private readonly browser = inject(BROWSER);

  /**
   * Opens a link. An estimator with the right to clients sees the records of their own company in the app; everything
   * else opens in the browser. Must be called in the user's tap. `isWanted` returns whether the user still waits when
   * the server has answered.
   */
  async follow(link: Element, isWanted: () => boolean): Promise<void> {
    const [route, invoice, job, client] = ['routerLink', 'partialInvoice', 'jobData', 'client'].map(
      (name) => link.getAttribute(name) ?? '',
    );
    const isOwn = route.startsWith('/');
    const { isEstimator, permissions } = this.users.user();
    if (!isOwn || !isEstimator || !permissions.CL) {
      return this.browser.openPage(link.getAttribute('fakehref') ?? '');
    }
    const queryParams = client ? { tab: 1 } : {};
    const target =
      (invoice && (await this.invoice(invoice))) ||
      (job && (await this.job(job))) ||
      (!invoice && !job && this.router.createUrlTree([route], { queryParams }));
    if (target && isWanted()) await this.router.navigateByUrl(target);
  }

  private async invoice(number: string): Promise<UrlTree | undefined> {
    const [project] = number.split('-');
    const estimate = await this.estimateOf(project);
    const invoice = estimate?.invoices.find(({ invoice_no }) => invoice_no === number);
    return invoice && this.router.createUrlTree([INVOICE, project, invoice.id]);
  }

  /** Finds the address of a job's screen. `job` consists of the number of its work order and its own id. */
  private async job(job: string): Promise<UrlTree | undefined> {
    const [number, event_id] = job.split('/');
    const workorder_id = (await this.estimateOf(number.split('-')[0]))?.workorder?.id;
    if (!workorder_id) return undefined;
    const workorder = await this.get<Workorder>(`/workorders/fetch/${workorder_id}`);
    const event = workorder?.schedules?.find(({ id }) => String(id) === event_id);
    if (!event) return undefined;
    const [date, start_time] = event.event_date_time.split(' ');
    const { team_id } = event.team;
    return this.router.createUrlTree([JOB], {
      queryParams: { team_id, date, workorder_id, start_time, event_id },
      queryParamsHandling: 'merge',
    });
  }

  private async estimateOf(project: string): Promise<Estimate | undefined> {
    return (await this.get<{ estimate?: Estimate }>(`/project/details/${project}`))?.estimate;
  }

  private async get<T>(path: string): Promise<T | undefined> {
    const answer = await this.server.get<T>(path);
    if (answer.failure && answer.failure !== 'left') this.server.tell(answer);
    return answer.data;
  }
}
