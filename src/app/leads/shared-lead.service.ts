/*
 * Reads the server's current version of a lead for merging, completes the merged body and puts
 * clashing members into words for the user. Reading also remembers the name of the client who
 * referred the lead, which the wording of a later clash falls back on. The wording comes from a
 * table that pairs a label with a function for each part. The services that assign estimators use
 * the same reading or wording.
 */
import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { ClientService } from '../clients/client.service';
import { areIdsEqual, isRecord } from '../core/records';
import { addressIn } from '../core/text';
import type { PartNames } from '../offline/merge/asked-members';
import { clashInParts, Parts, Read, SharedRecord } from '../offline/merge/shared-record';
import type { Priority } from '../../../server/leads/records';
import type { Clash } from '../offline/merge/three-way';
import type { Payload } from '../offline/queue/offline-request';
import type { Call } from '../offline/queue/temporary-ids';
import { ConfigService } from '../company/config.service';
import { priorityNames, type RawLead } from '../company/models/lead.model';
import {
  type leadFields,
  placeFields,
  type referralFields,
  type SavedMember,
} from '../company/models/saved-fields';
import { userName } from '../signin/user-names';
import { UserService } from '../signin/user.service';
import { UxService } from '../company/ux.service';
import { channelsOf } from './lead-form/lead-form-fields';
import { withSavedPosition } from './saved-position';
import { leadShape, shownPayload } from './shown-lead';

/**
 * Supplies the member names that the table of parts is checked against at compile time.
 */
type Update = Record<
  | SavedMember<typeof leadFields>
  | SavedMember<typeof placeFields>
  | SavedMember<typeof referralFields>,
  unknown
>;

/** Merges a changed lead with colleagues' changes: only what the user has changed is sent. */
@Service()
export class SharedLead implements SharedRecord {
  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  private readonly translate = inject(TranslateService);
  private readonly users = inject(UserService);
  private readonly ux = inject(UxService);

  readonly kind = 'changes';
  readonly shape = leadShape;
  /** Names of clients who have referred leads, by their ids, as the device may not know these clients. */
  private readonly referrers = new Map<number, string>();

  /**
   * Resolves to undefined if the response holds no lead. Otherwise the lead is brought into the
   * form of an update's payload, so that it can be compared with one member by member.
   */
  async read({ body }: Call, read: Read, seen: Payload[]): Promise<Payload | undefined> {
    const { data } = await read<{ data?: { lead?: RawLead; client?: { name?: string } } }>(
      `/leads/fetch/${body.lead_id}`,
    );
    if (!data?.lead) return undefined;
    const { client_id, client_name } = data.lead.reffered_client ?? {};
    // The id is stored as a number because the lookup in referral converts its id too; a Map would
    // not match '57' with 57. A missing name is stored as an empty string, which that lookup
    // passes over.
    if (client_id) this.referrers.set(Number(client_id), client_name ?? '');
    const lead = this.ux.getFormattedLead(data.lead);
    const now = { ...shownPayload(lead, this.config), about: data.client?.name };
    // The first lead of a client who was made without network gets its contact from the server: no colleague has chosen them.
    if (seen.some(({ lead_contact_id }) => lead_contact_id)) return now;
    // Also reached when the list of seen payloads is empty, as it is when a lead is only being
    // assigned.
    return { ...now, lead_contact_id: undefined, lead_contact: undefined };
  }

  /**
   * If the merged address has latitude 0 and the saved one, for the same place, has 43.28, the
   * body leaves with the saved position.
   */
  complete(merged: Payload, saved: Payload): Payload {
    return withSavedPosition(merged, saved, placeFields);
  }

  describe(clash: Clash) {
    return clashInParts(clash, this.shape, this.parts, (key) => this.text(key));
  }

  /**
   * Each entry holds a translation key and a function that turns the payload into readable text.
   * The contact clashes by its id but is shown by the name in its record, since an id would tell
   * the user nothing.
   */
  private readonly parts: Parts = {
    lead_address: ['c.address', (lead) => addressIn(lead, 'lead')],
    lead_add_info: ['c.addInfo', ({ lead_add_info }) => String(lead_add_info ?? '')],
    lead_priority: ['c.priority', ({ lead_priority }) => this.priority(lead_priority)],
    lead_call: ['c.callTheClient', ({ lead_call }) => this.channel(lead_call)],
    lead_estimator: ['c.estimator', ({ lead_estimator }) => this.person(lead_estimator)],
    lead_contact_id: ['cl.contactName', ({ lead_contact }) => nameIn(lead_contact, 'cc_name')],
    tax: ['c.tax', ({ tax }) => nameIn(tax, 'title')],
    reffered: ['cl.referencedBy', (lead) => this.referral(lead)],
  } satisfies PartNames<SharedLead, Update, Parts[string]>;

  /**
   * A priority without an entry in the names gives empty text; the cast admits that the lookup can
   * miss.
   */
  private priority(priority: unknown): string {
    const key = priorityNames[priority as Priority] as string | undefined;
    return key ? this.text(key) : '';
  }

  /**
   * Both sides are converted to numbers, so a channel sent as '2' still finds the option with the
   * value 2.
   */
  private channel(channel: unknown): string {
    const channels = channelsOf(this.config, (key) => this.text(key));
    return channels.find(({ value }) => Number(value) === Number(channel))?.name ?? '';
  }

  private person(id: unknown): string {
    return userName(this.users, id) || this.text('c.notAssigned');
  }

  /**
   * A client takes precedence over an employee, and an employee over the free text. The client's
   * name comes from the device, then from what read has remembered, and at last from the id:
   * client 57 without a known name is shown as #57.
   */
  private referral(lead: Payload): string {
    const { lead_reffered_client: client, lead_reffered_user: user } = lead;
    const [known] = this.clients.getDocuments(({ _id }) => areIdsEqual(_id, client));
    const who = client
      ? known?.name || this.referrers.get(Number(client)) || `#${client}`
      : user
        ? this.person(user)
        : (lead.lead_reffered_other as string);
    const source = this.config.getReference(Number(lead.reffered)).name;
    // Dropping empty parts avoids a dangling colon when either the source's name or the referrer
    // is missing.
    return [source, who].filter(Boolean).join(': ');
  }

  private text(key: string): string {
    return this.translate.instant(key);
  }
}

/**
 * Anything that isn't a record, such as a contact that read has left undefined, gives empty text.
 */
const nameIn = (record: unknown, member: string) =>
  isRecord(record) ? String(record[member] ?? '') : '';
