import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { Lead } from '../../../../server/leads/records';
import type { Reply } from '../../core/http.service';
import { READING_TIME } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { areIdsEqual, isRecord, isTemporaryId } from '../../core/records';
import { questionAbout } from '../../core/text';
import {
  type ClashText,
  failIfGone,
  type Read,
  type SharedRecord,
} from '../../offline/merge/shared-record';
import { changedMembers, type Clash, saysSame } from '../../offline/merge/three-way';
import { AgreedTotals } from '../../messaging/agreed-totals.service';
import type { Payload } from '../../offline/queue/offline-request';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { listIn } from '../../offline/queue/save-body';
import { noneIfRefused, Refused } from '../../offline/replay/outcome';
import type { Call } from '../../offline/queue/temporary-ids';
import { taxModel } from '../../company/configuration';
import { ConfigService } from '../../company/config.service';
import { DateFormatPipe } from '../../company/format/date-format.pipe';
import { MoneyPipe } from '../../company/format/money.pipe';
import type { RawEstimateDraft } from '../../company/models/estimate-draft.model';
import type { RawEstimate } from '../../company/models/estimate.model';
import type { Progress } from '../drafts/draft';
import { DraftJoining } from '../drafts/draft-joining.service';
import { SavedEstimates } from '../drafts/saved-estimates.service';
import { PlannedJobs } from '../../workorders/planned-jobs.service';
import { taxInWords } from '../pricing/tax-at-address';
import { bringsDrawing, schemeMark } from '../scheme/scheme-state';
import type { SchemeState } from '../working-estimate.model';
import { clashText, type Words } from './clash-text';
import { answeredSince, signedSince, statusSince } from '../saving/client-answer';
import {
  closeSave,
  declinedIn,
  deletedIn,
  estimateShape,
  isSavedAlike,
  openSave,
  takesBack,
  totalOf,
  withPlan,
} from './estimate-shape';
import { plannedSince } from './planned-lines';

/** Merges the save of an estimate with colleagues' changes: a save contains the whole estimate, also what they have changed. */
@Service()
export class SharedEstimate implements SharedRecord {
  private readonly agreed = inject(AgreedTotals);
  private readonly alert = inject(AlertService);
  private readonly config = inject(ConfigService);
  private readonly joining = inject(DraftJoining);
  private readonly planned = inject(PlannedJobs);
  private readonly saved = inject(SavedEstimates);
  private readonly translate = inject(TranslateService);
  private readonly work = inject(WaitingWorkService);
  private readonly money = new MoneyPipe();
  private readonly dates = new DateFormatPipe();
  /** Names of the client's contacts by their ids, as they were read last. */
  private readonly contacts = new Map<number, string>();

  readonly kind = 'whole';
  readonly shape = estimateShape;
  readonly open = openSave;
  readonly complete = closeSave;

  async read({ body }: Call, read: Read, seen: Payload[]): Promise<Payload | undefined> {
    const drafted = seen.find((version) => version.drafted)?.drafted as Progress | undefined;
    if (drafted && (await this.isDraftedSince(body, drafted, read))) {
      const message: string = this.translate.instant('a.draftJoined');
      throw new Refused(message, { message });
    }
    // before the first save of an estimate, the user can only have seen the lead's drawing, tags and contact
    const isNew = seen.every((version) => !version.estimates_service);
    const saved = await (isNew
      ? drafted && this.savedAlike(body, read, seen)
      : this.savedNow(body, read, seen));
    const lead = saved ? undefined : await this.leadSince(body, read, seen);
    const tax = saved ? undefined : await this.localTax(body, read, seen);
    const now = saved ?? ((lead || tax) && { ...body, ...lead, ...tax });
    const scheme_seen = await this.drawnSince(body, read, seen);
    if (!scheme_seen) return now;
    const drawing = { result: scheme_seen, before: saved?.presave_scheme };
    return { ...(now ?? body), scheme_seen, presave_scheme: drawing };
  }

  /**
   * Reads the lead's tags and contact if a colleague has changed them since the user began its first estimate: the save of an
   * estimate contains them too. So does it put back a lead that the client has declined since. Undefined if all is as the user
   * saw or made it.
   */
  private async leadSince(
    body: Payload,
    read: Read,
    seen: Payload[],
  ): Promise<Payload | undefined> {
    const { lead_id } = body;
    const isSeen = seen.some(({ lead_tags }) => lead_tags);
    const isContactSeen = seen.some((version) => 'lead_contact_id' in version);
    if (!isSeen || !lead_id || isTemporaryId(lead_id)) return undefined;
    const path = `/leads/fetch/${lead_id}`;
    const reply = await read<{ data?: { lead?: Lead } }>(path).catch(noneIfRefused);
    const lead = reply?.data?.lead;
    if (!lead) return undefined;
    const { tags, lead_contact: contact } = lead;
    const now: Payload = {
      lead_tags: tags.map(({ name }) => name),
      ...(contact && isContactSeen && { lead_contact_id: contact.cc_id }),
    };
    const isKnown = [body, ...seen].some(
      (version) => !changedMembers(version, now, estimateShape).length,
    );
    const { lead_status_id: lead_status } = lead;
    const isDeclined = this.config.leadStatus(lead_status).declined;
    return isKnown && !isDeclined ? undefined : { ...now, lead_status };
  }

  /**
   * Reads the tax of the job's address, if the user has saved the estimate where nobody could name it. What the client has signed
   * meanwhile keeps its total.
   */
  private async localTax(body: Payload, read: Read, seen: Payload[]): Promise<Payload | undefined> {
    const { lead_id } = body;
    if (!assumedTax(seen) || !lead_id || isTemporaryId(lead_id)) return undefined;
    const signatures = await this.work.read('estimatesConfirmed');
    if (signatures.some(({ item }) => areIdsEqual(item.lead_id, lead_id))) return undefined;
    const path = `/leads/fetch/${lead_id}/new_estimate`;
    const reply = await read<{ data?: { lead?: Lead } }>(path).catch(noneIfRefused);
    const { lead_tax_name: name, lead_tax_value: value, lead_tax_rate } = reply?.data?.lead ?? {};
    if (value === undefined) return undefined;
    return {
      ...{ estimate_tax_name: name, estimate_tax_value: value, estimate_tax_rate: lead_tax_rate },
      estimate_hst_disabled: body.estimate_hst_disabled,
    };
  }

  /** Whether another device has gone on with the draft of an estimate since that was saved without network. */
  private async isDraftedSince(body: Payload, drafted: Progress, read: Read): Promise<boolean> {
    const { client_id, lead_id } = body;
    const { data } = await read<{ data?: { lead?: { estimate?: RawEstimateDraft } } }>(
      '/estimates/getDraftEstimate',
      { client_id, lead_id },
    );
    const raw = data?.lead?.estimate;
    const waiting = raw && (await this.saved.waiting(Number(client_id), Number(lead_id)));
    const { client, lead } = waiting ?? {};
    if (!raw || !waiting || !client || !lead) return false;
    // not `waiting` itself: that may be a cached copy, which is written only after the save was queued
    const estimate = this.saved.working(this.saved.fromSave(body), client, lead);
    return this.joining.joinSaved(estimate, drafted, raw);
  }

  /**
   * Reads the estimate that another device has made of the same draft, if the user would change nothing in it: Olivia saves a draft
   * in a garden without network, and an hour later at her desk. Undefined if there is none, or if the client has declined it.
   */
  private async savedAlike(
    body: Payload,
    read: Read,
    seen: Payload[],
  ): Promise<Payload | undefined> {
    const saved = await this.savedNow(body, read, seen);
    if (!saved || !isSavedAlike(body, saved)) return undefined;
    return this.config.estimateStatus(Number(saved.estimate_status)).declined ? undefined : saved;
  }

  private async savedNow(body: Payload, read: Read, seen: Payload[]): Promise<Payload | undefined> {
    const id = body.estimate_id || (await this.idOf(body, read));
    if (!id) return undefined;
    // the server would make a new estimate of one that a colleague has deleted
    const onFailure = body.estimate_id ? failIfGone : undefined;
    const reply = await read<{ data?: RawEstimate }>(`/estimates/fetch/${id}`).catch(onFailure);
    if (!reply.data) return undefined;
    for (const { cc_id, cc_name } of [reply.data.client?.contacts ?? []].flat())
      this.contacts.set(Number(cc_id), cc_name ?? '');
    const about = reply.data.client?.name;
    const saved = { ...(await this.saved.bodyOf(reply.data, reply)), about };
    if (!body.estimate_id && !hasSameLine(body, saved)) return undefined;
    // only the schedule knows whether a line that the user deletes has been planned meanwhile
    const seen_at = Math.max(...seen.map((version) => Number(version.seen_at) || 0));
    const workorder = Number(reply.data.workorder_id);
    if (!seen_at || !workorder || !deletedIn(body, saved, seen).length) return saved;
    return { ...withPlan(saved, await plannedSince(seen_at, workorder, read)), seen_at };
  }

  doubts(merged: Payload, theirs: Payload, seen: Payload[]): ClashText[] {
    const { translate, money, config } = this;
    const totals = [theirs, merged].map((save) => totalOf(save, theirs));
    const since = [theirs, seen, totals, { translate, money, config }] as const;
    if (signedSince(...since).length) this.agreed.note(theirs.estimate_id, totals[1]);
    return [
      ...answeredSince(...since),
      ...this.declinedSince(theirs, seen),
      ...this.invoicedSince(merged, theirs, seen),
    ];
  }

  /** The client has declined the lead since the user began its first estimate. */
  private declinedSince(theirs: Payload, seen: Payload[]): ClashText[] {
    const [before, now] = statusSince(theirs, seen, 'lead_status').map(this.config.leadStatus);
    if (!now?.declined) return [];
    return [{ name: this.translate.instant('c.leadStatus'), mine: before.name, theirs: now.name }];
  }

  /** The estimate was invoiced since the user saw it, so that nobody would bill the lines that they add. */
  private invoicedSince(merged: Payload, theirs: Payload, seen: Payload[]): ClashText[] {
    const idsIn = ({ invoices }: Payload) => listIn(invoices).map(({ _id }) => Number(_id));
    const known = seen.flatMap(idsIn);
    const unknown = idsIn(theirs).filter((id) => !known.includes(id));
    // the user's own invoice waited for the network when they saved, and has been made since
    const own = seen.some(({ invoicing }) => invoicing) ? 1 : 0;
    const isKnown = seen.some(({ invoices }) => !invoices) || unknown.length <= own;
    const added = listIn(merged.estimates_service).filter((line) => !line.id && !line.isDeclined);
    if (isKnown || !added.length) return [];
    const names = added.map((line) => line.estimate_service_ti_title || line.service_name);
    const name = `${this.translate.instant('e.notInvoiced')}: ${names.join(', ')}`;
    return [{ name, mine: '', theirs: '' }];
  }

  /**
   * The total may have changed by the local tax. And a crew may come for lines that the user has deleted without network, or not
   * know of those that they have added.
   */
  async tellAfterWait({ body }: Call, made: Payload, seen: Payload[]): Promise<void> {
    await this.tellLocalTax(body, made, seen);
    const workorder = Number(made.workorder_id);
    // crews can be planned only for an estimate that the server had
    if (!workorder || !body.estimate_id || seen.some((version) => version.drafted)) return;
    const copy = await this.saved.copyOf(Number(body.estimate_id));
    const declined = declinedIn(seen);
    const added = listIn(body.estimates_service)
      .filter((line) => !Number(line.service_status) && (!line.id || declined.includes(line.id)))
      .map((line) => ({
        _id: Number(line.id) || undefined,
        name: String(line.estimate_service_ti_title || line.service_name),
      }));
    const client = copy?.client?.name ?? '';
    await this.planned.tellMissing(workorder, added, client);
    if (takesBack(body, seen)) await this.planned.tellNeedless(workorder, client);
  }

  private async tellLocalTax(body: Payload, made: Payload, seen: Payload[]): Promise<void> {
    const value = Number(body.estimate_tax_value);
    const assumed = assumedTax(seen);
    if (!assumed || Number(assumed.estimate_tax_value) === value) return;
    // the letter that the user has chosen with the save goes out with this total
    this.agreed.note(made.estimate_id, totalOf(body, body));
    const { title } = taxModel(String(body.estimate_tax_name), value, body.estimate_tax_rate);
    const copy = await this.saved.copyOf(Number(body.tmpEstId));
    const text = questionAbout(taxInWords(title, this.translate), copy?.client?.name);
    this.alert.info({ text, timeout: READING_TIME, unique: `local tax ${body.lead_id}` });
  }

  describe(clash: Clash): ClashText {
    return clashText(clash, this.words);
  }

  private readonly words: Words = {
    text: (key) => this.translate.instant(key),
    money: (amount) => this.money.transform(amount as number),
    date: (day) => (day ? String(this.dates.transform(day as string, 'date')) : ''),
    brand: (id) => String(this.config.brand(id as number).name ?? ''),
    className: (id) => this.config.class(id as number).text ?? '',
    account: (id) => this.config.account(id as string),
    contact: (id) => this.contacts.get(Number(id)) ?? '',
    status: (id) => this.config.estimateServiceStatus(Number(id)).name ?? '',
  };

  /**
   * The mark of a drawing that the save would replace, though the user hasn't seen it. A colleague may have made it for the
   * lead before there was an estimate.
   */
  private async drawnSince(
    body: Payload,
    read: Read,
    seen: Payload[],
  ): Promise<string | undefined> {
    const marks = seen.flatMap(({ scheme_seen }) => scheme_seen ?? []);
    if (!bringsDrawing(body) || !marks.length || !body.lead_id) return undefined;
    const { lead_id } = body;
    const path = '/estimates/scheme';
    const drawing = await read<Reply<SchemeState>>(path, { lead_id }).catch(noneIfRefused);
    const drawings = [body, ...seen].map(
      ({ presave_scheme: scheme }) => isRecord(scheme) && scheme.elements,
    );
    const now = schemeMark(drawing?.data);
    const isKnown = !now || marks.includes(now) || drawings.includes(drawing!.data.elements);
    return isKnown ? undefined : now;
  }

  /** Finds the server's id of an estimate that was made without network. */
  private async idOf({ lead_id }: Payload, read: Read): Promise<number | undefined> {
    if (!lead_id || isTemporaryId(lead_id)) return undefined;
    const { data } = await read<{ data?: { lead: Lead } }>(`/leads/fetch/${lead_id}`);
    return data?.lead.estimate?.estimate_id;
  }
}

/**
 * Whether two saves are of one estimate, and not of two that Olivia and Marcus have made for the same lead: only the same
 * estimate has lines with the same temporary ids.
 */
const hasSameLine = (a: Payload, b: Payload) =>
  listIn(a.estimates_service).some(({ tempId }) =>
    listIn(b.estimates_service).some((line) => !!tempId && saysSame(line.tempId, tempId)),
  );

/** The version before the last save, if that has the usual tax in place of the local one. The user may have chosen another since. */
function assumedTax(seen: Payload[]): Payload | undefined {
  const last = seen.at(-1);
  return last?.is_tax_assumed ? last : undefined;
}
