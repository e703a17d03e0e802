import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { READING_TIME } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { questionAbout } from '../../core/text';
import { ImageBackupService } from '../../offline/files/image-backup.service';
import { type Choices, type Clash, saysSame } from '../../offline/merge/three-way';
import { type Payload, snapshot } from '../../offline/queue/offline-request';
import { serverPathOf } from '../../offline/queue/save-body';
import { ServiceCatalogService } from '../../company/catalogue/service-catalog.service';
import { ConfigService } from '../../company/config.service';
import type { RawEstimateDraft } from '../../company/models/estimate-draft.model';
import type { FileModel } from '../../company/models/file.model';
import { fullAddress } from '../../company/models/server-image';
import type { ServiceModel } from '../../company/models/service.model';
import { UxService } from '../../company/ux.service';
import { EstimateState } from '../estimate-state.service';
import { setItemIndexes, setItemPositions } from '../lines/line-order';
import { EstimatePricing } from '../pricing/estimate-pricing.service';
import { isSameSave } from '../merging/estimate-shape';
import { estimateForBackend } from '../saving/estimate-payload';
import { itemForBackend } from '../saving/item-for-backend';
import { schemeHold } from '../scheme/scheme-state';
import type { SchemeState, WorkingEstimate } from '../working-estimate.model';
import { type Draft, keysOf, type Progress } from './draft';
import { draftFieldsOf } from './draft-fields';
import { noteFiles } from './merge-drafts';
import { briefRow, type LineForm, takeFiles, takeFromServer, unlistedFiles } from './server-draft';

/** How long a draft waits for the server to say whether it still has a file, in milliseconds. */
const LONGEST_WAIT = 10_000;

const NOT_FOUND = 404;

/** Joins a draft of this device with the one that the server keeps, into which other devices write too. */
@Service()
export class DraftJoining {
  private readonly alert = inject(AlertService);
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly config = inject(ConfigService);
  private readonly images = inject(ImageBackupService);
  private readonly pricing = inject(EstimatePricing);
  private readonly state = inject(EstimateState);
  private readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);

  /** The drafts of estimates that wait for the network, as they were when these were saved. */
  readonly savedDrafts = new WeakMap<WorkingEstimate, Progress>();

  /**
   * Takes over what other devices have changed in the server's draft. Gives the clashes about which the user has to decide;
   * call it again with their `choices`.
   */
  async join(draft: Draft, raw: RawEstimateDraft, choices?: Choices): Promise<Clash[]> {
    const { estimate, progress } = draft;
    // what the user changes in an estimate that waits for the network isn't noted as they go
    if (this.savedDrafts.has(estimate)) this.noteChanges(estimate, progress);
    const server = this.read(raw);
    const deleted = await this.deletedFiles(draft, server);
    const lost = unlistedFiles(draft, server).filter((file) => !deleted.includes(file));
    const isHeld = !!(await this.heldScheme(estimate)) || this.state.schemeIsStoring();
    const { scheme } = estimate;
    takeFiles(draft, server, { ...raw }, lost);
    // the server doesn't have this drawing yet
    if (isHeld) estimate.scheme = scheme;
    return this.joinContent(draft, raw, choices);
  }

  /**
   * Takes out the files that another device has deleted from the server's draft: this device is about to send its own list, in
   * which they would be back without their pictures.
   */
  async dropDeleted(draft: Draft, raw: RawEstimateDraft): Promise<void> {
    const deleted = await this.deletedFiles(draft, this.read(raw));
    if (!deleted.length) return;
    const { estimate } = draft;
    estimate.clientFiles = estimate.clientFiles.filter((file) => !deleted.includes(file));
    noteFiles(draft);
  }

  /**
   * Takes out the files of a draft that were deleted on the server, once another device has `saved` an estimate of the draft. Gives
   * their `uuid`s.
   */
  async dropGone(draft: WorkingEstimate, saved: WorkingEstimate): Promise<string[]> {
    const known = new Set(saved.clientFiles.flatMap(keysOf));
    const isMissing = ({ filepath }: FileModel) =>
      !!serverPathOf(filepath) && !known.has(serverPathOf(filepath));
    const gone = await this.goneFrom(draft.clientFiles.filter(isMissing));
    draft.clientFiles = draft.clientFiles.filter((file) => !gone.includes(file));
    return gone.flatMap(({ uuid }) => uuid ?? []);
  }

  /** The files of the device's draft that another device has deleted. */
  private deletedFiles(draft: Draft, server: Partial<WorkingEstimate>): Promise<FileModel[]> {
    return this.goneFrom(unlistedFiles(draft, server));
  }

  /** Those of these uploaded files that the server no longer has. Without an answer for a file, it counts as there. */
  private async goneFrom(files: FileModel[]): Promise<FileModel[]> {
    const areGone = await Promise.all(files.map((file) => this.isGone(file)));
    return files.filter((_, place) => areGone[place]);
  }

  private isGone({ filepath }: FileModel): Promise<boolean> {
    const address = fullAddress(serverPathOf(filepath), this.config.url());
    return fetch(address, { method: 'HEAD', signal: AbortSignal.timeout(LONGEST_WAIT) }).then(
      ({ status }) => status === NOT_FOUND,
      () => false,
    );
  }

  /** Like `join`, but without the files and the drawing, which may still be on their way to the server. */
  async joinContent(draft: Draft, raw: RawEstimateDraft, choices?: Choices): Promise<Clash[]> {
    const { estimate } = draft;
    const form = this.lineForm(estimate);
    const joined = takeFromServer(draft, this.read(raw), { ...raw }, form, choices);
    if (joined.changedBack.length && !choices) {
      const text = this.translate.instant('a.changedBack');
      const about = questionAbout(text, estimate.client.name, ...joined.changedBack);
      this.alert.info({ text: about, timeout: READING_TIME, unique: 'changedBack' });
    }
    if (joined.isChanged) await this.showChanged(estimate);
    return joined.clashes;
  }

  private read(draft: RawEstimateDraft): Partial<WorkingEstimate> {
    return this.ux.getFormattedEstimateDraft({ draft }) as Partial<WorkingEstimate>;
  }

  /**
   * Joins an estimate that was saved without network with the draft that other devices have gone on with. `progress`: the
   * draft as it was at that save. True if the user would save something else than they have seen.
   */
  async joinSaved(
    estimate: WorkingEstimate,
    progress: Progress,
    raw: RawEstimateDraft,
  ): Promise<boolean> {
    const before = this.chosenIn(estimate);
    this.noteChanges(estimate, progress);
    const draft = { key: '', estimate, progress };
    const clashes = await this.joinContent(draft, raw);
    return !!clashes.length || !isSameSave(before, this.chosenIn(estimate));
  }

  /**
   * Notes in `progress` what the user has changed since the server got the draft. Olivia's draft has a price of 100, and she
   * saves the estimate without network with 120: the 100 in the server's draft must not replace that.
   */
  private noteChanges(estimate: WorkingEstimate, progress: Progress): void {
    const { seen = {}, fields, lines, removed } = progress;
    const isChanged = (key: string | number, value: unknown) =>
      key in seen && !saysSame(seen[key].at(-1), value);
    for (const [name, value] of Object.entries(snapshot(draftFieldsOf(estimate))))
      if (isChanged(name, value)) fields[name] = { time: fields[name]?.time ?? 0, value };
    for (const line of estimate.items)
      if (isChanged(line.tempId!, this.rowOf(line, estimate))) delete lines[line.tempId!]?.isSent;
    const left = new Set([...removed, ...estimate.items.map(({ tempId }) => tempId!)]);
    removed.push(
      ...Object.keys(lines)
        .map(Number)
        .filter((id) => id in seen && !left.has(id)),
    );
  }

  /** The estimate as it would be saved, without its empty fields: the server's draft says "false" where the screen has nothing. */
  chosenIn(estimate: WorkingEstimate): Payload {
    const save = estimateForBackend(estimate, (id) => this.catalogue.crew(id));
    return JSON.parse(JSON.stringify(save, (_, value: unknown) => value || undefined));
  }

  /** A line as the server will have it once it is sent, for `Progress.seen`. */
  rowOf(line: ServiceModel, estimate: WorkingEstimate): Payload {
    return briefRow(line, this.lineForm(estimate));
  }

  /** The scheme's drawing that the device holds until the server has it. */
  heldScheme({ leadId }: WorkingEstimate): Promise<SchemeState | null> {
    return this.images.getUniversal<SchemeState>(schemeHold(leadId)).catch(() => null);
  }

  /** Numbers and prices the lines. Their costs depend on the company's crews and machines. */
  private async showChanged(estimate: WorkingEstimate): Promise<void> {
    setItemIndexes(estimate.items);
    setItemPositions(estimate.items);
    if (!this.catalogue.loaded()) await this.catalogue.getAllServices();
    if (!this.state.isOpen(estimate)) return;
    this.pricing.priceAll(estimate.items);
    this.pricing.calculateEstimate();
  }

  private lineForm({ clientId, leadId }: WorkingEstimate): LineForm {
    const context = {
      ...{ clientId, leadId, isKnown: false },
      crew: (id: number) => this.catalogue.crew(id),
    };
    return {
      save: (line) => itemForBackend(line, context, { isSave: true }),
      read: (row) =>
        this.read({ estimates_service: [row] } as unknown as RawEstimateDraft).items![0],
    };
  }
}
