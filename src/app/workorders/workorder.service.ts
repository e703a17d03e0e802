import { inject, Service } from '@angular/core';
import { isTemporaryId } from '../core/records';
import { Pager } from '../offline/lists/pager';
import { RecordCopies } from '../offline/lists/record-copies.store';
import { RecordListService } from '../offline/lists/record-list.base';
import { roomFor } from '../offline/lists/room';
import { isUnanswered } from '../signin/ask.service';
import type { EntityFilters } from '../signin/filters/filters.model';
import type { RawWorkorder, WorkorderModel } from '../signin/models/workorder.model';
import { UserService } from '../signin/user.service';
import { UxService } from '../signin/ux.service';
import { workorderListBody, workorderPasses } from './workorder-filters';

/** The longest page that the server gives. */
const ALL = 9999;

/** The company's work orders. */
@Service()
export class WorkorderService extends RecordListService<WorkorderModel, 'workorder'> {
  private readonly ux = inject(UxService);
  private readonly users = inject(UserService);
  private readonly kept = new RecordCopies<WorkorderModel>('workorder', roomFor(30));

  private readonly all = new Pager<WorkorderModel, EntityFilters>({
    online: this.online,
    page: (filters, page, isWanted) =>
      this.askPage([`/workorders/get/${page}/${ALL}`, workorderListBody(filters)], page, isWanted),
    stored: (filters) => this.stored(filters),
  });

  readonly workorders = this.list.rows.asReadonly();
  readonly allWorkorders = this.all.rows.asReadonly();
  readonly currentWOListTotal = this.list.total;
  readonly filters = this.listFilters;

  constructor() {
    super('workorders', 'workorder');
    this.core.on('logout').subscribe(() => this.all.clear());
  }

  /** All that pass the filters, in one request. */
  loadAll(): Promise<boolean> {
    return this.all.start(this.filters());
  }

  /** Without an answer, and for a work order that the server doesn't have yet, the device's copy. */
  async fetch(id: number | string): Promise<WorkorderModel | undefined> {
    const serverId = isTemporaryId(id) && (await this.serverIdOf(id));
    if (serverId) return this.fetch(serverId);
    if (!this.online() || isTemporaryId(id)) return this.kept.get(id);
    const answer = await this.ask.get<RawWorkorder>(`/workorders/fetch/${id}`);
    return isUnanswered(answer) ? this.kept.get(id) : this.ux.getFormattedWorkorder(answer.data);
  }

  /** Status 0 is the company's first for finished work. False, and the user is told, when it wasn't changed. */
  async changeStatus(id: number | string, statusId: number | string): Promise<boolean> {
    const body = { workorder_id: id, workorder_status_id: statusId };
    const { failure, message } = await this.ask.post('/workorders/update_status', body);
    if (failure && failure !== 'left') {
      this.ask.tell({ message: message || this.translate.instant('a.statusWasNotChanged') });
    }
    return !failure;
  }

  storeWorkorders(workorders: WorkorderModel[]): Promise<void> {
    return this.kept.put(workorders, ({ _id }) => _id);
  }

  protected request(filters: EntityFilters, page: number): [string, unknown] {
    return [`/workorders/get/${page}`, workorderListBody(filters)];
  }

  protected recordsOf(data: RawWorkorder[]): WorkorderModel[] {
    return data.map((raw) => this.ux.getFormattedWorkorder(raw));
  }

  protected keep(workorders: WorkorderModel[]): Promise<void> {
    return this.storeWorkorders(workorders);
  }

  protected copies(): Promise<WorkorderModel[]> {
    return this.kept.all();
  }

  protected dropCopies(ids: number[]): Promise<void> {
    return this.kept.remove(...ids);
  }

  protected passes(workorder: WorkorderModel, filters: EntityFilters): boolean {
    return workorderPasses(workorder, filters, this.users.estimators());
  }

  protected texts({ no, address, city, client }: WorkorderModel) {
    return [no, address, city, client?.name];
  }
}
