import { inject, Service } from '@angular/core';
import { Router } from '@angular/router';
import {
  ProjectDecisions,
  type Seen,
} from '../clients/projects/decisions/project-decisions.service';
import { FINISH, type OpenWork } from '../clients/projects/decisions/shared-finish.service';
import { injectLazy } from '../core/inject-lazy';
import { deepClone, isTemporaryId } from '../core/records';
import type { ChangeOutcome } from '../offline/changes.service';
import { RecordListService } from '../offline/lists/record-list.base';
import { refusalMessage } from '../offline/replay/outcome';
import { isUnclear } from '../offline/ask.service';
import { ConfigService } from '../company/config.service';
import type { EntityFilters } from '../company/filters/filters.model';
import type { LeadModel } from '../company/models/lead.model';
import { leadTexts } from '../company/models/searched-texts';
import type { RawWorkorder, WorkorderModel } from '../company/models/workorder.model';
import { UserService } from '../signin/user.service';
import { UxService } from '../company/ux.service';
import { Confirmation } from './confirmation.service';
import {
  NOTES_PATH,
  notesBody,
  notesIn,
  WorkorderNotes,
  withQueuedNotes,
} from './shared-notes.service';
import { WorkorderCache } from './workorder-cache.service';
import { workorderListBody, workorderPasses } from './workorder-filters';

/** Whether an appointment may be saved while a new event has no work order. The app's screens neither set nor ask it. */
export type SaveWithUnselectedWOMode = 'allowed' | 'notAllowed' | 'unset';

/** Loads and changes the company's work orders. */
@Service()
export class WorkorderService extends RecordListService<WorkorderModel, 'workorder'> {
  private readonly config = inject(ConfigService);
  private readonly decisions = inject(ProjectDecisions);
  private readonly confirmation = inject(Confirmation);
  private readonly router = inject(Router);
  private readonly ux = inject(UxService);
  private readonly users = inject(UserService);
  // the project's services inject this one
  private readonly projects = injectLazy(
    async () => (await import('../clients/projects/project.service')).ProjectService,
  );
  private readonly kept = inject(WorkorderCache);
  /** Notes whose save has failed, by their work orders' ids: after a fault the server may have them all the same. */
  private readonly tried = new Map<number, WorkorderNotes[]>();

  readonly filters = this.listFilters;

  constructor() {
    super('workorders', 'workorder');
    this.core.on('logout').subscribe(() => this.tried.clear());
  }

  /** Loads a work order. Without an answer, or if the server doesn't have it yet, the cached one is returned. */
  async fetch(id: number | string): Promise<WorkorderModel | undefined> {
    const serverId = isTemporaryId(id) && (await this.serverIdOf(id));
    if (serverId) return this.fetch(serverId);
    if (!this.online() || isTemporaryId(id)) return this.kept.get(id);
    const before = await this.work.readToShow();
    const answer = await this.ask.get<RawWorkorder>(`/workorders/fetch/${id}`);
    if (isUnclear(answer)) return this.kept.get(id);
    const { data } = answer;
    const waiting = await this.work.readToShow(before);
    const estimate = data?.estimate && withQueuedNotes(data.estimate, Number(id), waiting);
    const workorder = this.ux.getFormattedWorkorder(data && { ...data, estimate });
    // the screens tick lines in what they get
    if (workorder) void this.storeWorkorders([deepClone(workorder)]);
    return workorder;
  }

  /** Reads a work order from the cache. */
  fromCache(id: number): Promise<WorkorderModel | undefined> {
    return this.kept.get(id);
  }

  /** Deletes a work order, given as the user has `seen` it, after asking them. True once the server has deleted it. */
  delete(id: number, leadId: number, seen?: Seen): Promise<boolean> {
    return this.deleteRecord('/workorders/delete', id, () =>
      this.decisions.mayDelete('workorder', id, leadId, 'a.confirmDeletionWo', seen),
    );
  }

  /**
   * Changes the status of a work order; status 0 stands for the company's first one for finished work. `seen`: the work
   * that the user finishes by it; if there is other work by now, they are asked. Returns false after a failure, of which
   * the user is told.
   */
  async changeStatus(
    id: number | string,
    statusId: number | string,
    seen?: OpenWork,
  ): Promise<boolean> {
    const body = { workorder_id: id, workorder_status_id: statusId };
    const onRefused = (reply: unknown) => {
      const message = refusalMessage(reply) || this.translate.instant('a.statusWasNotChanged');
      this.ask.tell({ message });
      return true;
    };
    const outcome = seen
      ? await this.changes.update(FINISH, { body, seen, onRefused })
      : await this.changes.send(FINISH, body, undefined, onRefused);
    return outcome !== 'failed';
  }

  /**
   * Changes a work order's notes; a missing note stays as it is. `before` are the notes when the user began. Returns
   * the notes merged with colleagues' changes, or undefined after a failure, of which the user is told. `onStored` is
   * called once the change is in the queue. `isWanted`: see `ChangesService.update`.
   */
  async updateNote(
    id: number,
    notes: WorkorderNotes,
    before: WorkorderNotes,
    onStored?: () => void,
    isWanted?: () => boolean,
  ): Promise<WorkorderNotes | undefined> {
    let saved = notes;
    // the reply only shows a failure by a missing "Saved successfully"
    let isSaved = true;
    const tried = this.tried.get(id) ?? [];
    const versions = tried.length ? [{}, ...tried] : [];
    const outcome = await this.changes.update(NOTES_PATH, {
      body: notesBody(id, notes),
      seen: notesBody(id, before),
      earlier: versions.map((one) => notesBody(id, { ...before, ...one })),
      onTaken: (reply, sent) => {
        isSaved = (reply as { message?: string }).message === 'Saved successfully';
        saved = { ...notes, ...notesIn(sent ?? {}) };
      },
      onStored,
      isWanted,
    });
    if (!isSaved) this.ask.tell({});
    if (!isSaved || outcome === 'failed') {
      this.tried.set(id, [...tried, notes]);
      return undefined;
    }
    this.tried.delete(id);
    void this.kept.change(id, ({ estimate, ...copy }) => ({
      ...copy,
      ...saved,
      estimate: estimate && { ...estimate, ...saved },
    }));
    return saved;
  }

  /** Sets whether the crew must fill a form before it starts, or when it is done. */
  async changeRequireForm(
    id: number,
    kind: 'start' | 'finish',
    isOn: boolean,
  ): Promise<ChangeOutcome> {
    const outcome = await this.changes.send('/workorders/change_require_forms', {
      workorder_id: id,
      require_form: isOn,
      form_type: kind,
    });
    const change = kind === 'start' ? { requireStartForm: isOn } : { requireFinishForm: isOn };
    if (outcome !== 'failed') void this.kept.change(id, (copy) => ({ ...copy, ...change }));
    return outcome;
  }

  /** Opens the work order's PDF. `eventId` is the job for which it is printed. */
  async showPdf(id: number, eventId?: number): Promise<void> {
    const url = `${this.config.url()}app/workorders/showpdf/${id}/${eventId ?? ''}`;
    await this.router.navigate(['/pdf'], { queryParams: { url } });
  }

  /** Opens the project of a work order, or what the device has of it. */
  async navigateToProfile(id?: number, leadId?: number): Promise<void> {
    if (id || leadId) await (await this.projects()).openProfile('workorder', leadId, id);
  }

  /**
   * Confirms a lead's estimate. `onTaken` gets the server's reply. If the confirmation is queued, `id` is that of the
   * provisional work order.
   */
  async confirmEstimate(
    lead: LeadModel,
    onTaken: (reply: unknown) => void,
  ): Promise<{ outcome: ChangeOutcome; id?: number }> {
    const { outcome, workorder } = await this.confirmation.confirm(lead, onTaken);
    if (workorder) await this.storeWorkorders([workorder]);
    return { outcome, id: workorder?._id };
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

  protected cachedRecords(isWanted?: (id: number) => boolean): Promise<WorkorderModel[]> {
    return this.kept.all(isWanted);
  }

  protected dropCached(ids: number[]): Promise<void> {
    return this.kept.remove(...ids);
  }

  protected passes(workorder: WorkorderModel, filters: EntityFilters): boolean {
    return workorderPasses(workorder, filters, this.users.estimators());
  }

  protected texts({ no, address, city, lead, client }: WorkorderModel) {
    return [no, address, city, ...leadTexts(lead, client)];
  }

  // Part of the service's interface, not used by the app's screens.

  readonly workorders = this.list.rows.asReadonly();
  readonly currentWOListTotal = this.list.total;

  private saveMode: SaveWithUnselectedWOMode = 'unset';

  setSaveWithUnselectedWO(mode: SaveWithUnselectedWOMode): void {
    this.saveMode = mode;
  }

  notSaveWithUnselectedWO(): boolean {
    return this.saveMode === 'notAllowed';
  }
}
