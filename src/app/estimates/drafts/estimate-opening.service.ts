import { effect, inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { ClientService } from '../../clients/client.service';
import { READING_TIME } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { CoreService } from '../../core/core.service';
import { APP_LIFE } from '../../core/platform/app-life';
import { areIdsEqual, deepEqual, isTemporaryId } from '../../core/records';
import { leftToRight, questionAbout } from '../../core/text';
import { LeadService } from '../../leads/lead.service';
import { isPreUpload } from '../../offline/files/held-file';
import { HeldFilesService } from '../../offline/files/held-files.service';
import { MergeService } from '../../offline/merge/merge.service';
import type { Choices, Clash } from '../../offline/merge/three-way';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { ReplayService } from '../../offline/replay/replay.service';
import { AskService, isGone, isUnanswered } from '../../offline/ask.service';
import { ServiceCatalogService } from '../../company/catalogue/service-catalog.service';
import { ConfigService } from '../../company/config.service';
import { MoneyPipe } from '../../company/format/money.pipe';
import type { ClientModel } from '../../company/models/client.model';
import type { RawEstimateDraft } from '../../company/models/estimate-draft.model';
import type { FileModel } from '../../company/models/file.model';
import type { LeadModel } from '../../company/models/lead.model';
import { fullAddress } from '../../company/models/server-image';
import { EstimateState } from '../estimate-state.service';
import { allLines, setItemIndexes, setItemPositions } from '../lines/line-order';
import { isSameSave } from '../merging/estimate-shape';
import { SharedEstimate } from '../merging/shared-estimate.service';
import { EstimatePricing } from '../pricing/estimate-pricing.service';
import { chooseAgain, correctRecipients } from '../recipients';
import { isKnown, tagNames } from '../saving/estimate-payload';
import { schemeMark, schemePath } from '../scheme/scheme-state';
import type { SchemeState, WorkingEstimate } from '../working-estimate.model';
import {
  Draft,
  forgetSent,
  hasLateDrawing,
  hasLateFiles,
  isAhead,
  type Progress,
  sharedBefore,
} from './draft';
import { draftFieldsOf } from './draft-fields';
import { DraftSender } from './draft-sender.service';
import { EstimateChanges } from './estimate-changes.service';
import { DraftJoining } from './draft-joining.service';
import { EstimateDraftDocuments } from './estimate-draft-documents.service';
import { EstimateDrafts } from './estimate-drafts.service';
import { JoinedFiles } from './joined-files.service';
import { LocalTax } from './local-tax.service';
import {
  addDrafted,
  addHeldFiles,
  dropFollowed,
  leftDiscount,
  leftTax,
  sentFiles,
} from './merge-drafts';
import {
  blankEstimate,
  completeEstimate,
  dropSentFiles,
  type SavedEstimate,
  withoutClient,
} from './opened-estimate';
import { SavedEstimates } from './saved-estimates.service';
import { UnsentMessages } from './unsent-messages.service';

/** Opens estimates for editing: new ones, drafts and saved ones. */
@Service()
export class EstimateOpening {
  private readonly alert = inject(AlertService);
  private readonly ask = inject(AskService);
  private readonly translate = inject(TranslateService);
  private readonly state = inject(EstimateState);
  private readonly pricing = inject(EstimatePricing);
  private readonly drafts = inject(EstimateDrafts);
  private readonly files = inject(HeldFilesService);
  private readonly documents = inject(EstimateDraftDocuments);
  private readonly joining = inject(DraftJoining);
  private readonly joined = inject(JoinedFiles);
  private readonly localTax = inject(LocalTax);
  private readonly sender = inject(DraftSender);
  private readonly replay = inject(ReplayService);
  private readonly saved = inject(SavedEstimates);
  private readonly leads = inject(LeadService);
  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  private readonly catalogue = inject(ServiceCatalogService);
  private readonly changes = inject(EstimateChanges);
  private readonly merge = inject(MergeService);
  private readonly shared = inject(SharedEstimate);
  private readonly unsent = inject(UnsentMessages);
  private readonly work = inject(WaitingWorkService);
  private readonly money = new MoneyPipe();

  private latest: Promise<unknown> = Promise.resolve();

  constructor() {
    effect((onCleanup) => {
      if (this.state.gettingDraft() && !this.state.estimate()) onCleanup(this.config.addSpinner());
    });
    // another device may have gone on with the draft meanwhile
    const join = (isBack: boolean) => {
      const estimate = this.state.estimate();
      if (isBack && estimate) this.joinDraft(estimate).catch(console.error);
    };
    inject(APP_LIFE).onActive(join);
    inject(CoreService).on('online').subscribe(join);
  }

  /**
   * Takes over what other devices have changed in the draft of the open estimate. A saved estimate has no draft, and without
   * an answer all stays as it is.
   */
  async joinDraft(estimate: WorkingEstimate): Promise<void> {
    const draft = await this.draftOf(estimate);
    if (draft) await this.sender.inTurn(draft, () => this.join(draft));
    await this.localTax.followAddress(estimate);
  }

  /**
   * Joins the draft before a save or preview, and asks the user what counts where another device has changed the same. What the
   * server's draft still lacks isn't sent before, as a save has it all. "joined" if the user would save something else than
   * they have seen; "left" if they don't decide.
   */
  async settleDraft(estimate: WorkingEstimate): Promise<'same' | 'joined' | 'left'> {
    const settled = await this.joinBeforeSave(estimate);
    if (settled === 'left') return settled;
    await this.correctRecipients(estimate);
    return (await this.localTax.followAddress(estimate)) ? 'joined' : settled;
  }

  /**
   * Directs the messages that the user has chosen to the contact that the project has now, and to the addresses that the
   * client's contacts have.
   */
  async correctRecipients(estimate: WorkingEstimate): Promise<void> {
    if (!estimate.isSendEmail && !estimate.isSendSms) return;
    this.clients.forgetDetails();
    const [found, project] = await Promise.all([
      this.clients.fetch(estimate.clientId),
      this.leads.fetch(estimate.leadId),
    ]);
    const contacts = found?.contacts;
    if (!contacts) return;
    const { client, lead, emails, phones } = estimate;
    const { projectContactId, projectContact } = project ?? lead;
    const present = (contact: ClientModel['primaryContact']) =>
      contacts.find(({ _id }) => areIdsEqual(_id, contact?._id)) ?? contact;
    estimate.client = { ...client, contacts, primaryContact: present(client.primaryContact) };
    estimate.lead = { ...lead, projectContactId, projectContact: present(projectContact) };
    correctRecipients(estimate, { client, lead });
    if (deepEqual([emails, phones], [estimate.emails, estimate.phones])) return;
    this.state.redraw();
    const corrected = { emails: estimate.emails, phones: estimate.phones };
    void this.drafts.setDraftField(draftFieldsOf(corrected), estimate);
  }

  private async joinBeforeSave(estimate: WorkingEstimate): Promise<'same' | 'joined' | 'left'> {
    const draft = await this.draftOf(estimate);
    if (!draft) return 'same';
    const before = this.joining.chosenIn(estimate);
    const isDecided = await this.sender.inTurn(draft, () => this.settle(draft), true);
    if (!isDecided) return 'left';
    const after = this.joining.chosenIn(estimate);
    return isSameSave(before, after) ? 'same' : 'joined';
  }

  private async draftOf(estimate: WorkingEstimate): Promise<Draft | undefined> {
    const progress = this.joining.savedDrafts.get(estimate);
    if (progress) return { key: '', estimate, progress };
    const draft = estimate._id ? undefined : await this.drafts.find(estimate.leadId);
    return draft?.estimate === estimate ? draft : undefined;
  }

  /** Joins a draft with the server's until nothing is left to ask the user. False if they don't decide. */
  private async settle(draft: Draft): Promise<boolean> {
    const { data, clashes } = await this.join(draft);
    if (!clashes.length) return true;
    const rows = clashes.map((clash) => ({ key: clash.key, ...this.shared.describe(clash) }));
    const choices = await this.merge.whatCounts(rows, false, draft.estimate.client.name ?? '');
    if (!choices) return false;
    await this.join(draft, { data, choices });
    // it may have been changed again while the user was thinking
    return this.settle(draft);
  }

  private async join(
    draft: Draft,
    known?: { data?: RawEstimateDraft; choices: Choices; failure?: undefined },
  ): Promise<{ data?: RawEstimateDraft; clashes: Clash[] }> {
    const { estimate } = draft;
    const { data, failure } = known ?? (await this.sender.read(draft));
    // Another device has saved the draft, maybe without the last change that this one has sent. The draft of an estimate that
    // waits for the network stays as it was at that save.
    if (!data && !failure && !this.joining.savedDrafts.has(estimate)) forgetSent(draft);
    if (!data || !this.state.isOpen(estimate)) return { clashes: [] };
    const clashes = await this.joining.join(draft, data, known?.choices);
    this.complete(draft);
    await this.priceLines(estimate);
    void this.drafts.saveDraft();
    return { data, clashes };
  }

  private complete({ estimate, progress }: Draft): void {
    const { emails, phones } = estimate;
    completeEstimate(estimate, this.saved.company());
    // the user may have removed the usual recipient
    if (progress.fields['emails']) estimate.emails = emails;
    if (progress.fields['phones']) estimate.phones = phones;
  }

  /** Ends when the estimate that was opened last has all that the server knew of it, or can't get that. */
  settled(): Promise<unknown> {
    return this.latest;
  }

  /**
   * Opens an estimate. A draft that the device has is open at once, and the promise ends when the server's changes are
   * in it too. Undefined when the lead or the client can't be found; fails when the estimate can't be loaded. If the
   * user has left or opened another one meanwhile, it stays closed. `isJob`: a crew adds work, for which there is no
   * draft.
   */
  getDraft(
    clientId: number,
    leadId: number,
    estimateId?: number,
    isJob = false,
  ): Promise<WorkingEstimate | undefined> {
    const opening = this.open(clientId, leadId, estimateId, isJob);
    this.latest = opening.catch(() => undefined);
    return opening;
  }

  private async open(
    clientId: number,
    leadId: number,
    estimateId: number | undefined,
    isJob: boolean,
  ): Promise<WorkingEstimate | undefined> {
    const isWanted = this.state.startOpening();
    try {
      const estimate = estimateId
        ? await this.readSaved(clientId, leadId, estimateId, isJob)
        : await this.readDraft(clientId, leadId, isWanted);
      if (!estimate || !isWanted()) return estimate;
      if (!this.state.isOpen(estimate)) this.state.open(estimate);
      await this.setDraftScheme(estimate);
      this.pricing.calculateEstimate();
      void this.pricing.getTravelTime(estimate);
      void this.priceLines(estimate);
      if (!isJob) await this.localTax.check(estimate);
      return estimate;
    } finally {
      if (isWanted()) this.state.gettingDraft.set(false);
    }
  }

  private async readDraft(
    clientId: number,
    givenLeadId: number,
    isWanted: () => boolean,
  ): Promise<WorkingEstimate | undefined> {
    const leadId = await this.documents.currentId(givenLeadId);
    const count = this.drafts.countElsewhere(leadId);
    const known = await this.drafts.find(leadId);
    if (known && isWanted()) this.state.open(known.estimate);
    // the page sends them as soon as there is a network
    const held = known && this.waitingFiles();
    const contact = known?.estimate.lead.projectContactId;

    const ids = known ?? { estimate: { clientId, leadId } };
    // What the user changes meanwhile must leave after this: the draft that is read here lacks it, and joining that would
    // undo a change that counts as sent.
    return this.sender.inTurn(ids, async () => {
      const [{ lead, client }, first] = await Promise.all([
        this.readProject(clientId, leadId),
        this.sender.read(ids),
      ]);
      const isOther = !known && client && !areIdsEqual(client._id, clientId);
      const answer = isOther
        ? await this.sender.read({ estimate: { clientId: client._id, leadId } })
        : first;
      // a colleague may have saved an estimate for the lead, or the app ended before it removed the draft of the user's own
      const saved = lead && (await this.saved.idFor(clientId, lead));
      if (saved) return this.readInPlace(known?.estimate, clientId, leadId, saved, await held);
      if (!known && answer.failure && !isUnanswered(answer)) {
        throw new Error(answer.message ?? 'The draft cannot be read');
      }
      if (!known && !(lead && client)) return undefined;
      const found = await this.drafts.find(leadId);
      // the user has left the draft and deleted it: a late answer doesn't bring it back
      if (known && !found && !isWanted()) return known.estimate;
      const draft = found ?? this.drafts.begin(blankEstimate(client!, lead!, this.saved.company()));
      // another tab has changed the draft meanwhile: it knows the server's changes, and has some that this answer lacks
      const isOutdated = found !== known || count !== this.drafts.countElsewhere(leadId);
      const { estimate } = draft;
      const before = { client: estimate.client, lead: estimate.lead };
      if (lead && client) this.takeRecords(estimate, lead, client, contact);
      if (isOutdated) await this.drafts.follow(draft);
      else if (answer.data) await this.joining.join(draft, answer.data);
      else if (!answer.failure) forgetSent(draft);
      dropSentFiles(estimate, await this.waitingFiles());
      this.complete(draft);
      correctRecipients(estimate, before);
      if (found || answer.data) void this.drafts.keep(draft);
      return estimate;
    });
  }

  /**
   * Reads a lead and its client, also when the address names another client. If the device doesn't have the client's
   * own record, the one that came with the lead is used. `estimateId`: a saved estimate of the lead.
   */
  private async readProject(clientId: number, leadId: number, estimateId?: number) {
    const [lead, named] = await Promise.all([
      this.leads.fetch(leadId),
      this.clients.fetch(clientId),
    ]);
    const own = lead?.clientId;
    const isOther = own && named && !isTemporaryId(own) && !areIdsEqual(own, named._id);
    const client = (isOther ? await this.clients.fetch(own) : named) ?? lead?.client;
    if (lead && client) return { lead, client };
    // A colleague has deleted the lead: a save of its estimate that still waits has a copy of it. Or the server doesn't answer, and
    // the device has both only with the estimate, as it was listed.
    const waiting = await this.saved.waiting(clientId, leadId);
    const copy = waiting ?? (estimateId ? await this.saved.copyOf(estimateId) : undefined);
    return { lead: lead ?? copy?.lead, client: client ?? copy?.client };
  }

  /**
   * Puts a newly read lead and client into the estimate. A contact that the user has chosen since `contact` stays, and so do
   * tags that they have changed.
   */
  private takeRecords(
    estimate: WorkingEstimate,
    lead: LeadModel,
    client: ClientModel,
    contact: LeadModel['projectContactId'],
  ): void {
    const { projectContact, projectContactId, tags } = estimate.lead;
    const hasLeadsTags = deepEqual(tagNames(estimate), tagNames(estimate.lead));
    Object.assign(estimate, { client, lead: withoutClient(lead) });
    if (hasLeadsTags) estimate.tags = [...lead.tags];
    // the save compares the user's tags with those that they began with
    else estimate.lead.tags = tags;
    if (projectContactId === contact) return;
    Object.assign(estimate.lead, { projectContact, projectContactId });
  }

  /** The `uuid`s of the files that the device still has to send. */
  private async waitingFiles(): Promise<string[]> {
    const queue = await this.work.read('uploadRequests').catch(() => []);
    return queue.map(({ item }) => item.files[0].uuid);
  }

  /** Takes the scheme's drawing from the device, if the server doesn't have it yet. */
  private async setDraftScheme(estimate: WorkingEstimate): Promise<void> {
    const held = await this.joining.heldScheme(estimate);
    if (!this.state.isOpen(estimate)) return;
    // the server may just have got it, and the device is about to forget it
    const isNew = !!held && held.result !== estimate.scheme.dataUrl;
    if (isNew) {
      estimate.scheme = held;
      this.changes.ignoreScheme(estimate);
    }
    estimate.scheme.result = fullAddress(estimate.scheme.result, this.config.url());
    this.state.showRestore.set(isNew && !this.state.blockRestoreToggling());
    this.state.redraw();
  }

  /**
   * Reads a saved estimate that takes the place of an open draft. A photo that the user has picked for the draft meanwhile comes
   * along. `held`: see `addDrafted`.
   */
  private async readInPlace(
    draft: WorkingEstimate | undefined,
    clientId: number,
    leadId: number,
    id: number,
    held?: string[],
  ): Promise<WorkingEstimate | undefined> {
    const before = new Set(draft?.clientFiles);
    const estimate = await this.readSaved(clientId, leadId, id, false, held);
    const known = new Set(estimate?.clientFiles.map(({ uuid }) => uuid));
    const isNew = (file: FileModel) => !before.has(file) && !known.has(file.uuid);
    estimate?.clientFiles.push(...(draft?.clientFiles ?? []).filter(isNew));
    return estimate;
  }

  private async readSaved(
    clientId: number,
    leadId: number,
    given: number,
    isJob = false,
    held?: string[],
  ): Promise<WorkingEstimate | undefined> {
    const { lead, client } = await this.readProject(clientId, leadId, given);
    if (!lead || !client) return undefined;
    // while the estimate waited on this device, a colleague may have saved another for the same lead
    const id = (isTemporaryId(given) && (await this.saved.idFor(clientId, lead))) || given;
    const kept = await this.changes.find(leadId, id, isJob);
    const shown = await this.saved.waitingMark(clientId, leadId);
    const own = isJob ? undefined : await this.drafts.find(leadId);
    const waiting = [...(held ?? []), ...(await this.waitingFiles())];
    const isHere = (uuid: string) => waiting.includes(uuid) || this.joined.isSent(uuid);
    if (own) dropFollowed(own.estimate, isHere);
    const draft = kept || isJob ? undefined : await this.refusedDraft(leadId, id, client, lead);
    const drafted = draft && (await this.saved.readDrafted(id, draft.estimate, draft.progress));
    const opened = drafted || (await this.saved.read(id, clientId, leadId, lead, kept));
    const { saved, seen, versions } = opened;
    const [estimate, before] = [saved, opened.before ?? saved].map((it) =>
      this.saved.working(it, client, lead),
    );
    dropSentFiles(estimate, await this.waitingFiles());
    const added = new Set(kept?.added);
    this.changes.begin(estimate, { before, seen, versions, shown, added, isJob, isKept: !!kept });
    if (!isJob) await this.unsent.choose(estimate);
    // the app may have ended just after a save: then the estimate has these changes already
    if (kept && this.changes.hasChanges(estimate)) {
      if (kept.messages) chooseAgain(estimate, kept.messages);
      this.alert.info({ text: this.translate.instant('a.changesKept'), unique: 'kept' });
    }
    if (drafted && this.changes.hasChanges(estimate)) this.tellDrafted(estimate);
    if (!isJob) await this.addDrafted(estimate, !!(drafted || kept), held);
    if (isTemporaryId(estimate._id)) await this.joinWaiting(estimate, kept?.drafted);
    return estimate;
  }

  /** The estimate that the user wanted to make for a lead when the server had one already, `id`. */
  private async refusedDraft(
    leadId: number,
    id: number,
    client: ClientModel,
    lead: LeadModel,
  ): Promise<{ estimate: WorkingEstimate; progress?: Progress } | undefined> {
    const draft = await this.drafts.find(leadId);
    if (draft && isAhead(draft)) draft.estimate.isRefused = true;
    if (draft?.estimate.isRefused) return draft;
    const queued = isTemporaryId(id) ? undefined : await this.saved.refusedNew(client._id, leadId);
    if (!queued) return undefined;
    const progress = await this.saved.waitingDraft(client._id, leadId);
    return { estimate: this.saved.working(queued, client, lead), progress };
  }

  /**
   * Adds to an estimate that waits for the network what other devices have made of its draft since. `known`: what the user knew
   * of that draft when the app ended; a line that they had deleted by then stays deleted.
   */
  private async joinWaiting(estimate: WorkingEstimate, known?: Progress): Promise<void> {
    const queued = await this.saved.waitingDraft(estimate.clientId, estimate.leadId);
    if (!queued) return;
    const progress = known ?? queued;
    this.joining.savedDrafts.set(estimate, progress);
    const { data } = await this.sender.read({ estimate });
    if (data && (await this.joining.joinSaved(estimate, progress, data)))
      this.tellNews(estimate, this.translate.instant('a.draftJoined'));
  }

  /**
   * Adds the user's draft to an estimate that a colleague has saved first, until the user saves or deletes it. `isMerged`: whether
   * the estimate has the draft's notes, discount and tax already, as far as the user has changed them. `held`: `uuid`s of the files
   * that the device held when the user opened the estimate, if the page may have sent them since.
   */
  private async addDrafted(
    estimate: WorkingEstimate,
    isMerged: boolean,
    held?: string[],
  ): Promise<void> {
    const { clientId, leadId } = estimate;
    const found = await this.drafts.find(leadId);
    const draft = found?.estimate;
    const savedAt = this.saved.instantOf(estimate.dateCreated);
    const shared = found && sharedBefore(found, savedAt);
    const refused = isKnown(estimate) && (await this.saved.refusedNew(clientId, leadId));
    const queued = refused && this.saved.working(refused, estimate.client, estimate.lead);
    const progress = refused ? await this.saved.waitingDraft(clientId, leadId) : undefined;
    const queuedShared =
      queued && progress ? sharedBefore({ estimate: queued, progress }, savedAt) : undefined;
    const sent = [
      ...(draft ? await this.filesSent(estimate, draft, shared) : []),
      ...(queued ? await this.filesSent(estimate, queued, queuedShared) : []),
    ];
    // With the next save without network, the queue would bring back a photo that was deleted at the desk. What the user has drawn on
    // a photo is sent after it, and may still wait: `sent` is empty then.
    if (sent.length)
      await this.files.remove(
        ({ item: { uploadRequest, files }, note }) =>
          !!(note.path && note.sent) &&
          isPreUpload(uploadRequest.requestUrl) &&
          sent.includes(files[0].uuid),
      );
    const waiting = await this.waitingFiles();
    if (draft) addHeldFiles(estimate, draft, held?.filter((it) => !sent.includes(it)) ?? waiting);
    const known = { hasNotes: isMerged, added: this.changes.addedTo(estimate) };
    const isDraftMissing =
      !!draft &&
      addDrafted(estimate, draft, {
        ...known,
        isRefused: draft.isRefused || hasLateFiles(found!),
        shared,
      });
    // a line's new photo is no change of the estimate: after a restart, only the draft brings it back
    const hasNewPhoto = allLines(estimate.items).some(({ files }) =>
      files.some(({ isNew }) => isNew),
    );
    const isUnsaved = draft?.isRefused && (hasNewPhoto || this.changes.hasChanges(estimate));
    // another device has saved the draft without the drawing, which only this one has: `setDraftScheme` takes it over
    const isHeld = !!draft && !!(await this.joining.heldScheme(estimate));
    // or it was drawn later, and the server has got it without an estimate that names it
    const isLate =
      !!draft &&
      hasLateDrawing(found!) &&
      !!schemePath(draft.scheme) &&
      (!estimate.scheme.result || (await this.isLatest(draft)));
    if (isLate) estimate.scheme = { ...draft.scheme };
    const isDrawn = isHeld || !!isLate;
    // the replay finds the estimate of a photo by the draft that names it, also if the user only looks at the estimate
    const hasFiles = !!draft && this.joined.follow(estimate, draft, waiting);
    if (hasFiles) void this.replay.sync();
    // without an answer about its drawing, the draft stays until the estimate is opened again
    const isUnclear = isLate === undefined;
    if (draft && !isDraftMissing && !isUnsaved && !isDrawn && !isUnclear && !hasFiles)
      await this.drafts.removeEstimateDrafts(draft);
    const isAdded = () =>
      !!refused &&
      addDrafted(estimate, refused, { ...known, isRefused: true, shared: queuedShared });
    if (!isDraftMissing && !isAdded()) return isDrawn ? this.tellDrafted(estimate) : undefined;
    setItemIndexes(estimate.items);
    setItemPositions(estimate.items);
    const added = (isDraftMissing && draft) || refused || undefined;
    this.tellDrafted(estimate, isMerged ? undefined : added);
  }

  /** `sentFiles`, with those that were deleted on the server. These leave the draft. */
  private async filesSent(
    estimate: WorkingEstimate,
    draft: WorkingEstimate,
    shared?: Set<unknown>,
  ): Promise<string[]> {
    // the draft may have had nothing but photos, so that only the server's files tell which ones were deleted
    const deleted = await this.joining.dropGone(draft, estimate);
    return [...sentFiles(estimate, draft, shared), ...deleted];
  }

  /** Whether nobody has drawn on the lead's scheme since the draft's drawing; undefined when the server doesn't say. */
  private async isLatest({ leadId, scheme }: WorkingEstimate): Promise<boolean | undefined> {
    const answer = await this.ask.post<SchemeState>('/estimates/scheme', { lead_id: leadId });
    if (answer.failure && !isGone(answer)) return undefined;
    return !!answer.data && schemeMark(answer.data) === scheme.seen;
  }

  /** `draft`: its discount and tax are named, if the estimate keeps others. */
  private tellDrafted(estimate: WorkingEstimate, draft?: SavedEstimate): void {
    const texts = [this.translate.instant('a.draftAdded')];
    const [discount, tax] = [leftDiscount(estimate, draft), leftTax(estimate, draft)];
    if (discount) {
      const { amount, isPercent } = discount;
      const left = isPercent ? `${amount}%` : this.money.transform(amount);
      texts.push(`${this.translate.instant('a.discountNotAdded')} ${left}`);
    }
    if (tax) {
      const included = tax.isInclude ? `, ${this.translate.instant('e.taxIncluded')}` : '';
      texts.push(`${this.translate.instant('a.taxNotAdded')} ${leftToRight(tax.title)}${included}`);
    }
    this.tellNews(estimate, texts.join('\n'));
  }

  /** The message names the client, as it may stay until the user has opened another estimate. */
  private tellNews({ client }: WorkingEstimate, news: string): void {
    const text = questionAbout(news, client.name);
    this.alert.info({ text, timeout: READING_TIME, unique: 'drafted' });
  }

  /** Prices the lines once the catalogue is there, as their costs depend on the company's crews and machines. */
  private async priceLines(estimate: WorkingEstimate): Promise<void> {
    if (!this.catalogue.loaded()) await this.catalogue.getAllServices();
    if (!this.state.isOpen(estimate)) return;
    // what this changes isn't the user's doing
    for (const one of [estimate, this.changes.beforeOf(estimate)])
      if (one) this.pricing.priceAll(one.items);
    this.pricing.calculateEstimate();
  }
}
