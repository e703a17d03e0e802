import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { READING_TIME } from '../../core/alert/alert.model';
import { ClientService } from '../../clients/client.service';
import { AlertService } from '../../core/alert/alert.service';
import { isTemporaryId, newTemporaryId } from '../../core/records';
import { LeadService } from '../../leads/lead.service';
import { AskService, isGone } from '../../offline/ask.service';
import { provideUniqBackupMapKey } from '../../offline/files/held-file';
import { HeldFilesService } from '../../offline/files/held-files.service';
import { ImageBackupService } from '../../offline/files/image-backup.service';
import { type Entry, isRefused } from '../../offline/queue/waiting-work';
import { ReplayService } from '../../offline/replay/replay.service';
import type { UploadRequest } from '../../offline/queue/sync-endpoints';
import { SyncService } from '../../offline/sync.service';
import { ConfigService } from '../../company/config.service';
import type { LeadModel } from '../../company/models/lead.model';
import type { ServiceModel } from '../../company/models/service.model';
import { EstimateChanges } from '../drafts/estimate-changes.service';
import { EstimateDrafts } from '../drafts/estimate-drafts.service';
import { EditorNavigation } from '../editor-navigation.service';
import { EstimateState } from '../estimate-state.service';
import { lineUpload } from '../line-editor/line-files';
import { allLines } from '../lines/line-order';
import { setLineState } from '../lines/line-states';
import type { SaveType, WorkingEstimate } from '../working-estimate.model';
import { type DeletedFile, DeletedFiles } from './deleted-files.service';
import { isKnown, uploadRequestOf } from './estimate-payload';
import { isDeclined } from './saved-sums';

/** Makes new estimates of those that a colleague has deleted while the user was editing them. */
@Service()
export class GoneEstimates {
  private readonly ask = inject(AskService);
  private readonly backups = inject(ImageBackupService);
  private readonly deleted = inject(DeletedFiles);
  private readonly files = inject(HeldFilesService);
  private readonly replay = inject(ReplayService);
  private readonly state = inject(EstimateState);
  private readonly drafts = inject(EstimateDrafts);
  private readonly changes = inject(EstimateChanges);
  private readonly clients = inject(ClientService);
  private readonly sync = inject(SyncService);
  private readonly leads = inject(LeadService);
  private readonly config = inject(ConfigService);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly editor = inject(EditorNavigation);

  /** Estimates whose save the server has refused at once, for a reason that can't be corrected in the editor. */
  private readonly refusedHere = new WeakSet<WorkingEstimate>();
  /** The refused saves of deleted estimates, by the new estimates that were made of them. */
  private readonly replaced = new WeakMap<WorkingEstimate, Entry>();

  noteRefusal(estimate: WorkingEstimate): void {
    this.refusedHere.add(estimate);
  }

  /** Removes the refused save in whose place the device now has the estimate's own. */
  discardReplaced(estimate: WorkingEstimate): void {
    const replaced = this.replaced.get(estimate);
    if (replaced) void this.replay.discard(replaced).catch(console.error);
  }

  /**
   * Makes a new estimate of one whose save was refused before, if a colleague has deleted it or its lead: no save of it could
   * succeed. False if the user doesn't want that.
   */
  async renewIfGone(estimate: WorkingEstimate, type: SaveType): Promise<boolean> {
    const { _id, client, clientId, leadId, lead } = estimate;
    const refused = await this.sync.waitingSave(clientId, leadId).catch(console.error);
    if (refused ? !isRefused(refused.note) : !this.refusedHere.has(estimate)) return true;
    const isLost = async (path: string) => isGone(await this.ask.get(path));
    // a lead that was made without network may have been sent since
    const sentLeadId = (await this.leads.serverIdOf(leadId)) ?? leadId;
    const hasLead = isTemporaryId(sentLeadId) || !(await isLost(`/leads/fetch/${sentLeadId}`));
    if (hasLead && !(isKnown(estimate) && (await isLost(`/estimates/fetch/${_id}`)))) return true;
    const deleted = await this.deleted.find(estimate, hasLead);
    this.config.modalSpinner.set(false);
    if (!(await this.alert.confirm(this.question(deleted), undefined, undefined, READING_TIME)))
      return false;
    this.config.modalSpinner.set(true);
    const newLeadId = hasLead
      ? leadId
      : (await this.madeAnew(estimate)) ||
        (await this.leads.create({
          ...{ ...lead, client, clientId, isDifferentAddress: true },
          tmp_lead_id: undefined, // the server would take it for the deleted one
          files: [], // they went with the lead
        }));
    if (!newLeadId) return false;
    await this.changes.forgetSaved(estimate);
    const uploads = uploadsOf(estimate);
    renew(estimate, newLeadId);
    // the device keeps it, should the app end during the uploads, or this save fail too
    const { progress } = this.drafts.begin(estimate);
    // a colleague who has made a new one as well did so without this draft
    progress.parted = {};
    await this.drafts.saveDraft();
    await this.bringPhotos(uploads, uploadsOf(estimate)).catch(console.error);
    await this.deleted.restore(estimate, deleted).catch(console.error);
    await this.drafts.saveDraft();
    if (refused) this.replaced.set(estimate, refused);
    // the address names what is gone
    if (this.state.isOpen(estimate)) await this.editor.show(estimate, type);
    return true;
  }

  /** Asks whether to make a new estimate, and names the files that it will lack. */
  private question(deleted: DeletedFile[]): string {
    const question: string = this.translate.instant('a.estimateDeleted');
    const lost = deleted.flatMap(({ name, picture }) => (picture ? [] : name)).join(', ');
    return lost
      ? `${question}\n${this.translate.instant('a.filesDeletedWithIt')} ${lost}`
      : question;
  }

  /** Directs photos that wait for the deleted estimate, or one of its lines, to the save of the new one. */
  private async bringPhotos(old: UploadRequest[], now: UploadRequest[]): Promise<void> {
    for (const [place, request] of now.entries()) {
      const [from, to] = [old[place]!, request].map(provideUniqBackupMapKey);
      if (from !== to) await this.backups.changeBackupImagesKey(from!, to!, request);
      else {
        await this.backups.changeBranchUploadRequest(to, request);
        await this.files.move(from, to, request);
      }
    }
  }

  /**
   * Finds the lead that a colleague has made in place of the deleted one, by the lines of its estimate. A save for it is
   * refused, and the user can open the colleague's estimate.
   */
  private async madeAnew({
    clientId,
    leadId,
    items,
  }: WorkingEstimate): Promise<number | undefined> {
    const idsOf = (lines: ServiceModel[]) => allLines(lines).flatMap(({ tempId }) => tempId ?? []);
    const own = idsOf(items);
    this.clients.forgetDetails();
    const client = await this.clients.fetch(clientId);
    const isIt = ({ _id, estimate }: LeadModel) =>
      _id !== leadId && idsOf(estimate?.items ?? []).some((id) => own.includes(id));
    return client?.leads?.find(isIt)?._id;
  }
}

/** The requests that upload the files of an estimate and of its lines. */
const uploadsOf = (estimate: WorkingEstimate): UploadRequest[] => [
  uploadRequestOf(estimate),
  ...allLines(estimate.items).map((line) => lineUpload(line, estimate)),
];

/** Makes an estimate new, for its lead or for the one that has taken that one's place. */
function renew(estimate: WorkingEstimate, leadId: number): void {
  const temporaryId = newTemporaryId();
  Object.assign(estimate, { _id: undefined, temporaryId, invoices: [], signedAt: undefined });
  for (const line of allLines(estimate.items)) {
    // by its `tempId`, the photos of a new line find it
    const tempId = line.tempId ?? newTemporaryId();
    Object.assign(line, { _id: undefined, invoiceId: undefined, tempId });
    // of the lines of a new estimate, only optional ones can be without charge
    if (!isDeclined(line)) continue;
    setLineState(line, 'optUnselected');
    // the lines of a declined bundle are declined with it, and chosen with it
    for (const own of line.items ?? []) own.statusId = 0;
  }
  if (leadId === estimate.leadId) return;
  const ids = { _id: leadId, tmp_lead_id: undefined, no: undefined };
  Object.assign(estimate, { leadId, lead: { ...estimate.lead, ...ids, estimate: undefined } });
}
