import { computed, inject, Service, signal } from '@angular/core';
import { Router } from '@angular/router';
import { TranslateService } from '@ngx-translate/core';
import { filter, merge } from 'rxjs';
import { READING_TIME } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { CoreService } from '../../core/core.service';
import { listWhile } from '../../core/list-while';
import { areIdsEqual, isTemporaryId } from '../../core/records';
import { LeadService } from '../../leads/lead.service';
import { leftToRight } from '../../core/text';
import type { ChangeOutcome } from '../../offline/changes.service';
import { ProjectCache } from '../../offline/cache/project-cache.service';
import { refreshOnReturn } from '../../offline/lists/refresh-on-return.effect';
import { ReplayService } from '../../offline/replay/replay.service';
import { idOf, madeBy } from '../../offline/queue/temporary-ids';
import { isGone } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import { InvoiceService } from '../invoices/invoice.service';
import { type Found, ProjectReader } from './project-reader.service';
import type { Project, ProjectStage, ProjectTab, StageRecords } from './project.model';

type Changed = (project: Project) => Project;

const PROJECT = '/estimator/client/project';

/** The tabs that show records, each before the one from whose record it was made. */
const WAY = ['invoice', 'invoices', 'workorder', 'estimate', 'lead'] as const;

/** The open project: its records, its tab, and the ways to it. Its records are replaced, never changed in place. */
@Service()
export class ProjectService {
  private readonly alert = inject(AlertService);
  private readonly config = inject(ConfigService);
  private readonly cache = inject(ProjectCache);
  private readonly invoiceService = inject(InvoiceService);
  private readonly leads = inject(LeadService);
  private readonly reader = inject(ProjectReader);
  private readonly replay = inject(ReplayService);
  private readonly router = inject(Router);
  private readonly translate = inject(TranslateService);

  /** Id of the open project, which is that of its lead; 0 when none is open. */
  readonly projectId = signal(0);
  readonly tab = signal<ProjectTab | ''>('');
  /** Id of the invoice that the tab "invoice" shows. */
  readonly invoiceId = signal<number | undefined>(undefined);

  private readonly _project = signal<Project | undefined>(undefined);
  /** The changes that are being sent. */
  private readonly saves = signal<readonly { stage: ProjectStage; id: number; changed: Changed }[]>(
    [],
  );
  /** The open project. Undefined while it is loaded for the first time, or if that fails: then `isMissing` is true. */
  readonly project = computed(() => {
    const project = this._project();
    return project && this.saves().reduce((before, { changed }) => changed(before), project);
  });
  private readonly _isMissing = signal(false);
  readonly isMissing = this._isMissing.asReadonly();
  /** Whether a missing project may be there all the same: the server gave no answer, or had a fault. */
  readonly mayRetry = signal(false);
  private readonly _loads = signal(0);
  /** Number of loads that were shown. It grows when a tab has to load anew what the project comes without. */
  readonly loads = this._loads.asReadonly();
  readonly client = computed(() => this.project()?.client);
  readonly lead = computed(() => this.project()?.lead);
  readonly estimate = computed(() => this.project()?.estimate);
  readonly workorder = computed(() => this.project()?.workorder);
  readonly invoices = computed(() => this.project()?.invoices ?? []);
  readonly invoice = computed(() =>
    this.invoices().find(({ _id }) => areIdsEqual(_id, this.invoiceId())),
  );
  readonly payments = computed(() => this.project()?.payments ?? []);
  readonly files = computed(() => this.project()?.files ?? []);

  /** Whether the server can be asked about the project's estimate: there is network, and the server has it. */
  readonly canAsk = computed(() => this.config.online() && !isTemporaryId(this.estimate()?._id));

  /** The load that is under way; the answer to an earlier one is dropped. */
  private last?: object;
  /** The result of the latest load. Earlier loads of the same project return it, too. */
  private outcome?: Promise<boolean>;
  /** For each load that is under way, the changes made since it began, with the project's id: its answer may lack them. */
  private readonly changesSince = new Map<Changed[], number>();
  /** The record that is shown alone, without its project's screen. */
  private alone?: [stage: ProjectStage, id: number];

  constructor() {
    const core = inject(CoreService);
    core.on('logout').subscribe(() => this.close());
    // there may be more than the device knew, and what was made offline has got its number
    // what waits is sent first, or it would be gone from the screen for a moment
    const isBack$ = core.on('online').pipe(filter((isOnline) => !!isOnline && !this.isWaiting()));
    merge(core.on('sync'), isBack$).subscribe(() => {
      if (this.projectId()) void this.load();
      else if (this.alone) void this.loadRecord(...this.alone);
    });
    refreshOnReturn(() => this.refreshQuietly(), { whileOpen: true });
    this.leads.patched$.subscribe(({ id, patched }) => {
      if (areIdsEqual(id, this.lead()?._id))
        this.update((project) => ({ ...project, lead: patched(project.lead) }));
    });
  }

  /**
   * Loads a project, or the open one anew. Without an answer the cached one is used. False when the project isn't
   * there, as the user has been told, or when another one was asked for meanwhile.
   */
  async load(projectId?: number, withSpinner = false): Promise<boolean> {
    const { alone } = this;
    const id = projectId ?? this.projectId();
    const isShown = !!this._project() && areIdsEqual(id, this.projectId());
    const tellFault = isShown ? () => this.tellOutdated(id) : undefined;
    // the project of a single record isn't known before it is loaded
    if (alone && id === this.projectId())
      return this.open(id, withSpinner, (withChanges) =>
        this.reader.readAlone(...alone, withChanges, tellFault),
      );
    // nothing is open; an address without an id names a project that isn't there
    if (!id && projectId === undefined) return false;
    this.alone = undefined;
    return this.open(id, withSpinner, async (withChanges) => {
      const serverId = isTemporaryId(id) && (await this.leads.serverIdOf(id));
      return this.reader.read(serverId || id, withChanges, tellFault);
    });
  }

  /**
   * Tells the user that the project on the screen couldn't be loaded anew. Mostly that was to show a change that the server
   * has taken, so it mustn't sound as if the change had failed.
   */
  private tellOutdated(projectId: number): void {
    if (!areIdsEqual(projectId, this.projectId())) return;
    const callback = () => void this.load(undefined, true);
    const buttons = [{ text: this.translate.instant('c.tryAgain'), callback }];
    this.alert.question(
      { text: this.translate.instant('a.projectOutdated'), buttons },
      READING_TIME,
    );
  }

  /**
   * Opens the project of one record, for a screen that shows this record alone. If the project can't be loaded, it
   * holds what the device knows of the record.
   */
  async loadRecord(stage: ProjectStage, id: number): Promise<boolean> {
    this.tab.set(stage);
    this.invoiceId.set(stage === 'invoice' ? id : undefined);
    this.alone = [stage, id];
    return this.open(0, true, (withChanges) => this.reader.readAlone(stage, id, withChanges));
  }

  /**
   * Loads the project in the background: it stays as it is until there is an answer. When a colleague has deleted what
   * is on the screen, the user is told.
   */
  private async refreshQuietly(): Promise<void> {
    const id = this.lead()?._id;
    if (!id || isTemporaryId(id) || this.last) return;
    const load = (this.last = {});
    const { withChanges, end } = this.noteChanges(id);
    const { project, answer } = await this.reader.askServer(id, withChanges).finally(end);
    if (this.last !== load) return;
    this.last = undefined;
    if (!project) {
      this._isMissing.set(isGone(answer));
      if (!this.isMissing()) return;
      this._project.set(undefined);
      this.mayRetry.set(false);
      return;
    }
    const tab = WAY.find((one) => one === this.tab());
    const shown = tab && this.recordOf(tab);
    this.mayRetry.set(false);
    this.show(withChanges(project));
    this._loads.update((count) => count + 1);
    if (!shown || this.recordOf(tab)) return;
    const no = leftToRight(String(shown.no));
    this.alert.warning(`${this.translate.instant('a.deletedByColleague')} ${no}`);
  }

  /** Closes the project. Call it when its screen is left. */
  close(): void {
    this.last = undefined;
    this.alone = undefined;
    this.projectId.set(0);
    this.tab.set('');
    this.invoiceId.set(undefined);
    this._project.set(undefined);
  }

  /**
   * Shows a tab of the open project, and puts it into the address, without a step in the history. Where a record is shown
   * alone, its project opens.
   */
  setTab(tab: ProjectTab, invoiceId?: number): void {
    if (!this.isOnScreen()) return void this.openProfile(tab, this.projectId(), invoiceId);
    this.tab.set(tab);
    this.invoiceId.set(invoiceId);
    this.showAddress();
  }

  /**
   * Opens the screen of a project. `recordId` is that of the tab's record: it is shown alone if the project can't be
   * loaded without network, or lacks the record because it is newer than the cached project or waits to be made.
   * `replaceUrl`: "back" doesn't lead to the screen that is left.
   */
  async openProfile(
    tab: ProjectTab,
    projectId: number | string | null | undefined,
    recordId?: number,
    replaceUrl = false,
  ): Promise<void> {
    const id = Number(projectId) || 0;
    const path = pathOf(tab, id, tab === 'invoice' ? recordId : undefined);
    const isKnown = async () => {
      const isWaiting = isTemporaryId(recordId);
      if (this.config.online() && !isWaiting) return true;
      // a lead that the device has is the beginning of its project
      if (tab === 'lead') return !!(await this.reader.fromCache(id));
      const copy = await this.cache.get(id);
      const records = [copy?.estimate, copy?.workorder, ...(copy?.invoices ?? [])];
      return recordId ? records.some((one) => areIdsEqual(one?._id, recordId)) : !!copy;
    };
    if (id && (await isKnown())) return void this.router.navigateByUrl(path, { replaceUrl });

    const stages = ['estimate', 'workorder', 'invoice'] as const;
    const stage = stages.find((one) => one === tab);
    const profile = `/estimator/${stage}/profile/${recordId}`;
    if (stage && recordId && (await this.reader.readRecord(stage, recordId)))
      return void this.router.navigateByUrl(profile, { replaceUrl });
    this.alert.error(this.translate.instant('a.projectNotAvailable'));
  }

  /** Shows changes of a record, here and in the cache. Changes of another project's record are dropped. */
  change<S extends ProjectStage>(stage: S, id: number, changes: Partial<StageRecords[S]>): void {
    this.put(this.projectId(), edited(stage, id, changes));
  }

  /**
   * Shows a change at once, and takes it back when it is refused, of which `send` tells the user. A load that comes
   * meanwhile doesn't bring the old value back.
   */
  save<S extends ProjectStage>(
    stage: S,
    record: StageRecords[S],
    changes: Partial<StageRecords[S]>,
    send: () => Promise<ChangeOutcome>,
  ): Promise<ChangeOutcome> {
    const [projectId, id] = [this.projectId(), record._id];
    const changed = edited(stage, id, changes);
    const names = Object.keys(changes) as (keyof StageRecords[S])[];
    const before = Object.fromEntries(names.map((name) => [name, record[name]])) as typeof changes;
    // the app may be killed before the server has answered, and start without network
    this.putCached(projectId, changed);
    return listWhile(this.saves, { stage, id, changed }, async () => {
      const outcome = await send();
      if (outcome === 'failed') this.putCached(projectId, edited(stage, id, before));
      else this.put(projectId, changed);
      return outcome;
    });
  }

  /** Whether a change of the stage's shown record is being sent: its controls are disabled then. */
  isSaving(stage: ProjectStage): boolean {
    return this.saves().some(
      (save) => save.stage === stage && areIdsEqual(save.id, this[stage]()?._id),
    );
  }

  /** Applies a change to the open project, and to what a load brings meanwhile. */
  update(changed: Changed): void {
    const project = this.project();
    if (project) this.put(project.lead._id, changed);
  }

  /** Applies a change to the cached project, and on the screen. The project may be loading, or have been left since. */
  private put(projectId: number, changed: Changed): void {
    // the project of a single record isn't known before it is loaded
    for (const [changes, id] of this.changesSince)
      if (id ? areIdsEqual(id, projectId) : !this._project()) changes.push(changed);
    const project = this._project();
    if (project) this.show(changed(project));
    // the cached project may hold more than a record that is shown alone
    this.putCached(projectId, changed);
  }

  private putCached(projectId: number, changed: Changed): void {
    void this.cache.change(projectId, (copy) => changed(this.reader.fromCached(copy)));
  }

  /** Shows the project. If the tab's record has been deleted, by anybody, the tab changes to the one before it. */
  private show(project: Project): void {
    const tab = WAY.find((one) => one === this.tab());
    const record = tab && this.recordOf(tab);
    this._project.set(project);
    if (!record || this.isBeingMade(record._id) || this.router.currentNavigation()) return;
    const left = WAY.slice(WAY.indexOf(tab)).find((one) => this.recordOf(one));
    if (left && left !== tab) this.setTab(left);
  }

  /** Whether a queued request is about to make a record, which then disappears only until it has the server's id. */
  private isBeingMade(id: number): boolean {
    return this.replay
      .waiting()
      .filter(({ note }) => note.refusal === undefined)
      .some((entry) =>
        [entry.note.hold?.workorderId, ...madeBy(entry).map(idOf)].some((it) =>
          areIdsEqual(it, id),
        ),
      );
  }

  private recordOf(tab: (typeof WAY)[number]): { _id: number; no?: string | null } | undefined {
    return tab === 'invoices' ? this.invoices().at(0) : this[tab]();
  }

  /** Whether the project has a record that the server lacks. */
  private isWaiting(): boolean {
    const records = [this.estimate(), this.workorder(), ...this.invoices()];
    return records.some((record) => isTemporaryId(record?._id));
  }

  private isOnScreen(): boolean {
    return this.router.url.startsWith(PROJECT);
  }

  private showAddress(): void {
    const path = pathOf(this.tab(), this.projectId(), this.invoiceId());
    if (this.router.url !== path) void this.router.navigateByUrl(path, { replaceUrl: true });
  }

  private open(...args: Parameters<ProjectService['readAndShow']>): Promise<boolean> {
    return (this.outcome = this.readAndShow(...args));
  }

  private async readAndShow(
    projectId: number,
    withSpinner: boolean,
    read: (withChanges: Changed) => Promise<Found>,
  ): Promise<boolean> {
    if (!projectId || !areIdsEqual(projectId, this.projectId())) this._project.set(undefined);
    this.projectId.set(projectId);
    this._isMissing.set(false);
    const load = (this.last = {});
    const { withChanges, end } = this.noteChanges(projectId);
    const { project: found, mayRetry } = await read(withChanges).finally(
      withSpinner ? this.config.addSpinner() : undefined,
    );
    const invoiceId = this.invoiceId();
    const madeId = isTemporaryId(invoiceId) && (await this.invoiceService.serverIdOf(invoiceId!));
    end();
    if (this.last !== load)
      return !!projectId && areIdsEqual(projectId, this.projectId()) && this.outcome!;
    this.last = undefined;
    if (madeId && this.invoiceId() === invoiceId) this.invoiceId.set(madeId);
    this._isMissing.set(!found);
    this.mayRetry.set(!!mayRetry);
    if (!found) return false;
    this.projectId.set(found.lead._id);
    this.show(withChanges(found));
    this._loads.update((count) => count + 1);
    // a lead or an invoice that was made offline has got the server's id
    const isRenamed = !!projectId && (!!madeId || !areIdsEqual(projectId, found.lead._id));
    if (isRenamed && this.isOnScreen() && !this.router.currentNavigation()) this.showAddress();
    return true;
  }

  /** Notes the changes of a project that are made until `end` is called. `withChanges` applies them to the answer of a load. */
  private noteChanges(projectId: number): { withChanges: Changed; end: () => void } {
    const changes: Changed[] = [];
    this.changesSince.set(changes, projectId);
    return {
      withChanges: (project) => changes.reduce((before, changed) => changed(before), project),
      end: () => void this.changesSince.delete(changes),
    };
  }
}

/** Returns a function that changes one record, wherever the project has it. */
const edited =
  <S extends ProjectStage>(stage: S, id: number, changes: Partial<StageRecords[S]>) =>
  (project: Project): Project => {
    const edit = <T extends { _id: number }>(record: T) =>
      areIdsEqual(record._id, id) ? { ...record, ...changes } : record;
    if (stage === 'invoice') return { ...project, invoices: project.invoices.map(edit) };
    const record = project[stage as 'estimate'];
    return record ? { ...project, [stage]: edit(record) } : project;
  };

const pathOf = (tab: ProjectTab | '', projectId: number, invoiceId?: number) =>
  [PROJECT, tab, projectId, ...(invoiceId ? [invoiceId] : [])].join('/');
