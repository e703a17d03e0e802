/*
 * Turns one described edit at a time into calls of the app's services and answers with a `Shown`:
 * `MISSING` where there was nothing to act on, an error where the edit was lost, and else what the
 * screen told. `play` is the main entry and picks a private method by `edit.do`, while `saveAgain`
 * repeats a refused save. Forms, client profiles, one editor and one project may stay open between
 * edits, so a later edit can start from an older state of its record. Many edits read a record,
 * await `meanwhile`, and then write along with what was read, and this order lets a foreign change
 * come in between. Files pass through strips, which have injectors of their own until `close`
 * destroys them.
 */
import { createEnvironmentInjector, EnvironmentInjector, inject, Service } from '@angular/core';
import { ClientService } from '../../../../src/app/clients/client.service';
import { startClient } from '../../../../src/app/clients/client-form/client-form-rules';
import type { ClientFormRecord } from '../../../../src/app/clients/client-payload';
import { ClientContactsService } from '../../../../src/app/clients/contacts/client-contacts.service';
import { filesTarget } from '../../../../src/app/clients/projects/files/stage-files';
import { withStatus } from '../../../../src/app/clients/projects/lines/line-changes';
import { removeFile as removeFromProject } from '../../../../src/app/clients/projects/project-files';
import type { Project as OpenProject } from '../../../../src/app/clients/projects/project.model';
import { ProjectService } from '../../../../src/app/clients/projects/project.service';
import { ProjectStagesService } from '../../../../src/app/clients/projects/project-stages.service';
import type { MediaFile } from '../../../../src/app/core/media-file';
import { CoreService } from '../../../../src/app/core/core.service';
import { isTemporaryId } from '../../../../src/app/core/records';
import { createPayloadForDraftFilesWithPdf } from '../../../../src/app/estimates/drafts/draft-files';
import {
  addFiles,
  completeFile,
  lineDirectory,
  removeFile,
} from '../../../../src/app/estimates/drafts/picked-files';
import { EstimateEditing } from '../../../../src/app/estimates/editor/estimate-editing.service';
import { EstimateOpening } from '../../../../src/app/estimates/drafts/estimate-opening.service';
import { EstimateService } from '../../../../src/app/estimates/estimate.service';
import { lineUpload } from '../../../../src/app/estimates/line-editor/line-files';
import { EstimateCache } from '../../../../src/app/estimates/list/estimate-cache.service';
import { setLineState } from '../../../../src/app/estimates/lines/line-states';
import { answerOf } from '../../../../src/app/estimates/saving/client-answer';
import { EstimateSigning } from '../../../../src/app/estimates/sign/estimate-signing.service';
import type { WorkingEstimate } from '../../../../src/app/estimates/working-estimate.model';
import { TaskService } from '../../../../src/app/estimatorhome/task/task.service';
import type { FormVisit } from '../../../../src/app/fieldwork/forms/company-forms';
import { FormSubmitService } from '../../../../src/app/fieldwork/forms/form-submit.service';
import { FormsService } from '../../../../src/app/fieldwork/forms/forms.service';
import { OpenJobService } from '../../../../src/app/fieldwork/job/open-job.service';
import { summaryOf } from '../../../../src/app/fieldwork/job/stop-summary';
import { NEW } from '../../../../src/app/fieldwork/job-items/job-line';
import { IN_PROGRESS, type JobRecord, ON_MY_WAY } from '../../../../src/app/fieldwork/job.model';
import { INCIDENT } from '../../../../src/app/fieldwork/reports/incident';
import { REPAIR } from '../../../../src/app/fieldwork/reports/repair-form';
import { TrackerService } from '../../../../src/app/fieldwork/tracker/tracker.service';
import { startLead } from '../../../../src/app/leads/lead-form/lead-form-rules';
import type { LeadFormRecord } from '../../../../src/app/leads/lead-form.model';
import { LeadService } from '../../../../src/app/leads/lead.service';
import { applyReply } from '../../../../src/app/media/file-input/file-input-rules';
import type { DeleteRequest } from '../../../../src/app/media/gallery/file-calls';
import { FileChangesService } from '../../../../src/app/media/gallery/file-changes.service';
import {
  converseImageToGalleryItem,
  kindOf,
  pathOnServer,
} from '../../../../src/app/media/gallery/gallery-item';
import { PictureEditsService } from '../../../../src/app/media/gallery/picture-edits.service';
import { toPhotoList } from '../../../../src/app/media/photos/photo-list';
import { HeldPhotosService } from '../../../../src/app/media/photos/held-photos.service';
import type { UploadPath } from '../../../../src/app/offline/calls';
import type { ChangeOutcome } from '../../../../src/app/offline/changes.service';
import { FileService } from '../../../../src/app/offline/files/file.service';
import { paintRequest, photoRequestOf, uuidOf } from '../../../../src/app/offline/files/held-file';
import { ImageBackupService } from '../../../../src/app/offline/files/image-backup.service';
import type { Payload } from '../../../../src/app/offline/queue/offline-request';
import { ReportsService } from '../../../../src/app/offline/reports.service';
import {
  SyncEndpoints,
  type UploadRequest,
} from '../../../../src/app/offline/queue/sync-endpoints';
import { SyncService } from '../../../../src/app/offline/sync.service';
import { ServiceCatalogService } from '../../../../src/app/company/catalogue/service-catalog.service';
import { ConfigService } from '../../../../src/app/company/config.service';
import type { TaxModel } from '../../../../src/app/company/configuration.model';
import type { ClientModel } from '../../../../src/app/company/models/client.model';
import type { ContactModel } from '../../../../src/app/company/models/contact.model';
import type { FileModel } from '../../../../src/app/company/models/file.model';
import type { LeadModel } from '../../../../src/app/company/models/lead.model';
import type {
  ScheduleEventModel,
  TeamModel,
} from '../../../../src/app/company/models/schedule.model';
import type { ServiceModel } from '../../../../src/app/company/models/service.model';
import { getFormattedTask } from '../../../../src/app/company/models/task.model';
import { UserService } from '../../../../src/app/signin/user.service';
import { TreeInventoryService } from '../../../../src/app/treeinventory/tree-inventory.service';
import { savedTree, type TreeFields } from '../../../../src/app/treeinventory/tree-payload';
import { ScheduleService } from '../../../../src/app/workorders/schedule/schedule.service';
import {
  type Attachment,
  CREW_DAY,
  type Edit,
  type FormKind,
  type LineState,
  ON_PAGE,
  type Shown,
} from '../edits';

/**
 * Picks the edits whose `do` is assignable to `Name`. A member whose own `do` is a union of two
 * names needs both of them here, since asking for one alone gives `never`.
 */
type Of<Name> = Extract<Edit, { do: Name }>;
type Form = LeadFormRecord | ClientFormRecord;
/**
 * The part of an edit that names a form. `openForm` asks for no more, so that `changeField` can
 * pass its own edit to it as well.
 */
type FormOf = Pick<Of<'openForm'>, 'of' | 'client' | 'lead'>;

/**
 * One picture, as a data URL, that serves as the signature in filled forms, in incident reports
 * and on signed estimates.
 */
const SIGNATURE =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

/**
 * Builds the request for a strip of photos from a path and the ids that go with it. Lines of an
 * estimate and the stages of a project bring requests of their own, from `lineUpload` and
 * `filesTarget`.
 */
const upload = (requestUrl: UploadPath, requestPayload: Payload): UploadRequest => ({
  requestUrl,
  requestPayload,
  filesAttachedAlias: 'files',
  parseFilesSeparately: true,
});

/** The answers for each form that is filled in here. */
const answers = (text: string) => ({
  ...{ likelihood: 1, severity: 1, risk: 1, tools: true, damage: 'no' },
  ...{ equipment: 'Saw', to: 'Lea', condition: 'used', signature: SIGNATURE, text },
});

/**
 * Leaves both ids empty, as the job and the kind of form say enough here. `fillJobForm` sets
 * `submissionId` afterwards where a form that was already sent is to be changed.
 */
const visitOf = ({ id, clientId }: JobRecord, jobForm: FormKind): FormVisit => ({
  ...{ formId: '', submissionId: '' },
  ...{ jobForm, jobId: id, clientId },
});

/**
 * Finds a line by its whole description, and takes the first if several share it. Throws in place
 * of answering `MISSING`, because the callers expect the line to be there, so that its absence
 * means a lost change.
 */
function lineOf(estimate: WorkingEstimate, text: string): ServiceModel {
  const line = estimate.items.find(({ description }) => description === text);
  if (!line) throw new Error(`Lost: ${text}`);
  return line;
}

/** The address in a form, with all that the form asks for. */
const placeOf = ({ addressInfo }: Form) => ({
  ...addressInfo,
  address: addressInfo?.address || '12 Weir Cottages',
  city: addressInfo?.city || 'Orillia',
  state: addressInfo?.state || 'ON',
  zip: addressInfo?.zip || 'L3V 1A1',
});

/**
 * The answer of an edit that found no record, or that the screen wouldn't offer at the moment.
 * Callers share this one object, so nothing may write into it.
 */
const MISSING: Shown = { isMissing: true };

/** The company's source of leads that asks for a comment. */
const SOURCE_WITH_COMMENT = 4;

/** Runs what happens while the user has a record open, or this `picture`: a colleague may change it. */
const meanwhile = (picture?: string) =>
  (globalThis as { meanwhile?: (picture?: string) => Promise<void> }).meanwhile?.(picture);

/** Lets another device change the draft of a lead's estimate. */
const elsewhere = (client: number, lead: number) =>
  (globalThis as { elsewhere?: (client: number, lead: number) => Promise<void> }).elsewhere?.(
    client,
    lead,
  );

/** What stood in drafts that were deleted, which the server gives back: the texts of lines, and the `uuid`s of files. */
const discarded = async (): Promise<string[]> =>
  (await (globalThis as { discarded?: () => Promise<string[]> }).discarded?.()) ?? [];

/**
 * Turns what a service answers into a `Shown`. `false`, `0`, `null`, `undefined` and 'failed'
 * throw, and whatever else is truthy passes, even a word such as 'refused'. That is why `fill`
 * turns 'refused' into `false` before it calls this.
 */
function kept(outcome: ChangeOutcome | boolean | object | number | undefined): Shown {
  if (!outcome || outcome === 'failed') throw new Error('The edit was lost');
  return {};
}

/** Makes each edit with the calls that the app's screens make for it. */
@Service()
export class EditsService {
  /**
   * The parent of the injectors that are made for the open job and for each strip. They share the
   * app's services through it, but have their own instance of the one service that they list.
   */
  private readonly injector = inject(EnvironmentInjector);
  private readonly config = inject(ConfigService);
  private readonly users = inject(UserService);
  private readonly sync = inject(SyncService);
  private readonly clients = inject(ClientService);
  private readonly contacts = inject(ClientContactsService);
  private readonly leads = inject(LeadService);
  private readonly tasks = inject(TaskService);
  private readonly projects = inject(ProjectService);
  private readonly stages = inject(ProjectStagesService);
  private readonly estimates = inject(EstimateService);
  private readonly estimateCache = inject(EstimateCache);
  private readonly opening = inject(EstimateOpening);
  private readonly editing = inject(EstimateEditing);
  private readonly signing = inject(EstimateSigning);
  private readonly files = inject(FileService);
  private readonly fileChanges = inject(FileChangesService);
  private readonly pictures = inject(PictureEditsService);
  private readonly backups = inject(ImageBackupService);
  private readonly schedule = inject(ScheduleService);
  private readonly trees = inject(TreeInventoryService);
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly forms = inject(FormsService);
  private readonly submits = inject(FormSubmitService);
  private readonly reports = inject(ReportsService);
  private readonly tracker = inject(TrackerService);
  /** The service of an open job, which each job's screen has for itself. */
  private readonly open = createEnvironmentInjector([OpenJobService], this.injector).get(
    OpenJobService,
  );
  /** The forms that the user has left open, as they were at first. */
  private readonly openForms = new Map<string, Form>();
  /** The clients whose contacts the user has left open in a dialog, as they were then. */
  private readonly openProfiles = new Map<number, ClientModel>();
  /** The lead whose estimate the user has left open in the editor. */
  private editor?: number;
  /** The lead whose project the user has left open. */
  private page?: number;

  /** How the draft was joined with the server's before the last save. */
  private lastSettled?: string;

  constructor() {
    // Must be taken before the method is replaced, or the wrapper below would call itself without
    // end. The wrapper passes the answer on unchanged and only notes it, so that `saveWhole` can
    // tell why a save was refused.
    const settleDraft = this.opening.settleDraft.bind(this.opening);
    this.opening.settleDraft = async (estimate) => {
      const settled = await settleDraft(estimate);
      this.lastSettled = settled;
      return settled;
    };
    // What is open belongs to the user who signs out. Without this, the next user's edits would go
    // on from forms, profiles and an editor that somebody else had left.
    inject(CoreService)
      .on('logout')
      .subscribe(() => {
        this.openForms.clear();
        this.openProfiles.clear();
        this.editor = this.page = undefined;
      });
  }

  async play(edit: Edit): Promise<Shown> {
    // Says whether this kind of edit can be made on an open project page. `openProject` is added
    // to the list, so that opening the same project twice doesn't close it in between.
    const mayStay = edit.do === 'openProject' || ON_PAGE.includes(edit.do);
    // The page stays open only for such an edit on the very same lead. With lead 7 open,
    // `openProject` for 7 keeps the page, while `openProject` for 8, or an edit that names no
    // lead, closes it first.
    if (!('lead' in edit && edit.lead === this.page && mayStay)) this.leavePage();
    switch (edit.do) {
      case 'addClient':
        return this.addClient(edit);
      case 'renameClient': {
        // Read before `meanwhile`, so that the update gets the client as the user saw it, and not
        // as a colleague has left it since. A `null` from the fetch becomes `undefined` for the
        // call.
        const client = await this.clients.fetch(edit.client);
        await meanwhile();
        return kept(
          await this.clients.update({ _id: edit.client, name: edit.name }, client ?? undefined),
        );
      }
      case 'addContact':
      case 'renameContact':
      case 'removeContact':
      case 'makePrimary':
        return this.changeContact(edit);
      case 'addLead':
        return this.addLead(edit);
      case 'changeLead': {
        // Only the id, the description and the estimator are sent as the change. The lead that was
        // fetched before `meanwhile` goes along as the state that the user knew.
        const { lead: _id, text: description, estimator: estimatorId } = edit;
        const lead = await this.leads.fetch(_id);
        await meanwhile();
        return kept(await this.leads.update({ _id, description, estimatorId }, lead));
      }
      case 'assignLead':
        return kept(await this.leads.changeEstimator(edit.lead, edit.estimator));
      case 'openForm':
        return (await this.openForm(edit)) ? {} : MISSING;
      case 'changeField':
        return this.changeField(edit);
      case 'addTask':
        return this.addTask(edit);
      case 'changeTask':
      case 'completeTask':
      case 'deleteTask':
        return this.changeTask(edit);
      case 'saveEstimate':
      case 'draftEstimate':
        return this.workOnEstimate(edit);
      case 'deleteDraft':
        return this.deleteDraft(edit);
      case 'openProject':
        // Set before the load, so the page counts as open even if nothing was found. `openProject`
        // then loads again, because it also asks whether there is a project.
        this.page = edit.lead;
        return (await this.projects.load(edit.lead)) ? {} : MISSING;
      case 'setStatus':
        return this.setStatus(edit);
      case 'sign':
      case 'confirm':
        return this.confirm(edit);
      case 'attach':
        return this.attach(edit);
      case 'drawOn':
        return this.drawOn(edit);
      case 'deleteFile':
        return this.deleteFile(edit);
      case 'takeFileBack':
        return this.takeFileBack(edit);
      case 'addTree':
      case 'changeTree':
      case 'removeTree':
        return this.changeTree(edit);
      case 'noteCrew': {
        await meanwhile();
        // Gives the new note and the old one the same shape, so that they differ in `note` alone.
        // With `text` 'B' and `was` 'A', the crew is saved with 'B', and 'A' is named as what
        // stood there before.
        const [crew, before] = [edit.text, edit.was].map(
          (note) => ({ _id: edit.crew, crewId: 1, note }) as TeamModel,
        );
        return kept(await this.schedule.saveTeam(crew, CREW_DAY, before));
      }
      case 'moveJob': {
        // Builds the job twice in the same way, once from the new crew and hour and once from
        // those in `was`. Both get the id of the job from the edit.
        const [job, before] = [edit, edit.was].map(({ crew: teamId, hour }) => {
          // The job lasts one hour: an `hour` of 9 gives a start at 09:00 and an end at 10:00 on
          // `CREW_DAY`. The padding keeps two digits for hours below 10.
          const times = [0, 1].map(
            (more) => `${CREW_DAY} ${String(hour + more).padStart(2, '0')}:00`,
          );
          const [startDate, endDate] = times;
          return { _id: edit.job, teamId, startDate, endDate } as ScheduleEventModel;
        });
        await meanwhile();
        return kept(await this.schedule.updateEvents([job], [before], CREW_DAY));
      }
      case 'ride':
      case 'beginWork':
      case 'endWork':
      case 'changeForm':
      case 'summarize':
        return this.goOnWithJob(edit);
      case 'setLine': {
        // the lines offer no other status without network
        if (!this.config.online()) return MISSING;
        // Only the first line of the job is ever changed here. A job that couldn't be loaded gives
        // an empty list, and so ends as `MISSING` just like a job without lines.
        const [line] = (await this.openJob(edit.job))?.services ?? [];
        if (!line) return MISSING;
        // The comparison below is strict, so the values must be numbers first: '3' would never
        // equal 3. A missing status becomes `NaN`, which equals nothing and therefore counts as a
        // change.
        const [_id, estimateId, seen] = [line.id, line.estimate_id, line.service_status].map(
          Number,
        );
        // whoever chooses the status that they see changes nothing
        if (seen === edit.status) return MISSING;
        const change = { _id, estimateId, statusId: edit.status, jobId: edit.job };
        return kept(await this.catalogue.changeStatus(change, seen));
      }
      case 'clock':
        return this.clock();
      case 'fillForm': {
        // The list of forms is loaded once and then used again. If it has no general form, the
        // visit goes on with an empty `formId`, and `fill` answers `MISSING` when no form is found
        // for it.
        if (!this.forms.all().length) await this.forms.load();
        const form = this.forms.all().find(({ entity }) => entity === 'general');
        return this.fill({ formId: form?.form_id ?? '', submissionId: '' }, edit.text);
      }
      case 'report':
        return this.report(edit);
    }
  }

  // ── clients, leads and tasks ──

  private async addClient(edit: Of<'addClient'>): Promise<Shown> {
    // The files are picked before there is a client or a lead, so the payload of the upload can't
    // name either of them.
    const { picked, close } = await this.pick(upload('/leads/preupload', {}), '', edit.files);
    const form = startClient(
      {
        name: edit.name,
        addressInfo: { address: '12 Weir Cottages' },
        contacts: [{ name: 'First contact', phone: '7055550100', isPrimary: 1 }],
      },
      this.clients.formDefaults(),
    );
    // One call makes the client together with its first lead, and the files go with the lead. The
    // edit brings the ids of both, so that later edits can refer to them.
    const made = await this.clients.create(
      { ...form, _id: edit.client },
      { ...this.newLead(edit), files: picked },
    );
    close();
    return kept(made);
  }

  /** Changes a client's contacts, as the client's profile does. */
  private async changeContact(
    edit: Of<'addContact' | 'renameContact' | 'removeContact' | 'makePrimary'>,
  ): Promise<Shown> {
    // A removal starts from the client as fetched now, while the other changes may go on in a
    // dialog that was opened earlier.
    const opened = edit.do === 'removeContact' ? undefined : this.openProfiles.get(edit.client);
    // The dialog is used up by this edit, whichever kind it is. The next change of a contact
    // fetches the client again, unless a form of the client is opened before.
    this.openProfiles.delete(edit.client);
    // An older profile serves only if it has the contact under the name that the edit uses. If the
    // dialog was opened before contact B was added, renaming B fetches the client anew, and an
    // edit that names no contact does so too.
    const isKnown = opened?.contacts?.some((it) => 'contact' in edit && it.name === edit.contact);
    const client = isKnown ? opened : await this.clients.fetch(edit.client);
    if (!client) return MISSING;
    await meanwhile();
    // Searched once more, because `client` may be the fetched record and not the opened one. A
    // contact that is in neither of them was lost, which is an error for all but `addContact`.
    const known = client.contacts?.find((it) => 'contact' in edit && it.name === edit.contact);
    if (!known && edit.do !== 'addContact') throw new Error(`Lost: ${JSON.stringify(edit)}`);
    // A new contact starts from scratch. The others start from the known contact, so that its
    // phone and the rest stay as they were: a rename replaces `name` alone, and `makePrimary` sets
    // `isPrimary` to 1.
    const changed: Partial<ContactModel> =
      edit.do === 'addContact'
        ? { name: edit.name, phone: '7055550101', isPrimary: edit.isPrimary ? 1 : 0 }
        : { ...known, ...(edit.do === 'renameContact' ? { name: edit.name } : { isPrimary: 1 }) };
    const shown = await (edit.do === 'removeContact'
      ? this.contacts.delete(client, known!)
      : this.contacts.save(client, changed));
    if (!shown) throw new Error(`Lost: ${JSON.stringify(edit)}`);
    // Tells which contact is the primary one by the service's answer, as adding or removing a
    // contact may have moved that role.
    return { primary: shown.primaryContact?.name };
  }

  private async addLead({ client: clientId, lead, text, files }: Of<'addLead'>): Promise<Shown> {
    // A client with a temporary id has no number on the server yet, so the upload leaves the
    // client out rather than name one that the server can't find.
    const ids = isTemporaryId(clientId) ? {} : { client_id: clientId };
    const { picked, close } = await this.pick(upload('/leads/preupload', ids), '', files);
    // the form takes over the chosen client, whose address is the lead's too, and begins with the first contact
    const client = (await this.clients.fetch(clientId)) ?? undefined;
    // Without a client or without contacts this is `undefined`. The lead is then made without a
    // contact, and the answer has no name for it either.
    const [projectContact] = client?.contacts ?? [];
    const record = { ...this.newLead({ lead, text }), clientId, client, files: picked };
    const made = await this.leads.create({ ...record, projectContact });
    close();
    return { ...kept(made), contact: projectContact?.name };
  }

  /** A new lead with all that its form fills in. */
  private newLead({ lead, text }: Pick<Of<'addLead'>, 'lead' | 'text'>): LeadFormRecord {
    // Starts with the company's default tax and without a source, unlike the form of an existing
    // lead, for which `openForm` passes `null` as the tax.
    const form = startLead(
      { description: text, isCallClient: 0 },
      { tax: this.config.defaultTax(), refferedBy: null },
    );
    // The id goes in as `tmp_lead_id`, as the server has yet to number the lead. The address is
    // cleared here, so that the lead carries none of its own.
    return { ...form, addressInfo: undefined, tmp_lead_id: lead };
  }

  /**
   * Gives the form as it was when it was first opened. A second call for the same record returns
   * that same object even if the record has changed since, and `changeField` relies on this to
   * know what the user saw.
   */
  private async openForm({ of, client, lead }: FormOf): Promise<Form | undefined> {
    // The prefix keeps lead 5 and client 5 apart. `changeField` builds the same key to drop the
    // form, so both places must change together.
    const key = of === 'lead' ? `lead ${lead}` : `client ${client}`;
    const known = this.openForms.get(key);
    if (known) return known;
    const record = await (of === 'lead' ? this.leads.fetch(lead) : this.clients.fetch(client));
    if (!record) return undefined;
    const form =
      of === 'lead'
        ? startLead(record as LeadModel, { tax: null, refferedBy: null })
        : startClient(record as ClientModel, this.clients.formDefaults());
    this.openForms.set(key, form);
    // Whoever opens a client's form has the contacts on the screen too, so `changeContact` may
    // later go on from this state of them.
    if (of === 'client') this.openProfiles.set(client, record as ClientModel);
    return form;
  }

  /** Changes a field in the form of a lead or client, which may have been open since before the record had its number. */
  private async changeField(edit: Of<'changeField'>): Promise<Shown> {
    const { of, field, value, client, lead } = edit;
    const seen = await this.openForm(edit);
    if (!seen) return MISSING;
    await meanwhile();
    // Dropped before the save, so that the next change of this record starts from a fetched one,
    // whatever comes of this save. `seen` still holds the old form for the calls below.
    this.openForms.delete(of === 'lead' ? `lead ${lead}` : `client ${client}`);
    if (field === 'projectContactId') {
      // the card of the client changes it, and no form
      const contacts = (await this.clients.fetch(client))?.contacts;
      // The edit knows the contact by name, while the update wants the whole contact. A client
      // that is gone, or has no contact of that name, gives `MISSING`.
      const projectContact = contacts?.find(({ name }) => name === value);
      if (!projectContact) return MISSING;
      return kept(await this.leads.update({ _id: seen._id, projectContact }));
    }
    // Both names of the field end up as `tags`, and the list replaces the old one as a whole. The
    // value ['a', 'b'] becomes two tags with the id 0 and these names.
    const isTags = field === 'tags' || field === 'tagNames';
    // The order of the cases counts: tags come first, then whatever is a key of the address. A new
    // `city` sends the entire address, with gaps filled by `placeOf`, and marks it as different
    // from the client's. A comment on the source also sets the source that asks for one, and a tax
    // is swapped for the company's own entry.
    const changed = isTags
      ? { tags: (value as string[]).map((name) => ({ id: 0, name })) }
      : field in seen.addressInfo!
        ? { addressInfo: { ...placeOf(seen), [field]: value }, isDifferentAddress: true }
        : field === 'refferedComment'
          ? { refferedBy: SOURCE_WITH_COMMENT, refferedComment: value }
          : { [field]: field === 'tax' ? this.taxLike(value as TaxModel) : value };
    // A copy, so `seen` stays as it was and can go to the update as the state before the change.
    const record = { ...seen, ...changed };
    return kept(
      await (of === 'lead'
        ? this.leads.update(record as LeadFormRecord, seen as LeadFormRecord)
        : this.clients.update(record as ClientFormRecord, seen as ClientFormRecord)),
    );
  }

  /** The company's tax with the same name, as the forms offer it. */
  private taxLike({ name }: TaxModel): TaxModel {
    // The name must be among the company's taxes, which the `!` takes for granted. The entry comes
    // from the settings, so its other fields are the company's and not those in the edit.
    return this.config.taxes().find((tax) => tax.name === name)!;
  }

  private async addTask({ client, lead, text, end }: Of<'addTask'>): Promise<Shown> {
    // The task goes to the user who is signed in. Its day and its start are fixed, so that edits
    // differ only in the text, the end and the records that they belong to.
    const { outcome } = await this.tasks.save({
      ...{ type: 1, assigned_id: this.users.UserId(), details: text, office_task: false },
      ...{ start_date: ['2030-05-06'], start_time: '09:00', end_time: end, address: {} },
      ...{ client: { _id: client }, lead: { _id: lead } },
    });
    return kept(outcome);
  }

  private async changeTask(edit: Of<'changeTask' | 'completeTask' | 'deleteTask'>): Promise<Shown> {
    const id = edit.task;
    const task = await this.tasks.fetch(id);
    if (!task) return MISSING;
    // A deletion doesn't wait for `meanwhile`: it uses the task as it was fetched just now.
    if (edit.do === 'deleteTask') return kept(await this.tasks.delete(getFormattedTask(task)));
    const { text } = edit;
    await meanwhile();
    if (edit.do === 'completeTask') {
      // What the user saw, with definite values in place of missing ones: no status counts as
      // 'new' and no description as an empty text.
      const seen = { task_status: task.task_status ?? 'new', task_desc: task.task_desc ?? '' };
      const done = { task_status: 'done', task_desc: text } as const;
      return kept(await this.tasks.changeState(id, done, seen));
    }
    // Cuts hours and minutes out of a date with a time: '2030-05-06 09:00:00' gives '09:00'. A
    // missing time gives an empty text.
    const timeOf = (time?: string | null) => time?.slice(11, 16) ?? '';
    // The save wants the whole task, so all but the text is copied from the fetched one, with its
    // ids turned into numbers. The fetched task goes along as the state before.
    const { outcome } = await this.tasks.save(
      {
        ...{ type: Number(task.task_category), assigned_id: Number(task.ass_id), details: text },
        start_date: [task.task_date_clear ?? ''],
        start_time: timeOf(task.task_start_date),
        end_time: timeOf(task.task_end_date),
        client: { _id: Number(task.client_id) },
        lead: { _id: Number(task.task_lead_id) },
        ...{ office_task: false, address: {} },
      },
      task,
    );
    return kept(outcome);
  }

  // ── estimates ──

  /** Changes an estimate in its editor, which may have been open since before the lead had its number. */
  private async workOnEstimate(edit: Of<'saveEstimate'> | Of<'draftEstimate'>): Promise<Shown> {
    const { client, lead, state, removed } = edit;
    // The mark alone isn't enough, since the estimate may have been closed in the meantime. Only
    // with both does the edit go on in the open editor; otherwise the old estimate is closed and
    // the draft is fetched.
    const isOpen = this.editor === lead && !!this.estimates.estimate();
    if (!isOpen) this.estimates.close();
    // Cleared at once, so that an early return or an error doesn't leave the editor marked as
    // open. A draft that stays open sets it again at the end.
    this.editor = undefined;
    // An error while the draft is fetched is logged and leaves `undefined`, which ends as
    // `MISSING` and not as a lost edit.
    const estimate = isOpen
      ? this.estimates.estimate()
      : await this.estimates.getDraft(client, lead).catch(console.error);
    if (!estimate) return MISSING;
    // Taken from the estimate and not from the edit: an editor that has been open for long may
    // know numbers by now where the edit still has temporary ids.
    const ids = [estimate.clientId, estimate.leadId] as const;
    const isOnServer = this.config.online() && !ids.some(isTemporaryId);
    // Before a save, a colleague may change things. Before a mere draft, another device may change
    // the same draft, which needs network and ids that the server knows.
    if (edit.do === 'saveEstimate') await meanwhile();
    else if (isOnServer) await elsewhere(...ids);
    // Done before the user's own changes, so that a deleted draft's remains are gone when the new
    // notes, files and lines are put in.
    await this.discard(estimate);
    this.editing.change({ officeNotes: edit.text });
    const filesStrip = await this.addEstimateFiles(estimate, edit.files);
    // Comes before the new line is added, and finds its line by the text. It throws if a line of
    // an earlier edit is no longer in the draft.
    if (state) this.setStateOfLine(lineOf(estimate, state.line), state.status);
    if (removed) await this.removeFromDraft(estimate, removed);
    const lineStrip = await this.addLine(estimate, edit.line);
    if (edit.do === 'saveEstimate') await this.saveWhole(edit.type);
    // The editor stays open only for a draft that asks for it. After a save it is closed in any
    // case.
    if (edit.do === 'draftEstimate' && edit.staysOpen) this.editor = lead;
    else this.estimates.close();
    filesStrip?.close();
    lineStrip.close();
    // Without the strip the estimate's own files weren't added, and the caller has to know that
    // they can't turn up later. The files of the line were added all the same.
    return { hasNoFiles: !filesStrip };
  }

  /** Saves an estimate that was refused, as its draft has been changed on another device. */
  async saveAgain(path: string, { client_id, lead_id, tmp_lead_id }: Payload): Promise<void> {
    this.estimates.close();
    // The estimate was closed before this, so the draft is read again and not continued from
    // memory. A request for a lead without a number has it only in `tmp_lead_id`: a `lead_id` of 0
    // with a `tmp_lead_id` of 12 opens lead 12.
    await this.estimates.getDraft(Number(client_id), Number(lead_id || tmp_lead_id));
    const type = path === SyncEndpoints.estimates.save ? 'estimate' : 'workorder';
    await this.saveWhole(type);
    this.estimates.close();
  }

  /** Saves the open estimate. A user who hears that it was changed elsewhere looks at it, and saves it again. */
  private async saveWhole(type: Of<'saveEstimate'>['type']): Promise<void> {
    const saved = await this.estimates.createEstimate(type);
    // A save that fails for another reason isn't tried again. After a join there is exactly one
    // more try, and `kept` throws if that fails as well.
    const isChangedElsewhere = !saved && this.lastSettled === 'joined';
    // The join may have brought back lines and files of a draft that was deleted, so they are
    // taken out before the second try.
    if (isChangedElsewhere) await this.discard(this.estimates.estimate()!);
    kept(isChangedElsewhere ? await this.estimates.createEstimate(type) : saved);
  }

  /** Deletes a draft in the list of the drafts, where the user knows it by its notes. */
  private async deleteDraft({ lead }: Of<'deleteDraft'>): Promise<Shown> {
    // The list of drafts is another screen, so the editor is left first, whichever lead it was
    // open for.
    this.estimates.close();
    this.editor = undefined;
    const drafts = await this.estimates.estimateDrafts();
    // The blank and the '#' after the id keep similar ids apart: the search for lead 7 doesn't
    // find notes with 'estimate 70 #1'.
    const draft = drafts.find(({ officeNotes }) => officeNotes?.includes(`estimate ${lead} #`));
    if (!draft) return MISSING;
    await this.estimates.deleteDraft(draft);
    return {};
  }

  /** Takes out what the server's draft still has of one that the user has deleted. */
  private async discard(estimate: WorkingEstimate): Promise<void> {
    const unwanted = await discarded();
    const isUnwanted = ({ description }: ServiceModel) => unwanted.includes(description ?? '');
    // Searches from the start after each removal, because `removeItem` works by position and the
    // positions of the other lines may shift. The loop ends once no unwanted line is left.
    for (let line; (line = estimate.items.find(isUnwanted));)
      this.estimates.removeItem(line.position!);
    // `filter` gives a list of its own, so taking files out of `clientFiles` within the loop
    // doesn't make it skip one.
    for (const file of estimate.clientFiles.filter(({ uuid }) => unwanted.includes(uuid ?? '')))
      await this.removeFile(estimate.clientFiles, file);
    this.writeFiles(estimate);
  }

  /** Removes a file from a draft or one of its lines, as the strips on their screens do. */
  private async removeFromDraft(
    estimate: WorkingEstimate,
    { line: text, file, path }: NonNullable<Of<'saveEstimate'>['removed']>,
  ): Promise<void> {
    // No text means that the file hangs on the estimate itself and not on a line. That choice also
    // decides below whether the line is calculated anew or the estimate's files are written.
    const line = text === undefined ? undefined : lineOf(estimate, text);
    const list = line?.files ?? estimate.clientFiles;
    // The file may be known by its `uuid` or by its place on the server. The place counts only if
    // the edit has one, as otherwise two files without a place would seem to be the same.
    const found = list.find((it) => it.uuid === file.uuid || (!!path && pathOnServer(it) === path));
    if (!found) throw new Error(`Lost: ${file.uuid} of ${text ?? 'the estimate'}`);
    await this.removeFile(list, found);
    if (line) this.estimates.calculateItem(line);
    else this.writeFiles(estimate);
  }

  private async removeFile(list: FileModel[], file: FileModel): Promise<void> {
    const [shown] = toPhotoList([file], this.config.url());
    const isOnline = this.config.online();
    // Comes before the list is touched. If the deletion fails, `kept` throws and the file stays in
    // the draft.
    kept(await this.fileChanges.delete(converseImageToGalleryItem(shown!, isOnline)));
    // With network the file is named by its `uuid`, and without it by its file name, or by its
    // plain name if it has no other.
    removeFile(list, isOnline ? shown!.uuid : shown!.fileName || shown!.name, shown);
  }

  /** Puts the files of an estimate into its draft, as the strip on the editor's page does. */
  private writeFiles(estimate: WorkingEstimate): void {
    // Not awaited, so the caller goes on while the draft is being written.
    void this.estimates.setDraftField(createPayloadForDraftFilesWithPdf(estimate), estimate);
  }

  /** Lets the client decline a line, or take it, as the line's menu in the editor does. */
  private setStateOfLine(line: ServiceModel, status: LineState['status']): void {
    // A truthy status declines the line, and 0 takes it back in. The line is stored in the draft
    // before the totals are calculated.
    setLineState(line, status ? 'optUnselected' : 'optMandatory');
    this.estimates.setDraftItem(line);
    this.estimates.calculateEstimate();
  }

  /** Changes the status of a saved line, which the project offers with network only. */
  private async setStatus({ lead, line: text, status, was }: Of<'setStatus'>): Promise<Shown> {
    const { estimate } = (await this.openProject(lead)) ?? {};
    const line = estimate?.items?.find(({ description }) => description === text);
    // a line has no status of its own before its save has been answered
    if (!this.config.online() || !estimate || !line?._id) return MISSING;
    // The edit says which status the line should have by now. Another one means that an earlier
    // change was lost or came twice, so this throws before anything is sent.
    if (line.statusId !== was)
      throw new Error(`${text} of ${lead} has the status ${line.statusId} in place of ${was}`);
    await meanwhile();
    const changed = { _id: line._id, estimateId: estimate._id, statusId: status };
    const taken = await this.catalogue.changeStatus(
      changed,
      line.statusId ?? 0,
      answerOf(estimate),
    );
    // Uses the status that came back and not the one asked for. The cached list is updated first,
    // then the project on the screen, and a load that nobody waits for follows. A refused change
    // skips all this and throws below.
    if (taken) {
      await this.estimateCache.setLineStatus(estimate._id, line._id, taken.statusId);
      this.projects.update((project) => withStatus(project, line._id, taken.statusId));
      void this.projects.load();
    }
    return kept(taken);
  }

  private async addEstimateFiles(estimate: WorkingEstimate, files: Attachment[]) {
    const { _id, clientId, leadId } = estimate;
    // The strip is hidden in one case alone: no network, a client with a number and a lead without
    // one. The answer is then `undefined`, which `workOnEstimate` reports as `hasNoFiles`.
    const isShown = this.config.online() || isTemporaryId(clientId) || !isTemporaryId(leadId);
    if (!isShown) return undefined;
    const ids = { lead_id: leadId, client_id: clientId };
    // A saved estimate takes its files directly under its id. One that isn't saved yet has no id,
    // so its files are uploaded in advance under the lead and the client.
    const request = _id
      ? upload('/estimates/upload', { ...ids, estimate_id: _id })
      : upload('/estimates/preupload', ids);
    const strip = await this.pick(request, `estimate${leadId}`, files);
    const projectFileData = { entityType: 'estimate', entityId: _id };
    // The files must be in the estimate's list before `writeFiles` puts that list into the draft.
    // Without new files there is nothing to write.
    addPicked(estimate.clientFiles, strip.picked, { projectFileData });
    if (files.length) this.writeFiles(estimate);
    return strip;
  }

  private async addLine(estimate: WorkingEstimate, { text, files }: Of<'saveEstimate'>['line']) {
    const count = estimate.items.length;
    // Tries until the list has really grown, as a call may be ignored. The count is taken before
    // the loop, so a line is added once and not once per try.
    while (estimate.items.length === count) {
      const item = { type: 'service', name: 'Pruning', description: text, price: 100 } as const;
      this.estimates.addService(item, { opensEditor: false });
      // what comes close behind another line counts as a double tap
      if (estimate.items.length === count) await new Promise((done) => setTimeout(done, 100));
    }
    // The new line is the last one. It must exist before the strip is opened, since the request
    // and the directory are both made from it.
    const line = estimate.items.at(-1)!;
    const strip = await this.pick(lineUpload(line, estimate), lineDirectory(line), files);
    addPicked(line.files, strip.picked);
    // Ties the backup of the pictures to the line by the strip's key, on the line itself and in
    // the stored backups. A line without files, or without a place for its backup, gets no key.
    const place = this.backups.determineLine(estimate.leadId);
    if (files.length && place) {
      line.backupImagesKey = strip.key;
      await this.backups.storePreuploadBackupImagesKey(strip.key, place);
    }
    // Follows once the files and the key are on the line, in the same way as `removeFromDraft`
    // ends after it has changed a line's files.
    this.estimates.calculateItem(line);
    return strip;
  }

  private async confirm(edit: Of<'sign' | 'confirm'>): Promise<Shown> {
    // An estimate that already has a work order is confirmed, so neither signing nor confirming is
    // offered for it any more.
    const { lead, estimate, workorder } = (await this.openProject(edit.lead)) ?? {};
    if (!lead || !estimate || workorder) return MISSING;
    if (edit.do === 'confirm') {
      const opened = { ...lead, estimate: { ...estimate, workorder } };
      return kept((await this.stages.estimateToConfirmed(opened)).outcome);
    }
    // The project supplies only the id here, as signing works on the estimate that is fetched by
    // it.
    const opened = await this.estimates.fetch(estimate._id);
    return opened ? kept(await this.signing.confirm(opened, SIGNATURE, [])) : MISSING;
  }

  /** Opens a project, or goes on in the one that the user has left open, maybe before it had its number. */
  private async openProject(lead: number): Promise<OpenProject | undefined> {
    // Loads unless the user's open page is this lead's and still has its project, in which case
    // the edit goes on with what the page shows.
    if (this.page !== lead || !this.projects.project()) await this.projects.load(lead);
    const project = this.projects.project();
    // A project that was opened just for this edit is closed again. The caller keeps the object
    // read above, but `projects` holds none any more, so `deleteFile` has to load it once more.
    if (this.page !== lead) this.projects.close();
    return project;
  }

  private leavePage(): void {
    // Does nothing to the projects when no page was left open, so it can be called before any
    // edit.
    if (this.page) this.projects.close();
    this.page = undefined;
  }

  // ── files ──

  private async attach({ lead, to, file }: Of<'attach'>): Promise<Shown> {
    const project = await this.openProject(lead);
    const target = project && filesTarget(project, to, this.config.online());
    if (!target) return MISSING;
    // The directory joins the stage and the id, so that the files of the two stages don't mix even
    // if the ids are equal.
    const strip = await this.pick(target.request, target.stage + target.id, [file]);
    strip.close();
    return {};
  }

  /** Draws on a picture. Once this isn't held any more, the screen has its address on the server. */
  private async drawOn({ file, path, client, lead }: Of<'drawOn'>): Promise<Shown> {
    // Waits for a running sync to end. Otherwise the picture could be uploaded between the check
    // below and the drawing, and it would be treated as held when it isn't.
    while (this.sync.syncInProgress()) await new Promise((done) => setTimeout(done, 20));
    const isHeld = (await this.files.uploadRequests()).some(
      ({ files }) => files[0].uuid === file.uuid,
    );
    const request = upload('/leads/upload', { client_id: client, lead_id: lead });
    const key = this.backups.provideUniqBackupMapKey(request);
    // The branch of the backup must exist under this key before the picture's state is saved into
    // it.
    await this.backups.addNewOfflineStoredImagesNamesBranch(key, request, `lead${lead}`);
    const objects = { objects: { objects: [{ type: 'Path' }] } };
    const onServer = {
      uuid: uuidOf(path ?? ''),
      serverUrl: this.config.url() + path,
      notDownloaded: false,
    };
    // For a held picture the last spread adds nothing. For one on the server it replaces the
    // `uuid` with that of the path, and sets `notDownloaded` to `false`, so it must come last.
    const image = { ...mediaFile(file), objects, ...(!isHeld && onServer) };
    await this.backups.saveTmpImageState(image, key);
    // A held picture still has its own upload ahead, so saving its new state is enough. One that
    // the server has already needs a request of its own.
    if (!isHeld) await this.files.addFiles({ files: [image], uploadRequest: paintRequest });
    return {};
  }

  /** Deletes a file. After a lost answer the strip may show it twice, as held and as the server has it. */
  private async deleteFile({ lead, file, path }: Of<'deleteFile'>): Promise<Shown> {
    if (!(await this.openProject(lead))) return MISSING;
    // `openProject` closes a project that isn't the user's page, while the loop below reads from
    // `projects`, so it is loaded here again and closed at the end.
    if (this.page !== lead) await this.projects.load(lead);
    let isShown = false;
    for (const stage of ['lead', 'estimate'] as const) {
      // Read anew for each stage, as a deletion in the stage before has changed the project.
      const project = this.projects.project();
      const target = project && filesTarget(project, stage, this.config.online());
      if (!target) continue;
      const { held, close } = await this.openStrip(target.request, stage + target.id);
      // Brings the held files back into the strip, so that a file which is still waiting for its
      // upload can be found and deleted too.
      await held.restore([]);
      const isIt = (it: MediaFile) =>
        it.uuid === file.uuid || (!!path && pathOnServer(it) === path);
      // Goes on until no file fits, as the same one may be there twice. Each round has to take its
      // file out of the project or out of the held ones, and the two calls below do this;
      // otherwise the loop wouldn't end.
      for (;;) {
        const shown = [...this.projects.files(), ...held.files()];
        const found = shown.find(isIt);
        if (!found) break;
        isShown = true;
        await this.deleteShown(found, shown);
        held.follow(found, false);
      }
      close();
    }
    if (this.page !== lead) this.projects.close();
    return isShown ? {} : MISSING;
  }

  /** Adds a file, and deletes it in the viewer while it is being uploaded. */
  private async takeFileBack({ lead, file }: Of<'takeFileBack'>): Promise<Shown> {
    const project = await this.openProject(lead);
    const target = project && filesTarget(project, 'lead', this.config.online());
    if (!target) return MISSING;
    const strip = await this.openStrip(target.request, target.stage + target.id);
    const picked = mediaFile(file);
    let isEnded = false;
    // Resolves to `true` if the upload went through and to `false` if it was rejected, since
    // `!(isEnded = true)` is `false`. `isEnded` is set in both cases, so the wait below can't hang
    // on a failed upload.
    const added = strip.add(picked).then(
      () => (isEnded = true),
      () => !(isEnded = true),
    );
    while (!isEnded && !this.files.isUnderWay(file.uuid))
      await new Promise((done) => setTimeout(done, 5));
    // Called once the upload is under way or has ended, since before that there may be nothing to
    // take back.
    await this.files.takeBack(file.uuid);
    // If the upload still went through, the file is there and is deleted as usual. After a
    // rejected one there is nothing left to delete.
    if (await added) await this.deleteShown(picked, [picked]);
    strip.close();
    return {};
  }

  /** Deletes one of the files that a strip shows, as its viewer does. */
  private async deleteShown(file: MediaFile, shown: MediaFile[]): Promise<void> {
    const items = shown.map((it) => converseImageToGalleryItem(it, this.config.online()));
    // Found by its place in `shown`, whose order `items` keeps. `file` must therefore be one of
    // the very objects in `shown` and not a copy.
    const item = items[shown.indexOf(file)]!;
    if (item.filepath && kindOf(item) === 'image') {
      // The state of the picture that the user sees is noted and awaited before a colleague may
      // draw on it, so the deletion can tell that the picture has changed since.
      this.pictures.noteShown(item.filepath);
      await this.pictures.seenOf(item.filepath);
      await meanwhile(item.filepath);
    }
    const request: DeleteRequest = { url: '/files/:id/delete', urlParams: ['id'], body: {} };
    // Throws if the deletion is lost, and then the project below keeps showing the file.
    kept(await this.fileChanges.delete(item, request, undefined, items));
    this.projects.update((project) => removeFromProject(project, file));
  }

  /** Adds files as a strip of photos does. Call `close` to leave the screen. */
  private async pick(uploadRequest: UploadRequest, directory: string, files: Attachment[]) {
    const { key, add, close } = await this.openStrip(uploadRequest, directory);
    const picked = files.map(mediaFile);
    // One file after the other, so they arrive in the order given. `add` writes the server's reply
    // into these same objects, which is how `addPicked` later knows where the files are.
    for (const file of picked) await add(file);
    return { key, picked, close };
  }

  /** Opens a strip of photos. `add` adds a file to it; a picture comes from the editor. */
  private async openStrip(uploadRequest: UploadRequest, directory: string) {
    // Each strip gets its own `HeldPhotosService`, so that two strips open at once, as with an
    // estimate and its line, don't share their held files.
    const strip = createEnvironmentInjector([HeldPhotosService], this.injector);
    const held = strip.get(HeldPhotosService);
    const key = held.open(uploadRequest, directory);
    // A strip of a form needs its branch in the backup before the request of that branch can be
    // changed in the next step.
    if (held.isOfForm)
      await this.backups.addNewOfflineStoredImagesNamesBranch(key, uploadRequest, directory);
    await this.backups.changeBranchUploadRequest(key, uploadRequest);
    const add = async (file: MediaFile) => {
      // Such a picture comes from the editor, and its state is saved before the upload starts, so
      // that it is already there if the upload fails.
      if (file.notDownloaded) await this.backups.saveTmpImageState(file, key);
      // Settles by the callback and not by the return of `addFiles`. An answer without data also
      // resolves, and leaves the file without a place on the server.
      await new Promise<void>((resolve, reject) => {
        const cb = ({ data }: { data?: Parameters<typeof applyReply>[1][] }) => {
          if (data?.[0]) applyReply(file, data[0], this.config.url());
          resolve();
        };
        this.files
          .addFiles({ files: [file], uploadRequest, directory, cb, errorHandler: reject })
          .catch(reject);
      });
      // The file is followed as held for as long as the reply has given it no place on the server.
      held.follow(file, !pathOnServer(file));
    };
    return { key, held, add, close: () => strip.destroy() };
  }

  // ── trees ──

  private async changeTree(edit: Of<'addTree' | 'changeTree' | 'removeTree'>): Promise<Shown> {
    const { client, grounds, tree: ti_tree_number } = edit;
    const { data } = await this.trees.fetch(client);
    const project = data?.client.schemes.find(({ tis_id }) => tis_id === grounds);
    if (!project) return MISSING;
    await meanwhile();
    const known = project.points.find((tree) => tree.ti_tree_number === ti_tree_number);
    // Throws in both wrong cases: a tree to be added whose number is already taken, and a tree to
    // be changed or removed that isn't there.
    if (!known === (edit.do !== 'addTree')) throw new Error(`Lost: ${JSON.stringify(edit)}`);
    // The state before the change, taken from what was fetched ahead of `meanwhile`. It stays
    // `undefined` for a new tree.
    const before = known && savedTree(known);
    if (edit.do === 'removeTree') return kept(await this.trees.removeTree(known!));
    const fresh: TreeFields = {
      ...{ ti_client_id: client, ti_tis_id: grounds, ti_tree_number, ti_tree_priority: 'low' },
      ...{ ti_lat: 44.6, ti_lng: -79.4, ti_tree_type: 0, ti_size: '', ti_remark: '' },
      ...{ ti_cost: 0, ti_stump_cost: 0, work_types: [] },
    };
    // A known tree keeps all its fields but the remark, while a new one starts from `fresh`. The
    // state before is sent only if there was one.
    const tree = { ...(before ?? fresh), ti_remark: edit.text };
    const photos = edit.photos.map(mediaFile);
    return kept(await this.trees.saveTree(tree, photos, before && [before]));
  }

  // ── field work ──

  private async openJob(id: number): Promise<JobRecord | undefined> {
    // `load` answers with what went wrong, so a truthy value means that there is no job to go on
    // with.
    const failure = await this.open.load(id, CREW_DAY);
    return failure ? undefined : this.open.job();
  }

  private async goOnWithJob(
    edit: Of<'ride' | 'beginWork' | 'endWork' | 'changeForm' | 'summarize'>,
  ): Promise<Shown> {
    const job = await this.openJob(edit.job);
    if (!job) return MISSING;
    switch (edit.do) {
      case 'ride':
        // A job that is under way or further can't be ridden to. The state `ON_MY_WAY` itself
        // passes, so the ride may be repeated.
        if (job.state > ON_MY_WAY) return MISSING;
        await this.open.noteTime('ev_start_travel');
        await this.open.ride();
        return {};
      case 'beginWork':
        if (job.state > ON_MY_WAY) return MISSING;
        await this.open.noteTime('ev_start_work');
        // Without a safety form the work starts at once. With one, the form is filled in here in
        // place of that call.
        if (!this.open.formFor('safety')) {
          await this.open.start();
          return { hasNoForm: true };
        }
        return this.fillJobForm(job, 'safety', edit.text);
      case 'endWork':
        if (job.state !== IN_PROGRESS) return MISSING;
        await this.open.noteTime('ev_end_work');
        // The end has been noted by now. Without a final form there is nothing more to fill in,
        // and the caller learns this from `hasNoForm`.
        if (!this.open.formFor('finish')) return { hasNoForm: true };
        return this.fillJobForm(job, 'finish', edit.text);
      case 'changeForm': {
        // A refused form comes first and is filled in without a submission's id, as `fill` looks
        // it up again and hands it over as the one corrected.
        const refused = await this.submits.refused(visitOf(job, edit.kind));
        if (refused) return this.fillJobForm(job, edit.kind, edit.text);
        // A form that was sent can be changed with network only. Offline, or before it has got an
        // id, this ends as `MISSING`.
        const sent = this.config.online() ? job.forms[edit.kind]?.submission_id : '';
        return sent ? this.fillJobForm(job, edit.kind, edit.text, sent) : MISSING;
      }
      case 'summarize': {
        const times = { rideTime: '07:00', startWork: '08:00', finishWork: '09:00' };
        const values = { ...times, workIsDone: true, details: edit.text };
        // Stopping completes only the lines that are still new, and their number goes back to the
        // caller: two new lines among five give `completed: 2`.
        const done = job.services.filter(({ service_status }) => service_status === NEW);
        const lines = done.map(({ id }) => id);
        kept(await this.open.stop(summaryOf(job, values), lines));
        return { completed: lines.length };
      }
    }
  }

  private fillJobForm(job: JobRecord, jobForm: FormKind, text: string, submissionId = '') {
    // The given id comes after the spread, so that it replaces the empty one from `visitOf`.
    return this.fill({ ...visitOf(job, jobForm), submissionId }, text);
  }

  private async fill(visit: FormVisit, text: string): Promise<Shown> {
    const form = await this.forms.find(visit);
    if (!form) return MISSING;
    // An earlier refused answer for the same visit is handed over, so that this one counts as its
    // correction.
    const corrected = await this.submits.refused(visit);
    const body = { data: answers(text) };
    const { end } = await this.submits.submit(form, visit, { body }, { corrected });
    // A refusal becomes `false`, which makes `kept` throw. An empty `end` throws as well.
    return kept(end !== 'refused' && end);
  }

  private async clock(): Promise<Shown> {
    // The state isn't known while the tracker loads. Reading it too early could start a clock that
    // is already running.
    while (this.tracker.isLoading()) await new Promise((done) => setTimeout(done, 20));
    const wasClockedIn = this.tracker.trackerState();
    await (wasClockedIn ? this.tracker.stop() : this.tracker.start());
    // Read again after the call, since the call itself needn't fail if nothing happened. An
    // unchanged state is an error.
    const isClockedIn = this.tracker.trackerState();
    if (isClockedIn === wasClockedIn) throw new Error('Nobody was clocked in or out');
    return { isClockedIn };
  }

  /** Sends a report. Without network the picker holds its photos before. */
  private async report({ text, files, isRepair }: Of<'report'>): Promise<Shown> {
    const photos = files.map(mediaFile);
    const path = isRepair ? REPAIR : INCIDENT;
    // The same photo objects are first held and then passed to `send`, so their `uuid`s agree.
    // With network, or without photos, this step is skipped.
    if (photos.length && !this.config.online()) {
      const uploadRequest = photoRequestOf(path);
      await this.files.addFiles({ files: photos, uploadRequest, directory: 'reportForm' });
    }
    const incident = {
      ...{ type: 'Near Miss', on_site: 'No', date: CREW_DAY, time: '08:00', location: 'Mill' },
      ...{ injury: 'Nobody', description: text, sign: SIGNATURE },
    };
    const repair = { eq_id: 501, repair_priority: 1, repair_description: text, eq_repair: 'off' };
    return kept(await this.reports.send(path, isRepair ? repair : incident, photos));
  }
}

/** Adds picked files to a list, as the strips do: those that the server has taken with their places there. */
function addPicked(list: FileModel[], picked: MediaFile[], more?: Partial<FileModel>): void {
  // The files must be in the list before `completeFile` fills in their places there. Those that
  // are still held stay as they were added.
  addFiles(list, picked, more);
  for (const file of picked.filter(pathOnServer)) completeFile(list, file);
}

function mediaFile({ uuid, name, content, isShown }: Attachment): MediaFile {
  // The name must have exactly one dot, as the second part is taken for the ending. 'plan.pdf'
  // with the `uuid` 'u1' gets the `fileName` 'planu1.pdf'.
  const [base, ext] = name.split('.');
  // Whatever isn't a png is treated as a PDF.
  const type = ext === 'png' ? 'image/png' : 'application/pdf';
  // `btoa` throws on characters above U+00FF, so the content has to stay within that range.
  const url = `data:${type};base64,${btoa(content)}`;
  const file = {
    ...{ uuid, name, ext, type, url },
    fileName: `${base}${uuid}.${ext}`,
    show_client: isShown,
  };
  // A picture looks as if it came from the editor, with `notDownloaded` set, which makes a strip
  // save its state before the upload. A PDF goes without these fields and so skips that step.
  return ext === 'png'
    ? { ...file, editedUrl: url, notDownloaded: true, allowRewriteOrigin: true }
    : file;
}
