import { inject, Service } from '@angular/core';
import { FrameService } from '../../core/frame.service';
import { areIdsEqual, isTemporaryId } from '../../core/records';
import { EstimateService } from '../../estimates/estimate.service';
import { EstimateCache } from '../../estimates/list/estimate-cache.service';
import { RestoredEstimates } from '../../estimates/saving/restored-estimates.service';
import { LeadService } from '../../leads/lead.service';
import { ClientDetailsCache } from '../../offline/cache/client-details-cache.service';
import { ProjectCache, CachedProject } from '../../offline/cache/project-cache.service';
import { isProjectSave } from '../../offline/queue/offline-request';
import { serverName } from '../../offline/queue/temporary-ids';
import type { Waiting } from '../../offline/queue/waiting-work';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { type Answer, AskService, isGone, isUnanswered } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import type { RawClient } from '../../company/models/client.model';
import type { EstimateModel, RawEstimate } from '../../company/models/estimate.model';
import type { LeadModel, RawLead } from '../../company/models/lead.model';
import { UxService } from '../../company/ux.service';
import { withQueuedNotes } from '../../workorders/shared-notes.service';
import { WorkorderService } from '../../workorders/workorder.service';
import { InvoiceCache } from '../invoices/invoice-cache.service';
import { InvoiceService } from '../invoices/invoice.service';
import { formatProjectFiles, RawProjectFiles, storedProjectFiles } from './project-files';
import type { Project, ProjectStage, StageRecords } from './project.model';

interface ProjectReply {
  client: RawClient;
  lead: RawLead;
  estimate?: RawEstimate;
}

/** What a read has brought. `mayRetry`: there is no project because the server gave no answer, or had a fault. */
export interface Found {
  project?: Project;
  mayRetry?: boolean;
}

/** Puts the user's queued save into the server's estimate, so that it shows, and counts for decisions. */
const withSave = (
  estimate: EstimateModel,
  { calculation, discount, tax, items, crewNotes, officeNotes }: EstimateModel,
): EstimateModel => ({
  ...estimate,
  calculation,
  discount,
  tax,
  items,
  crewNotes,
  officeNotes,
});

/** Reads projects from the server, or puts them together from what the device has. */
@Service()
export class ProjectReader {
  private readonly ask = inject(AskService);
  private readonly clientCache = inject(ClientDetailsCache);
  private readonly config = inject(ConfigService);
  private readonly cache = inject(ProjectCache);
  private readonly estimates = inject(EstimateService);
  private readonly frame = inject(FrameService);
  private readonly estimateCache = inject(EstimateCache);
  private readonly invoiceCache = inject(InvoiceCache);
  private readonly invoices = inject(InvoiceService);
  private readonly leads = inject(LeadService);
  private readonly restored = inject(RestoredEstimates);
  private readonly ux = inject(UxService);
  private readonly work = inject(WaitingWorkService);
  private readonly workorders = inject(WorkorderService);

  /**
   * Reads a project. `changed` applies what the user has changed since the request, before the project is cached.
   * `tellFault` is for a project that is on the screen already: it tells the user that this couldn't be loaded anew.
   */
  async read(
    id: number,
    changed: (project: Project) => Project,
    tellFault?: () => void,
  ): Promise<Found> {
    if (isTemporaryId(id) || !this.config.online()) return { project: await this.fromCache(id) };
    const isHere = this.frame.whileHere();
    const { project, answer } = await this.askServer(id, changed);
    if (project) return { project };
    const mayRetry = !isGone(answer);
    if (isUnanswered(answer)) return { project: await this.fromCache(id), mayRetry };
    // what is on the screen already stays there, as it may be newer than the copy
    const hasCopy = answer.isFault && !tellFault && !!(await this.cache.get(id));
    if (hasCopy) return { project: await this.fromCache(id), mayRetry };
    if (answer.failure !== 'left' && isHere()) {
      if (answer.isFault && tellFault) tellFault();
      else this.ask.tell(answer);
    }
    return { mayRetry };
  }

  /** Reads the project from the server. The user isn't told of a failure. */
  async askServer(
    id: number,
    changed: (project: Project) => Project,
  ): Promise<{ project?: Project; answer: Answer<ProjectReply> }> {
    const before = await this.work.readToShow();
    const answer = await this.ask.get<ProjectReply>(`/project/details/${id}`);
    if (!answer.data) return { answer };
    const { estimate: raw } = answer.data;
    const waiting = await this.work.readToShow(before);
    const noted = raw && withQueuedNotes(raw, Number(raw.workorder_id), waiting);
    const found = this.projectOf({ ...answer.data, estimate: noted });
    const [changedLead] = await this.leads.withWaiting([found.lead], before);
    if (raw) await this.estimateCache.recognise(raw);
    const estimate = await this.savedLast(found, before);
    // the answer may be older than a save that has arrived until now, and is in the queue no more
    if (await this.hasSentSave(id, before)) return this.askServer(id, changed);
    const project = changed({ ...found, lead: changedLead, estimate });
    void this.cache.keep(project);
    const { client, lead } = project;
    // the network may be gone when the client signs, or when the estimate is to be changed
    void this.leads.storeLeads([{ ...lead, client }]);
    const { estimate: _, ...known } = lead;
    void this.leads.renewCopies([known]);
    if (project.estimate)
      void this.estimates.storeEstimates([{ ...project.estimate, client, lead }]);
    // the list of invoices shows what is due without network too
    for (const { _id, statusId, totalDue, calculation } of project.invoices)
      void this.invoiceCache.change(_id, (copy) => ({ ...copy, statusId, totalDue, calculation }));
    return { project: await this.withWaitingEstimate(project), answer };
  }

  private async withWaitingEstimate(project: Project): Promise<Project> {
    if (project.estimate) return project;
    const [{ estimate }] = await this.withWaitingEstimates([project.lead]);
    return estimate ? this.withEstimate(project, estimate) : project;
  }

  /** Adds an estimate that only the device has, with its photos and all that was made of it. */
  private withEstimate(project: Project, estimate: EstimateModel): Project {
    const { client, workorder, invoices = [], files = [] } = estimate;
    const owner = { entityType: 'estimate', entityId: estimate._id } as const;
    const own = storedProjectFiles(files, owner, this.config.url()).filter(
      ({ projectFileData }) => projectFileData.entityType === 'estimate',
    );
    return {
      ...project,
      client: project.client ?? client,
      ...{ estimate, workorder, invoices, files: [...project.files, ...own] },
    };
  }

  /** Whether a save of this project's estimate has left the queue since it was read. */
  private async hasSentSave(id: number, before: Waiting): Promise<boolean> {
    if (!before.entries.some(({ path }) => isProjectSave(path))) return false;
    const now = await this.work.readToShow();
    return this.work.sentSince(before, now).some(({ path, body }) => {
      const lead = `lead_${body.lead_id || body.tmp_lead_id}`;
      return isProjectSave(path) && serverName(lead, now.ids) === `lead_${id}`;
    });
  }

  private projectOf(data: ProjectReply): Project {
    const estimate = this.ux.getFormattedEstimate(data.estimate);
    return {
      client: this.ux.getFormattedClient(data.client),
      lead: this.ux.getFormattedLead(data.lead)!,
      estimate,
      workorder: estimate?.workorder,
      invoices: estimate?.invoices ?? [],
      payments: (data.estimate?.payment_projects ?? []).map((it) =>
        this.ux.getFormattedPayment(it),
      ),
      files: formatProjectFiles(data as RawProjectFiles, this.config.url()),
    };
  }

  /** The cached project, or else what the device knows of its lead and of an estimate that was listed. */
  async fromCache(id: number): Promise<Project | undefined> {
    const copy = await this.cache.get(id);
    const project = copy ? this.fromCached(copy) : await this.readRecord('lead', id);
    if (!project) return undefined;
    if (project.estimate) return this.withWaiting(project);
    const estimate = await this.estimateCache.ofLead(project.lead._id);
    return this.withWaiting(estimate ? this.withEstimate(project, estimate) : project);
  }

  private async withWaiting(project: Project): Promise<Project> {
    const [lead] = await this.leads.withWaiting([project.lead]);
    const estimate = await this.savedLast(project);
    return { ...project, lead, estimate, ...(await this.waitingStages())(lead, project) };
  }

  /** The project's estimate with the user's queued save, and the statuses of its lines that are queued. */
  private async savedLast(
    { estimate, client, lead }: Project,
    before?: Waiting,
  ): Promise<Project['estimate']> {
    if (!estimate) return undefined;
    const known = { ...estimate, client, lead };
    const saved = await this.restored.withWaitingSave(known, before);
    return saved === known ? estimate : withSave(estimate, saved);
  }

  /** Returns a function that adds the records made without network, which a cached answer of the server lacks. */
  private async waitingStages() {
    const [workorders, invoices] = await Promise.all([
      this.workorders.waiting(),
      this.invoices.waiting(),
    ]);
    return ({ _id }: LeadModel, known: Pick<Project, 'workorder' | 'invoices'>) => {
      const isOwn = ({ lead }: { lead?: { _id: number } }) => areIdsEqual(lead?._id, _id);
      return {
        workorder: known.workorder ?? workorders.find(isOwn),
        invoices: [...known.invoices, ...invoices.filter(isOwn)],
      };
    };
  }

  /** Completes the projects in a cached client with the estimates and all else that the device knows. */
  async withStages(leads: LeadModel[]): Promise<LeadModel[]> {
    const [estimateOf, stagesOf] = await Promise.all([
      this.estimateCache.byLead(),
      this.waitingStages(),
    ]);
    return leads.map((lead) => {
      const estimate = lead.estimate ?? estimateOf(lead._id);
      if (!estimate) return lead;
      const { workorder, invoices = [] } = estimate;
      return { ...lead, estimate: { ...estimate, ...stagesOf(lead, { workorder, invoices }) } };
    });
  }

  /** Completes the server's projects with estimates that it lacks, as their saves wait or were refused. */
  async withWaitingEstimates(leads: LeadModel[]): Promise<LeadModel[]> {
    const { entries } = await this.work.readToShow();
    if (!entries.some(({ path }) => isProjectSave(path))) return leads;
    const known = await this.withStages(leads);
    return leads.map((lead, row) =>
      !lead.estimate && isTemporaryId(known[row].estimate?._id) ? known[row] : lead,
    );
  }

  fromCached(
    { invoices, payments, files, ...copy }: CachedProject,
    filesOf: 'lead' | 'estimate' = 'lead',
  ): Project {
    const owner = { entityType: filesOf, entityId: copy[filesOf]?._id };
    return {
      ...copy,
      invoices: invoices ?? [],
      payments: payments ?? [],
      files: storedProjectFiles(files ?? [], owner, this.config.url()),
    };
  }

  /** Reads the project of one record. If it can't be read, or lacks the record, what is known with the record. */
  async readAlone(
    stage: ProjectStage,
    id: number,
    changed: (project: Project) => Project,
    tellFault?: () => void,
  ): Promise<Found> {
    const record = await this.readRecord(stage, id);
    // without network, the cached project has the files that a record lacks
    const copy = record && this.config.online() ? undefined : await this.copyWith(stage, id);
    const alone = copy ?? record;
    if (!alone || !this.config.online()) return { project: alone };
    const recordOf = (project?: Project) =>
      stage === 'invoice' ? project?.invoices.at(0) : project?.[stage];
    // the record may have got the server's id
    const recordId = recordOf(alone)!._id;
    if (isTemporaryId(recordId)) return { project: alone };
    const { project } = await this.read(alone.lead._id, changed, tellFault);
    const records = stage === 'invoice' ? project?.invoices : [project?.[stage]];
    const hasRecord = records?.some((record) => areIdsEqual(record?._id, recordId));
    return { project: hasRecord ? project : alone };
  }

  /** Finds the cached project that has this record, as the record itself may not be cached. */
  private async copyWith(stage: ProjectStage, id: number): Promise<Project | undefined> {
    const copy = (await this.cache.all()).find(({ invoices, ...project }) =>
      (stage === 'invoice' ? (invoices ?? []) : [project[stage]]).some((record) =>
        areIdsEqual(record?._id, id),
      ),
    );
    return copy && this.withWaiting(this.fromCached(copy));
  }

  /** Reads one record, and makes a project of it and of those that came with it. */
  async readRecord(stage: ProjectStage, id: number): Promise<Project | undefined> {
    if (stage === 'lead') {
      const lead = await this.leads.fetch(id);
      const client = lead?.client ?? (await this.clientCache.get(lead?.clientId ?? 0));
      return lead && this.fromCached({ client, lead, files: lead.files });
    }
    if (stage === 'estimate') {
      const estimate = await this.estimates.fetch(id);
      const { client, lead, workorder, invoices, files } = estimate ?? {};
      const copy = lead && { client, lead, estimate, workorder, invoices, files };
      return copy && this.fromCached(copy, 'estimate');
    }
    const record = await (stage === 'workorder' ? this.workorders : this.invoices).fetch(id);
    const estimate = record?.estimate;
    const lead = record?.lead ?? estimate?.lead;
    if (!record || !lead) return undefined;
    const client = estimate?.client ?? (record.client as Project['client']);
    const own =
      stage === 'workorder'
        ? { workorder: record }
        : { invoices: [record as StageRecords['invoice']] };
    const copy = { client, lead, estimate, files: estimate?.files, ...own } as CachedProject;
    return this.fromCached(copy, 'estimate');
  }
}
