/*
 * Shows the files of one lead, a form that makes another lead with photos, and a separate input
 * for a receipt. The address chooses the lead, the platform and whether the library is offered.
 * The lead is fetched in the constructor and its section appears when it arrives. The form writes
 * into `values`, from which `create` builds the request, then either posts it or queues it.
 * Results and events go to the list of reports.
 */
import { Component, inject, signal } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { DataStoreService } from '../app/core/data-store.service';
import { HttpService } from '../app/core/http.service';
import { PLATFORM } from '../app/core/platform/platform';
import { FormComponent } from '../app/formengine/form.component';
import { WFormService } from '../app/formengine/form.service';
import { LeadService } from '../app/leads/lead.service';
import { pathOnServer } from '../app/media/gallery/gallery-item';
import type { MediaFile } from '../app/core/media-file';
import { PhotosComponent } from '../app/media/photos/photos.component';
import { currentOwner } from '../app/offline/own-records';
import { getUploadRequest } from '../app/offline/sync-endpoints';
import { AskService } from '../app/signin/ask.service';
import { ConfigService } from '../app/signin/config.service';
import type { LeadModel } from '../app/signin/models/lead.model';
import { ReportsComponent } from './reports.component';

/** One of the seed's, with photos. */
const LEAD = 20002;

/**
 * Turns settings into the list that the form expects: `{ Label: 'Create' }` becomes one entry with
 * name 'Label' and value 'Create'.
 */
const fields = (settings: object) =>
  Object.entries(settings).map(([name, value]) => ({ name, value }));

/**
 * Calls `inject`, so it works only while the component or a provider is being built, not in an
 * event handler. It gives null for a name that is absent, and doesn't follow later changes of the
 * address.
 */
const query = (name: string) => inject(ActivatedRoute).snapshot.queryParamMap.get(name);

/**
 * The files of the lead that `?lead=` names, and a form that makes another for its client. With `?library` the lead's
 * add button opens the sheet; `?platform=android` shows the buttons of that phone.
 */
@Component({
  selector: 'bench-photos',
  imports: [FormComponent, PhotosComponent, ReportsComponent],
  providers: [
    {
      provide: PLATFORM,
      // Without `skipSelf` this factory would ask for the very value that it is making. It takes
      // the one from further up instead.
      useFactory: () => query('platform') ?? inject(PLATFORM, { skipSelf: true }),
    },
  ],
  template: `<div class="scroll-box">
    <div class="pad">
      <wnform [config]="form" [submition]="values" (wSubmit)="create(reports)" />
      @if (lead(); as lead) {
        <section class="card card-in" id="lead">
          <photos
            entityType="lead"
            [photos]="lead.files"
            [upload]="true"
            [uploadRequest]="upload"
            [uploadAlert]="hasLibrary"
            [fileLibraryConfig]="{ entityType: 'lead', entityId: lead._id }"
            [audioRecord]="true"
            [requestPayload]="{ client_id: lead.clientId, lead_id: lead._id }"
            [allowedFileTypes]="{ audio: true, doc: true, pdf: true, txt: true, video: true }"
            [galleryActions]="{ allowHide: true }"
            [showProjectEntity]="true"
            [info]="{ entityType: 'lead', entityId: lead._id }"
            [deleteRequest]="{ url: '/files/:id/delete', urlParams: ['id'], body: {} }"
            (deletePhoto)="reports.add('deleted')"
            (onItemHide)="reports.add('shown', $event)"
            (onViewPdf)="reports.add('pdf')"
          />
        </section>
      }
      <section class="photos-field" id="receipt">
        <photos
          title="Receipt"
          hostComponent="payment"
          [addInput]="true"
          [multiple]="false"
          (wChangePhotos)="reports.add('receipt', $event[0].name)"
        />
      </section>
      <bench-reports #reports />
    </div>
  </div>`,
})
export default class PhotosScreen {
  private readonly ask = inject(AskService);
  private readonly config = inject(ConfigService);
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);
  private readonly leads = inject(LeadService);

  /**
   * Compared with null because `?library` without a value gives an empty string, which would count
   * as false.
   */
  protected readonly hasLibrary = query('library') !== null;
  /**
   * Must stand above `form`, which copies it with another address and an empty payload.
   */
  protected readonly upload = getUploadRequest('lead')!;
  protected readonly lead = signal<LeadModel | undefined>(undefined);
  protected readonly values = { description: '', files: [] as MediaFile[] };
  /**
   * The name 'benchPhotos' is also part of the key that `create` removes from the store, so the
   * two have to change together.
   */
  protected readonly form = inject(WFormService).getForm('benchPhotos', {
    store: true,
    components: [
      { name: 'Text', key: 'description', fields: fields({ Label: 'Description' }) },
      {
        name: 'Photos',
        key: 'files',
        required: true,
        fields: fields({
          Label: 'Photos',
          Fault: 'Add a photo of the tree',
          selected: this.values.files,
          uploadRequest: { ...this.upload, requestUrl: '/leads/preupload', requestPayload: {} },
          galleryActions: { allowHide: true },
        }),
      },
      { name: 'Button', key: 'create', fields: fields({ Label: 'Create' }) },
    ],
  });

  constructor() {
    // Text when it comes from the address, a number when it is the default.
    const id = query('lead') ?? LEAD;
    // A constructor can't wait, so the signal is set later. If no lead is found it stays
    // undefined, and the template leaves the section out.
    void this.leads.fetch(id).then((lead) => this.lead.set(lead));
  }

  protected async create(reports: ReportsComponent): Promise<void> {
    const { description, files } = this.values;
    // The server's own address is cut from the front of each file's, which leaves the path. A file
    // without `serverUrl` has an undefined `filepath`.
    const body = {
      client_id: this.lead()?.clientId,
      new_client_lead: description,
      lead_call: 0,
      pre_uploaded_files: files.map((file) => ({
        filepath: file.serverUrl?.replace(this.config.url(), ''),
        name: file.fileName,
        show_client: file.show_client,
      })),
    };
    // files that the device still holds follow a lead only through the queue
    const path = '/leads/create_lead';
    // With network and all files on the server the lead is posted, and its id comes from the
    // answer. One file still on the device is enough to send the whole lead to the queue, with the
    // current time as its temporary id.
    const isMade =
      this.config.online() && files.every(pathOnServer)
        ? (await this.ask.post<{ lead_id: number }>(path, body)).data?.lead_id
        : await this.leads.storeRequestOffline(path, 'post', { ...body, tmp_lead_id: Date.now() });
    // Reported before the check below, so a failure shows up as well.
    reports.add('lead', isMade);
    this.form.clearSubmition();
    // After a failure neither the values are emptied here nor the stored draft removed.
    if (!isMade) return;
    // Fills the same object anew instead of replacing it, because the template has given it to the
    // form.
    Object.assign(this.values, { description: '', files: [] });
    // The key ends with the current owner, so drafts of others stay in the store.
    await this.store.remove(`local_form_benchPhotos ${currentOwner(this.http)}`);
  }
}
