import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { extensionOfName, newFileKey } from '../../core/files';
import { NetworkService } from '../../core/network.service';
import { isTemporaryId } from '../../core/records';
import { FileService } from '../../offline/files/file.service';
import { ImageBackupService } from '../../offline/files/image-backup.service';
import { UploadSenderService } from '../../offline/files/upload-sender.service';
import { KeptInputService } from '../../offline/input/kept-input.service';
import { MergeService } from '../../offline/merge/merge.service';
import { createMutex } from '../../core/mutex';
import { Answer, AskService, isUnanswered } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import { galleryActions } from '../../company/models/estimate-draft.model';
import { isScheme } from '../../company/models/estimate.model';
import type { FileModel } from '../../company/models/file.model';
import { fullAddress } from '../../company/models/server-image';
import { createPayloadForDraftFilesWithPdf } from '../drafts/draft-files';
import { EstimateDrafts } from '../drafts/estimate-drafts.service';
import { EstimateState } from '../estimate-state.service';
import type { SchemeState, WorkingEstimate } from '../working-estimate.model';
import {
  deserializeOrInitElements,
  isMadeOnWeb,
  prepeareSchemeForServer,
  schemeFiles,
  schemeHold,
  schemeMark,
  schemePath,
} from './scheme-state';

/** Name under which the device keeps what the user is drawing. */
const unsavedScheme = ({ leadId }: WorkingEstimate) => `scheme ${leadId}`;

const schemeFile = (path: string): FileModel => ({
  uuid: newFileKey(),
  file: path,
  filepath: path,
  show_client: true,
  ext: extensionOfName(path),
  type: 'image/jpeg',
  projectFileData: { entityType: 'estimate', entityId: 0 },
  galleryActions: galleryActions(path),
});

/**
 * The property scheme of an estimate. A new drawing is in the estimate at once, and lies on the device until the server
 * has it. If the upload never works, the drawing goes with the estimate's save.
 */
@Service()
export class EstimateScheme {
  private readonly ask = inject(AskService);
  private readonly backups = inject(ImageBackupService);
  private readonly config = inject(ConfigService);
  private readonly drafts = inject(EstimateDrafts);
  private readonly files = inject(FileService);
  private readonly input = inject(KeptInputService);
  private readonly merge = inject(MergeService);
  private readonly network = inject(NetworkService);
  private readonly state = inject(EstimateState);
  private readonly translate = inject(TranslateService);
  private readonly uploads = inject(UploadSenderService);
  private readonly inTurn = createMutex();

  /**
   * Loads the scheme with the picture to draw on and the latest drawing. "web" for one that can't be drawn on here, and
   * undefined when it can't be loaded, which the user is told.
   */
  async downLoadScheme({
    leadId,
    scheme,
  }: WorkingEstimate): Promise<SchemeState | 'web' | undefined> {
    const isOnDevice = scheme.original?.startsWith('data:');
    if (isOnDevice && (!schemePath(scheme) || !this.network.isOnline())) return scheme;

    const answer = await this.read(leadId);
    if (isMadeOnWeb(answer.data?.elements)) return 'web';
    const originalUrl = fullAddress(answer.data?.original, this.config.url());
    const original = originalUrl && (await this.files.getSchemeAsDataUrl(originalUrl));
    if (original) {
      return {
        ...scheme,
        original,
        originalUrl,
        elements: deserializeOrInitElements(answer.data?.elements),
        seen: schemeMark(answer.data),
      };
    }
    if (isOnDevice && answer.failure !== 'refused') return scheme;
    this.ask.tell(answer);
    return undefined;
  }

  /** Takes a new drawing. Nobody has to wait for it: `schemeIsStoring` keeps the estimate from being saved meanwhile. */
  async keep(estimate: WorkingEstimate, scheme: SchemeState): Promise<void> {
    const { leadId } = estimate;
    estimate.scheme = scheme;
    this.state.showRestore.set(false);
    this.state.schemeIsStoring.set(true);
    this.state.redraw();
    try {
      await this.backups.setUniversal(schemeHold(leadId), scheme).catch(console.error);
      await this.dropUnsaved(estimate);
      // the server knows neither this lead nor its scheme yet
      if (isTemporaryId(leadId) || !this.network.isOnline()) return;
      await this.inTurn(`scheme_${leadId}`, () => this.send(estimate, scheme));
    } finally {
      if (this.state.isOpen(estimate)) this.state.schemeIsStoring.set(false);
    }
  }

  /** Keeps what the user is drawing until they save it or give it up, as a phone may end the app meanwhile. */
  keepUnsaved(estimate: WorkingEstimate, scheme: SchemeState): void {
    void this.input.keep(unsavedScheme(estimate), scheme);
  }

  /** What the user was drawing when the app ended. */
  findUnsaved(estimate: WorkingEstimate): Promise<SchemeState | undefined> {
    return this.input.read<SchemeState>(unsavedScheme(estimate));
  }

  async dropUnsaved(estimate: WorkingEstimate): Promise<void> {
    await this.input.drop(unsavedScheme(estimate));
  }

  /** Deletes the scheme's drawing. False when the server has refused, which the user is told. */
  async remove(estimate: WorkingEstimate): Promise<boolean> {
    const { _id, clientId, leadId, filesToRemoveOnEstUpdate: removed = [] } = estimate;
    const files = schemeFiles(estimate);
    if (_id) {
      const others = removed.filter(({ file }) => !files.includes(file));
      const added = files.map((file) => ({ estimate_id: _id, file }));
      estimate.filesToRemoveOnEstUpdate = [...others, ...added];
    } else if (files.length) {
      const answer = await this.ask.post('/estimates/deleteDraftFile', {
        lead_id: String(leadId),
        client_id: String(clientId),
        file: files[0],
      });
      if (answer.failure) {
        this.ask.tell(answer);
        return false;
      }
    }
    estimate.scheme = {};
    estimate.clientFiles = estimate.clientFiles.filter(({ filepath }) => !isScheme(filepath));
    if (this.state.isOpen(estimate)) this.state.showRestore.set(false);
    this.state.redraw();
    await this.forget(leadId);
    // the server's may stay until the estimate is saved, and the next drawing takes its place
    const { data } = _id ? await this.read(leadId) : {};
    if (!estimate.scheme.result) estimate.scheme = { seen: schemeMark(data) };
    this.state.redraw();
    await this.tellDraft(estimate, {});
    return true;
  }

  private async forget(leadId: number): Promise<void> {
    await this.backups.removeUniversal(schemeHold(leadId)).catch(console.error);
  }

  private async send(estimate: WorkingEstimate, scheme: SchemeState): Promise<void> {
    const { leadId } = estimate;
    const lead_id = JSON.stringify(leadId);
    const { original, result: image } = scheme;
    const elements = JSON.stringify(deserializeOrInitElements(scheme.elements));
    const now = await this.read(leadId);
    if (isUnanswered(now)) return this.fail(estimate, now);
    const known = [scheme.seen, schemeMark({ original: scheme.originalUrl, elements })];
    if (scheme.seen !== undefined && !known.includes(schemeMark(now.data))) {
      const counts = await this.whoseCounts();
      if (counts === 'theirs') return this.takeTheirs(estimate, image, now.data!);
      if (!counts) return this.state.showRestore.set(this.state.isOpen(estimate));
    }

    // first the picture below the drawing: with a new one, the server drops what was drawn on the old one
    let answer: Answer<{ path?: string }> = { data: { path: scheme.originalUrl } };
    if (!scheme.originalUrl) {
      answer = await this.upload({ source: 'true', image: original, lead_id });
      scheme.originalUrl = fullAddress(answer.data?.path, this.config.url());
      scheme.seen = schemeMark({ original: scheme.originalUrl });
    }
    if (scheme.originalUrl) answer = await this.upload({ elements, image, lead_id });
    const path = scheme.originalUrl && answer.data?.path;
    if (!path) return this.fail(estimate, answer);
    const seen = schemeMark({ original: scheme.originalUrl, elements });
    await this.take(estimate, image, { ...scheme, result: path, dataUrl: image, seen });
  }

  /** Puts the server's version in the place of the drawing `image`, which may have been deleted meanwhile. */
  private async take(estimate: WorkingEstimate, image: string | undefined, saved: SchemeState) {
    // the pictures are compared, as the estimate may have been opened again with a copy of the scheme
    if (estimate.scheme.result === image) {
      estimate.scheme = saved;
      const others = estimate.clientFiles.filter(({ filepath }) => !isScheme(filepath));
      estimate.clientFiles = [...others, schemeFile(schemePath(saved))];
      if (this.state.isOpen(estimate)) this.state.showRestore.set(false);
      this.state.redraw();
      await this.tellDraft(estimate, prepeareSchemeForServer(estimate.scheme));
    }
    const held = await this.backups.getUniversal<SchemeState>(schemeHold(estimate.leadId));
    if (held?.result === image) await this.forget(estimate.leadId);
  }

  /** Asks whose drawing counts when somebody else has drawn meanwhile; undefined if the user doesn't decide. */
  private async whoseCounts(): Promise<'mine' | 'theirs' | undefined> {
    const [name, drawing] = ['e.projectScheme', 'x.drawing'].map((key) =>
      this.translate.instant(key),
    );
    const rows = [{ key: 'scheme', name, mine: drawing, theirs: drawing }];
    const choices = await this.merge.whatCounts(rows);
    return choices && (choices.scheme ?? 'mine');
  }

  /** Takes over somebody else's drawing. If no picture is sent, the server keeps its own, and tells the path. */
  private async takeTheirs(
    estimate: WorkingEstimate,
    image: string | undefined,
    { original, elements }: Pick<SchemeState, 'original' | 'elements'>,
  ): Promise<void> {
    const lead_id = JSON.stringify(estimate.leadId);
    const answer = await this.upload({ elements: elements ?? '', image: '', lead_id });
    const result = answer.data?.path;
    if (!result) return this.fail(estimate, answer);
    const originalUrl = fullAddress(original, this.config.url());
    const seen = schemeMark({ original, elements });
    await this.take(estimate, image, { originalUrl, elements, result, seen });
  }

  /** Reads the scheme that is on the server now. */
  private read(leadId: number): Promise<Answer<Pick<SchemeState, 'original' | 'elements'>>> {
    return this.ask.post('/estimates/scheme', { lead_id: leadId });
  }

  /** Uploads a part of the scheme: it fails soon on a dead network, and may take its time on a slow one. */
  private async upload(fields: Record<string, unknown>): Promise<Answer<{ path?: string }>> {
    const body = this.files.createFormData(fields);
    const outcome = await this.uploads.send<{ path?: string }>('/estimates/presave_scheme', body);
    if (outcome.end === 'answered') return { data: outcome.reply.data };
    if (outcome.end === 'refused') return { failure: 'refused', message: outcome.message };
    return { failure: 'silence' };
  }

  private fail(estimate: WorkingEstimate, answer: Answer<unknown>): void {
    if (!this.state.isOpen(estimate)) return;
    this.state.showRestore.set(true);
    // the frame shows that there is no network, and the save brings the drawing
    if (this.network.isOnline()) this.ask.tell(answer);
  }

  private tellDraft(estimate: WorkingEstimate, presave_scheme: object): Promise<void> {
    const files = createPayloadForDraftFilesWithPdf(estimate);
    return this.drafts.setDraftField({ presave_scheme, ...files }, estimate);
  }
}
