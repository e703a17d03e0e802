/*
 * Holds the state behind the work order's tab: its status, its jobs, and what may be done with
 * them. The work order comes from the project, while its jobs are fetched on their own and loaded
 * anew when the project is loaded or the connection changes. Changes go out through the menu
 * service, the base class and ProjectService. Much here reads the work order without a check, so
 * the template may use those members only once there is one.
 */
import {
  Component,
  computed,
  effect,
  inject,
  resource,
  ResourceRef,
  untracked,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { DateFormatPipe } from '../../../company/format/date-format.pipe';
import type { WorkorderScheduleModel } from '../../../company/models/workorder.model';
import { WorkorderMenuService } from '../../../workorders/workorder-menu.service';
import { workorderTone } from '../../../workorders/workorder-tone';
import { WorkorderService } from '../../../workorders/workorder.service';
import { ProjectFilesComponent } from '../files/project-files.component';
import { ClientProjectEstimateItemsComponent } from '../lines/client-project-estimate-items.component';
import { mayChangeStatus } from '../status/may-change-status';
import { ProjectTabBase } from '../project-tab.base';
import { ClassificationFactComponent } from '../tab-parts/classification-fact.component';
import { EstimatorNameComponent } from '../tab-parts/estimator-name.component';
import { PaidRowComponent } from '../tab-parts/paid-row.component';
import { PlaceFactsComponent } from '../tab-parts/place-facts.component';
import { RecordNotesComponent } from '../tab-parts/record-notes.component';
import { ClientProjectCalculationComponent } from '../totals/client-project-calculation.component';
import { addons, equipments, teamRequirements, tools } from './work-needs';
import { WorkorderJobsComponent } from './workorder-jobs.component';
import { RecordPageComponent } from '../tab-parts/record-page.component';
import { StatusButtonComponent } from '../tab-parts/status-button.component';

/** The project's tab with the work order: what the sold work needs, and when it is done. */
@Component({
  selector: 'app-client-project-workorder',
  imports: [
    ClassificationFactComponent,
    ClientProjectCalculationComponent,
    ClientProjectEstimateItemsComponent,
    DateFormatPipe,
    EstimatorNameComponent,
    PaidRowComponent,
    PlaceFactsComponent,
    ProjectFilesComponent,
    RecordNotesComponent,
    RecordPageComponent,
    StatusButtonComponent,
    TranslatePipe,
    WorkorderJobsComponent,
  ],
  templateUrl: './client-project-workorder.component.html',
})
export class ClientProjectWorkorderComponent extends ProjectTabBase {
  private readonly menus = inject(WorkorderMenuService);
  private readonly workorders = inject(WorkorderService);

  // ── the status ──

  private readonly status = computed(() => {
    // The name that came with the work order goes along with the id, as an empty text if there is
    // none.
    const { statusId, status } = this.workorder()!;
    return this.config.workorderStatus(statusId, status?.woStatusName ?? '');
  });
  /**
   * Name and tone come from the same status, so the text and its colour belong together.
   */
  protected readonly state = computed(() => {
    const status = this.status();
    return { name: status.name, tone: workorderTone(status) };
  });
  /**
   * A work order without a date counts as not locked.
   */
  protected readonly isFinancialLocked = computed(() => {
    const { dateCreated } = this.workorder()!;
    return !!dateCreated && this.config.financialLocked(dateCreated);
  });
  protected readonly canChangeStatus = computed(
    () =>
      this.config.online() &&
      !!this.config.permissions().CHNGESTS &&
      mayChangeStatus(this.config, 'workorder', this.workorder()!),
  );

  // ── what the work needs ──

  protected readonly needs = { teamRequirements, equipments, tools, addons };

  /** The work order's jobs, which a project comes without. After a failed reload the known ones stay. */
  private readonly fetched: ResourceRef<WorkorderScheduleModel[] | undefined> = resource({
    // While there is no work order the id is undefined, and the loader isn't run. Another id
    // starts a load of its own.
    params: () => this.workorder()?._id,
    loader: async ({ params }) => {
      // Read before the wait: what counts is the connection with which the request began, not the
      // one at its end.
      const isOnline = this.config.online();
      // A reload keeps the former value while it runs, so the jobs known so far can be picked up
      // here.
      const known = untracked(this.fetched.value);
      // Only a missing answer falls back to the known jobs; an empty list is an answer. Offline,
      // an empty list becomes undefined below: schedules then turns to the project's own copy, and
      // canSchedule stays false, since it asks for a list known to be empty.
      const schedules = (await this.workorders.fetch(params))?.schedules ?? known;
      // a cached work order may be older than its first job
      return isOnline || schedules?.length ? schedules : undefined;
    },
  });
  /**
   * An empty list that was fetched is kept, as ?? passes over only null and undefined.
   */
  protected readonly schedules = computed(
    () => this.fetched.value() ?? this.workorder()?.schedules ?? [],
  );

  /** Whether the work can be scheduled, as it has no job yet. */
  protected readonly canSchedule = computed(
    () =>
      this.config.online() &&
      !this.status().finished &&
      this.fetched.value()?.length === 0 &&
      !!this.estimate()?.items?.some(({ invoiceId }) => !invoiceId),
  );

  /**
   * The effect calls loads and online just to depend on them: a change of either reloads the jobs,
   * though the work order's id stays the same. Within untracked, whatever reload reads doesn't
   * become a dependency, which could otherwise set off the effect again.
   */
  constructor() {
    super();
    effect(() => {
      this.projects.loads();
      this.config.online();
      untracked(() => this.fetched.reload());
    });
  }

  protected schedule(): void {
    void this.menus.openSchedule(this.workorder()!);
  }

  protected openChangeStatusModal(): void {
    const { _id: entityId, statusId } = this.workorder()!;
    this.changeStatus({ type: 'workorder', entityId, statusId });
  }

  /**
   * The choice is put in two forms. For 'finish' and false, the change to the record is {
   * requireFinishForm: false }, while the request takes the kind and the flag. The request is
   * passed as a function, so it starts only when save calls it.
   */
  protected requireForm(kind: 'start' | 'finish', isOn: boolean): void {
    const workorder = this.workorder()!;
    const change = kind === 'start' ? { requireStartForm: isOn } : { requireFinishForm: isOn };
    const send = () => this.workorders.changeRequireForm(workorder._id, kind, isOn);
    void this.projects.save('workorder', workorder, change, send);
  }

  protected menu(): void {
    // Shared by both entries of the menu that would lead to where the user already is.
    const isHere = { hidden: true };
    this.menus.workorderMenu(this.client(), this.lead(), this.estimate(), this.workorder()!, {
      workorderProfile: isHere,
      clientProfile: isHere,
    });
  }
}
