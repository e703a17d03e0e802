import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import {
  type ClashText,
  failIfGone,
  type MergedCall,
  type Read,
  type SharedRecord,
} from '../offline/merge/shared-record';
import type { Clash } from '../offline/merge/three-way';
import type { Payload } from '../offline/queue/offline-request';
import { idOf, serverName } from '../offline/queue/temporary-ids';
import { WaitingWorkService } from '../offline/queue/waiting-work.service';
import { noneIfRefused, Refused } from '../offline/replay/outcome';
import { DateFormatPipe } from '../company/format/date-format.pipe';
import { MoneyPipe } from '../company/format/money.pipe';
import { waitingChanges } from '../clients/waiting-clients';
import type { ClientModel, RawClient } from '../company/models/client.model';
import { getFormattedContact, type RawContact } from '../company/models/contact.model';
import { type RawEstimate, sumOf } from '../company/models/estimate.model';
import { toArray } from '../company/models/raw';
import { isTemporaryId } from '../core/records';
import { AgreedTotals } from './agreed-totals.service';
import {
  changedWords,
  changesSince,
  companyTextIn,
  type LetterBasis,
  type NAMES,
  type TemplateReply,
} from './company-text';
import { correctedAddress, type Reachable } from './present-recipients';
import {
  isUnwritten,
  mailIn,
  templateOf,
  type UnwrittenMessage,
  written,
} from './unwritten-message';

/** By how much the device's total of an estimate may differ from the server's, which may round otherwise. */
const ROUNDED = 0.025;

/**
 * A message to a client that has waited. The company's text names sums, times and people: if it would be another one now,
 * the user reads the message again before it goes out.
 */
@Service()
export class SharedLetter implements SharedRecord {
  private readonly agreed = inject(AgreedTotals);
  private readonly dates = new DateFormatPipe();
  private readonly money = new MoneyPipe();
  private readonly translate = inject(TranslateService);
  private readonly work = inject(WaitingWorkService);

  readonly kind = 'decision';
  readonly shape = {
    fixed: ['template', 'letter', 'from', 'reply', 'seenContacts', 'presentContacts'],
  };

  async read(call: MergedCall, read: Read, [seen]: Payload[]): Promise<Payload | undefined> {
    const found = await this.readText(call, read, seen);
    return found && { ...found, ...(await this.readContacts(call, read, seen)) };
  }

  /**
   * Reads the client's contacts, if the user may see them, with the user's own corrections: Olivia hears at the door that the address
   * is wrong, and corrects it on the phone on which the letter waits.
   */
  private async readContacts({ body }: MergedCall, read: Read, seen: Payload) {
    const { seenContacts, letter } = seen as LetterBasis;
    const id = Number(mailIn(body).clientId ?? letter.mail.clientId);
    if (!seenContacts?.length || !id || isTemporaryId(id)) return undefined;
    const before = await this.work.readToShow();
    const client = await read<{ data?: RawClient }>(`/clients/details/${id}`).catch(noneIfRefused);
    const contacts = toArray(client?.data?.contacts as RawContact[]).map(getFormattedContact);
    const waiting = await this.work.readToShow(before);
    const nameOf = (_id: unknown) => serverName(`contact_${_id}`, waiting.ids);
    return {
      seenContacts: seenContacts.map((one) => ({ ...one, _id: Number(idOf(nameOf(one._id))) })),
      presentContacts: waitingChanges(waiting)({ _id: id, contacts } as ClientModel).contacts,
    };
  }

  private async readText(
    call: MergedCall,
    read: Read,
    seen: Payload,
  ): Promise<Payload | undefined> {
    // a message that has no text yet must not leave without one when its estimate or template is gone
    if (isUnwritten(seen)) return this.write(call, read, seen).catch(failIfGone);
    const { template, letter, seenContacts } = seen as LetterBasis;
    const reading = read<{ data?: object }>(template.path, template.body);
    // the server can't tell what a text message is about, so it would also send one about a deleted estimate
    const isSms = call.path === '/templates/sendSms';
    const { data } = await (isSms ? reading.catch(failIfGone) : reading);
    if (!data) return undefined;
    const now = companyTextIn(data);
    return changesSince(seen, now).length ? { ...now, template, letter, seenContacts } : seen;
  }

  /** Reads the company's text for a message that has none yet, if the estimate costs what the user saw, or has agreed to. */
  private async write(
    call: MergedCall,
    read: Read,
    seen: UnwrittenMessage,
  ): Promise<Payload | undefined> {
    if (seen.total !== null) {
      const { entityId } = mailIn(call.body);
      const { data } = await read<{ data?: RawEstimate }>(`/estimates/fetch/${entityId}`);
      if (!data) throw new Refused();
      const total = sumOf(data, 'total_with_tax');
      const known = [seen.total, this.agreed.of(entityId) ?? seen.total];
      if (known.every((one) => Math.abs(total - one) > ROUNDED))
        return { ...seen, total, about: data.client?.client_name };
      // Another device has saved the same estimate, and sent it. An earlier try of this e-mail would be listed there, too.
      const lastEmail = data.lastemail?.[0]?.email_created_at;
      const isKnown = seen.lastEmail === undefined || seen.lastEmail === lastEmail;
      if (lastEmail && !isKnown && !call.isTried && call.path === '/templates/sendEmail')
        return { ...seen, lastEmail, about: data.client?.client_name };
    }
    const { path, body } = templateOf(call, seen);
    const { data } = await read<{ data?: TemplateReply }>(path, body);
    if (!data) throw new Refused();
    return { ...seen, reply: data };
  }

  complete(body: Payload, theirs: Payload): Payload {
    const { reply } = theirs;
    const message = withPresentAddresses(body, theirs);
    return reply ? written(message, reply, theirs as UnwrittenMessage) : message;
  }

  describe({ key, mine = {}, theirs = {} }: Clash): ClashText {
    if (key === 'total') {
      const [before, now] = [mine, theirs].map(({ total }) => this.money.inText(Number(total)));
      return { name: this.translate.instant('e.totalTaxt'), mine: before, theirs: now };
    }
    if (key === 'lastEmail') {
      const now = String(this.dates.transform(theirs.lastEmail as string));
      return { name: this.translate.instant('e.lastEmailModalTitle'), mine: '', theirs: now };
    }
    const [before, now] = [mine, theirs].map((text) => text[key] as string | undefined);
    const change = changedWords(key as keyof typeof NAMES, before, now);
    return { ...change, name: this.translate.instant(change.name) };
  }
}

/** Directs a message to the addresses that the client's contacts have by now. */
function withPresentAddresses(body: Payload, { seenContacts, presentContacts }: Payload): Payload {
  const corrected = (name: string, field: 'email' | 'phone') =>
    Array.isArray(body[name]) && {
      [name]: (body[name] as string[]).map((address) =>
        correctedAddress(
          address,
          field,
          seenContacts as Reachable[],
          presentContacts as Reachable[],
        ),
      ),
    };
  return { ...body, ...corrected('to', 'email'), ...corrected('number', 'phone') };
}
