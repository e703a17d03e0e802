/*
 * Carries out edits that are described as plain data, by calling the services of the app. `play`
 * chooses a branch by the edit's `do`. Where an edit brings files for a new record, `pick` hands
 * them to the file service first, and the same file objects then go into the call that makes the
 * record. Most branches check the answer and throw if the change was not taken, so a caller learns
 * of a loss through the rejected promise.
 */
import { inject, Service } from '@angular/core';
import { newFileKey } from '../app/core/files';
import type { MediaFile } from '../app/core/media-file';
import { blankEstimate } from '../app/estimates/drafts/opened-estimate';
import { EstimateState } from '../app/estimates/estimate-state.service';
import { EstimateService } from '../app/estimates/estimate.service';
import { ClientService } from '../app/clients/client.service';
import { ClientContactsService } from '../app/clients/contacts/client-contacts.service';
import { INCIDENT } from '../app/fieldwork/reports/incident';
import { REPAIR } from '../app/fieldwork/reports/repair-form';
import { LeadService } from '../app/leads/lead.service';
import { ChangeOutcome, ChangesService } from '../app/offline/changes.service';
import { FileService } from '../app/offline/files/file.service';
import { photoRequestOf } from '../app/offline/files/held-file';
import { ImageBackupService } from '../app/offline/files/image-backup.service';
import { FormSubmissionsService } from '../app/offline/forms/form-submissions.service';
import type { Payload } from '../app/offline/offline-request';
import { ReportsService } from '../app/offline/reports.service';
import type { UploadRequest } from '../app/offline/sync-endpoints';
import { SyncService } from '../app/offline/sync.service';
import { LINE_STATUS } from '../app/offline/temporary-ids';
import { ConfigService } from '../app/signin/config.service';
import type { ClientModel } from '../app/signin/models/client.model';
import type { ContactModel } from '../app/signin/models/contact.model';
import type { LeadModel } from '../app/signin/models/lead.model';
import type { ScheduleEventModel } from '../app/signin/models/schedule.model';
import type { ServiceModel } from '../app/signin/models/service.model';
import type { TagModel } from '../app/signin/models/tag.model';
import { UserService } from '../app/signin/user.service';
import { ScheduleService } from '../app/workorders/schedule/schedule.service';
import { Attachment, CREW_DAY, Edit, ShownContacts } from './offline-edit.model';

/**
 * Takes a member of the union only if all its values of `do` are within `Name`.
 * `Of<'removeContact'>` alone is therefore `never`, because that member also allows 'makePrimary';
 * both have to be named together, as `changeContact` does.
 */
type Of<Name> = Extract<Edit, { do: Name }>;

const SIGNATURE =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

/**
 * The requests built here differ only in address and payload.
 */
const upload = (requestUrl: string, requestPayload: Payload): UploadRequest => ({
  requestUrl,
  requestPayload,
  filesAttachedAlias: 'files',
  parseFilesSeparately: true,
});

/** A line of the work order that all jobs here belong to. */
const LINE = 40062;

/** To each of the forms that are filled here. */
const answers = (text: string) => ({
  ...{ likelihood: 1, severity: 1, risk: 1, tools: true, damage: 'no' },
  ...{ equipment: 'Saw', to: 'Lea', condition: 'used', signature: SIGNATURE, text },
});

/**
 * Used for a new client as well as for a new lead. The payload names no record; the picked files
 * are passed to the call that creates it.
 */
const LEAD_FILES = upload('/leads/preupload', {});

/**
 * Turns a loss into an error. Undefined, 0 and 'failed' count as lost; another outcome or a number
 * such as 512 passes.
 */
function kept(outcome: ChangeOutcome | number | undefined): void {
  if (!outcome || outcome === 'failed') throw new Error('The change was lost');
}

/** Makes and changes records without network, as the screens of clients, leads and estimates do. */
@Service()
export class OfflineEditsService {
  private readonly config = inject(ConfigService);
  private readonly users = inject(UserService);
  private readonly sync = inject(SyncService);
  private readonly changes = inject(ChangesService);
  private readonly clients = inject(ClientService);
  private readonly contacts = inject(ClientContactsService);
  private readonly leads = inject(LeadService);
  private readonly estimates = inject(EstimateService);
  private readonly editor = inject(EstimateState);
  private readonly files = inject(FileService);
  private readonly backups = inject(ImageBackupService);
  private readonly schedule = inject(ScheduleService);
  private readonly forms = inject(FormSubmissionsService);
  private readonly reports = inject(ReportsService);

  /**
   * Gives a result only for edits of contacts. The edits without a client are dealt with first,
   * the others in the switch.
   */
  async play(edit: Edit): Promise<ShownContacts | void> {
    if (edit.do === 'noteCrew') {
      const crew = { _id: edit.crew, crewId: 1, note: edit.text };
      return kept(await this.schedule.saveTeam(crew, CREW_DAY));
    }
    if (edit.do === 'moveJob') {
      // The job lasts one hour. Hour 9 gives '2031-05-06 9:00' and '2031-05-06 10:00', without a
      // leading zero.
      const [startDate, endDate] = [0, 1].map((more) => `${CREW_DAY} ${edit.hour + more}:00`);
      const job = { _id: edit.job, teamId: edit.crew, startDate, endDate } as ScheduleEventModel;
      return kept(await this.schedule.updateEvents([job], CREW_DAY));
    }
    if (edit.do === 'fillForm') return this.fillForm(edit);
    if (edit.do === 'summarize') return this.summarize(edit);
    if (edit.do === 'report') return this.report(edit);
    if (edit.do === 'setLine') {
      const line = { estimates_services_id: LINE, estimates_services_status_id: edit.status };
      return this.hold(LINE_STATUS, { ...line, job_id: edit.job, stamp: edit.stamp });
    }
    // Only here does each remaining kind of edit have a client. Above the early returns this line
    // would not compile.
    const { client, stamp } = edit;
    switch (edit.do) {
      case 'addClient':
        return this.addClient(edit);
      case 'renameClient':
        return kept(await this.clients.update({ _id: client, name: edit.name }));
      case 'addContact':
      case 'renameContact':
      case 'removeContact':
      case 'makePrimary':
        return this.changeContact(edit);
      case 'addLead': {
        // Files come before the lead, since `create` takes what was picked. The directory is named
        // after the edit's id: lead 5 has 'lead5'.
        const { picked } = await this.pick(LEAD_FILES, `lead${edit.lead}`, edit.files);
        const lead = { clientId: client, tmp_lead_id: edit.lead, description: edit.text };
        return kept(await this.leads.create({ ...lead, files: picked }));
      }
      case 'changeLead': {
        const { lead, text, estimator } = edit;
        return kept(
          await this.leads.update({ _id: lead, description: text, estimatorId: estimator }),
        );
      }
      case 'assignLead': {
        const { lead, estimator } = edit;
        // The first way waits and checks the outcome. The plain post drops its result, so `play`
        // ends without knowing how it went.
        if (!edit.isPlainPost) return kept(await this.leads.changeEstimator(lead, estimator));
        const body = { lead_id: lead, lead_estimator: estimator, stamp };
        return void this.sync.post('/leads/assign_lead', body);
      }
      case 'addTask':
        return this.addTask(edit);
      case 'saveEstimate':
        return this.saveEstimate(edit);
      case 'sign':
        return this.sync.storeConfirmedEstPayloads({
          data: SIGNATURE,
          lead_id: edit.lead,
          is_email: 0,
        });
      case 'confirm': {
        // The id is looked up in the configuration, which must be loaded and hold a confirmed
        // status, or this throws.
        const status_id = this.config.estimateStatuses().find(({ confirmed }) => confirmed)!.id;
        const updateStatusPayload = { estimate_id: edit.estimate, status_id };
        // The lead's id stands for the project as well.
        const hold = { clientId: client, leadId: edit.lead, projectId: edit.lead };
        return this.sync.storeOfflineStatusPayload({ ...hold, updateStatusPayload });
      }
      case 'attach': {
        const { lead, estimate } = edit;
        const ids = { client_id: client, lead_id: lead };
        // With an estimate the file goes to the estimate, otherwise to the lead. Both use the
        // lead's directory, and no further call follows: the upload is the whole change.
        const request = estimate
          ? upload('/estimates/upload', { ...ids, estimate_id: estimate })
          : upload('/leads/upload', ids);
        return void (await this.pick(request, `project${lead}`, [edit.file]));
      }
      case 'drawOn':
        return this.drawOn(edit);
    }
  }

  /**
   * One call makes the client and its first lead: the first argument is the client, the second the
   * lead with its files. The ids of both come from the edit.
   */
  private async addClient(edit: Of<'addClient'>): Promise<void> {
    const { picked } = await this.pick(LEAD_FILES, `lead${edit.lead}`, edit.files);
    const made = await this.clients.create(
      {
        _id: edit.client,
        name: edit.name,
        type: 1,
        addressInfo: { address: '12 Weir Cottages' },
        contacts: [{ name: 'First contact', phone: '7055550100', isPrimary: 1 }],
      },
      { tmp_lead_id: edit.lead, description: edit.text, isCallClient: 0, files: picked },
    );
    if (!made) throw new Error('The client was lost');
  }

  /** As in the client's profile. */
  private async changeContact(
    edit: Of<'addContact' | 'renameContact' | 'removeContact' | 'makePrimary'>,
  ): Promise<ShownContacts> {
    // Fetched anew for each edit, because the contact is looked up in the client's present list.
    const client = await this.clients.fetch(edit.client);
    if (!client) return { isMissing: true };
    // An edit names a contact by its name, not by an id; of two with the same name the first is
    // taken. Adding has no `contact`, so nothing is found then, which the next check allows for
    // that kind alone.
    const known = client.contacts?.find((it) => 'contact' in edit && it.name === edit.contact);
    if (!known && edit.do !== 'addContact') throw new Error(`Lost: ${JSON.stringify(edit)}`);
    // Renaming and making primary start from the whole known contact, so its other fields are
    // passed on unchanged. A removal comes through here too, but gives `known` to the service
    // instead.
    const changed: Partial<ContactModel> =
      edit.do === 'addContact'
        ? { name: edit.name, phone: '7055550101', isPrimary: edit.isPrimary ? 1 : 0 }
        : { ...known, ...(edit.do === 'renameContact' ? { name: edit.name } : { isPrimary: 1 }) };
    const shown = await (edit.do === 'removeContact'
      ? this.contacts.delete(client, known!)
      : this.contacts.save(client, changed));
    if (!shown) throw new Error(`Lost: ${JSON.stringify(edit)}`);
    // Taken from the client that the service returned, not from the one fetched above. Undefined
    // if it has no primary contact.
    return { primary: shown.primaryContact?.name };
  }

  private addTask({ client, lead, text, end, isHeldCall }: Of<'addTask'>): Promise<void> {
    const task = {
      category: 1,
      assigned_id: this.users.UserId(),
      start_date: '2030-05-06',
      start_time: '09:00',
      end_time: end,
      description: text,
      client_id: client,
      lead_id: lead,
    };
    // The same task can go by either of two ways, through the changes service or into the sync
    // service's queue. Both throw if it isn't taken.
    return isHeldCall
      ? this.hold('/tasks/create_task', task)
      : this.queue('/tasks/create_task', task);
  }

  /**
   * The order matters: the files of the lines and of the estimate are picked first, then the
   * finished estimate is opened in the editor and created from there.
   */
  private async saveEstimate(edit: Of<'saveEstimate'>): Promise<void> {
    const { client, lead, type } = edit;
    const ids = { client_id: client, lead_id: lead };
    // The client and the lead are cast from little more than their ids. If `blankEstimate` comes
    // to read another field of theirs, it finds undefined here.
    const estimate = blankEstimate(
      { _id: client } as ClientModel,
      { _id: lead, tags: [] as TagModel[] } as LeadModel,
      {
        brandId: this.config.defaultBrand().id!,
        tax: this.config.defaultTax(),
        hasTax: () => true,
      },
    );
    Object.assign(estimate, { _id: edit.estimate, officeNotes: edit.text });

    // One line after another, so files are handed over and items are added in the order of the
    // edit.
    for (const { tempId, text, files } of edit.lines) {
      const request = upload('/estimates/services/preupload', { ...ids, serviceId: tempId });
      const { key, picked } = await this.pick(request, `service${tempId}`, files);
      // Without files `pick` returns before it opens a branch, so there is no key to store.
      if (picked.length) {
        await this.backups.storePreuploadBackupImagesKey(key, this.backups.determineLine(lead)!);
      }
      const line = { type: 'service', name: 'Pruning', description: text, price: 100 };
      const more = { tempId, files: picked, backupImagesKey: key };
      // The item carries its temporary id, its files and their backup key.
      estimate.items.push({ ...line, ...more } as ServiceModel);
    }
    const request = upload('/estimates/preupload', ids);
    const { key, picked } = await this.pick(request, `estimate${lead}`, edit.files);
    // The key for the estimate's own files is put in a set of the sync service, whereas the keys
    // of lines are stored by the backup service and go with their items.
    if (picked.length) this.sync.backupKeysDelayedToNext.add(key);
    const projectFileData = { entityType: 'estimate' };
    // `storedUrl` is not among the fields that `mediaFile` sets. It is read from the objects that
    // the file service was given, so this has to follow `pick`.
    estimate.clientFiles = picked.map(({ uuid, name, ext, storedUrl, show_client }) => ({
      ...{ uuid, name, ext, file: storedUrl, show_client, projectFileData },
    }));

    // `createEstimate` gets the type but not the estimate, which is why the editor must have it
    // open before the call.
    this.editor.open(estimate);
    const saved = await this.estimates.createEstimate(type);
    // Closed before the result is checked, so that an estimate which was not saved doesn't stay
    // open for the next edit.
    this.estimates.close();
    if (!saved) throw new Error('The estimate was lost');
  }

  private async fillForm({ form, job, text, stamp }: Of<'fillForm'> & { stamp?: string }) {
    const { id: form_id, kind } = form;
    // Job 7 has '/jobs/start/7' for 'safety' and '/jobs/stop/7' for 'finish'. Kind 'other' has a
    // path of its own and reads neither, so it needs no job.
    const steps = { safety: `/jobs/start/${job}`, finish: `/jobs/stop/${job}` };
    const { end } = await this.forms.submit({
      ...{ job_id: job, kind, _fid: form_id, _submitionId: '', body: { data: answers(text) } },
      report:
        kind === 'other'
          ? { path: '/formio/submission', body: { form_id, entity: 'general' } }
          : { path: steps[kind], body: { form_id, entity: 'event', used_as: kind, stamp } },
    });
    // `kept` knows only 'failed' as a loss by name, so a refusal is translated into it.
    kept(end === 'refused' ? 'failed' : end);
  }

  private async summarize({ job, text, stamp }: Of<'summarize'> & { stamp?: string }) {
    // The hour is given with its zero: '07' becomes '2031-05-06 07:00'.
    const time = (hour: string) => `${CREW_DAY} ${hour}:00`;
    const summary = {
      ...{ ev_start_travel: time('07'), ev_start_work: time('08'), ev_end_work: time('09') },
      ...{ ev_date: CREW_DAY, ev_description: text, work_done: 'yes', addons: [], stamp },
    };
    // The job is named only in the address; the body doesn't have it.
    await this.hold(`/jobs/stop_summary/${job}`, summary);
  }

  /** Without network the picker holds its photos before the report is sent. */
  private async report({ text, files, isRepair }: Of<'report'>): Promise<void> {
    const photos = files.map(mediaFile);
    const path = isRepair ? REPAIR : INCIDENT;
    // With network this step is skipped, and the photos reach the server's side of the work
    // through `send` alone. Without it both calls get the same file objects.
    if (photos.length && !this.sync.online()) {
      const uploadRequest = photoRequestOf(path);
      await this.files.addFiles({ files: photos, uploadRequest, directory: 'reportForm' });
    }
    const incident = {
      ...{ type: 'Near Miss', on_site: 'No', date: CREW_DAY, time: '08:00', location: 'Mill' },
      ...{ injury: 'Nobody', description: text, sign: SIGNATURE },
    };
    const repair = { eq_id: 501, repair_priority: 1, repair_description: text, eq_repair: 'off' };
    kept(await this.reports.send(path, isRepair ? repair : incident, photos));
  }

  /** The screen has the server's address of a picture from the moment that it no longer waits. */
  private async drawOn({ file, path, client, lead }: Of<'drawOn'>): Promise<void> {
    // Looks again every 20 milliseconds. Asked during a sync, the list of requests could still
    // hold a picture that is just being sent.
    while (this.sync.syncInProgress()) await new Promise((done) => setTimeout(done, 20));
    // A request is recognized by its first file, so each must have at least one.
    const isHeld = (await this.files.uploadRequests()).some(
      ({ files }) => files[0].uuid === file.uuid,
    );
    const request = upload('/leads/upload', { client_id: client, lead_id: lead });
    const key = await this.openBranch(request, `project${lead}`);
    const objects = { objects: { objects: [{ type: 'Path' }] } };
    // For a picture that has left the device: a new uuid, and an address put together from the
    // server's and the edit's `path`. A held picture needs no `path`, since this object is then
    // not used.
    const onServer = {
      uuid: newFileKey(),
      serverUrl: this.config.url() + path,
      notDownloaded: false,
    };
    // The order of the spreads counts: for a picture on the server the last one replaces the uuid
    // and `notDownloaded` of `mediaFile`. For a held one it spreads `false`, which adds nothing.
    await this.backups.saveTmpImageState(
      { ...mediaFile(file), objects, ...(!isHeld && onServer) },
      key,
    );
  }

  /** As a photo picker: a picture passes through the editor first. */
  private async pick(uploadRequest: UploadRequest, directory: string, files: Attachment[]) {
    const picked = files.map(mediaFile);
    // Nothing picked means no branch and no call to the file service, so callers look at `picked`
    // before they use the key.
    if (!picked.length) return { key: '', picked };
    const key = await this.openBranch(uploadRequest, directory);
    // `mediaFile` sets this mark on pictures alone, so a PDF goes straight to the file service.
    for (const file of picked)
      if (file.notDownloaded) await this.backups.saveTmpImageState(file, key);
    await this.files.addFiles({ files: picked, uploadRequest, directory });
    return { key, picked };
  }

  /**
   * Both callers wait for this before they save a picture's state under the key, so the branch has
   * been added by then.
   */
  private async openBranch(request: UploadRequest, directory: string): Promise<string> {
    const key = this.backups.provideUniqBackupMapKey(request);
    await this.backups.addNewOfflineStoredImagesNamesBranch(key, request, directory);
    return key;
  }

  /**
   * Any falsy answer counts as a loss.
   */
  private async queue(path: string, body: Payload): Promise<void> {
    if (!(await this.sync.storeRequestOffline(path, 'post', body)))
      throw new Error(`Lost: ${path}`);
  }

  /**
   * Only 'failed' throws; unlike `kept`, this lets an empty outcome pass.
   */
  private async hold(path: string, body: Payload): Promise<void> {
    if ((await this.changes.send(path, body)) === 'failed') throw new Error(`Lost: ${path}`);
  }
}

function mediaFile({ uuid, name, content, isShown }: Attachment): MediaFile {
  // The name must have exactly one dot: 'roof.png' gives 'roof' and 'png'. With more dots, the
  // part after the first would be taken for the extension.
  const [base, ext] = name.split('.');
  // Whatever is not a png is treated as a PDF.
  const type = ext === 'png' ? 'image/png' : 'application/pdf';
  // `btoa` takes characters up to code 255 and throws beyond, which suits content of one character
  // a byte: 'abc' becomes 'YWJj'.
  const url = `data:${type};base64,${btoa(content)}`;
  // The uuid within `fileName` keeps two attachments of the same name apart: 'roof.png' with uuid
  // 'u1' is 'roofu1.png'.
  const file = {
    uuid,
    name,
    ext,
    type,
    url,
    fileName: `${base}${uuid}.${ext}`,
    show_client: isShown,
  };
  // Only pictures get the fields for editing. `pick` relies on `notDownloaded` to tell them from
  // documents.
  return ext === 'png'
    ? { ...file, editedUrl: url, notDownloaded: true, allowRewriteOrigin: true }
    : file;
}
