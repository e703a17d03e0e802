import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { ClashText, MergedCall, Read, SharedRecord } from '../offline/merge/shared-record';
import type { Clash } from '../offline/merge/three-way';
import type { Payload } from '../offline/queue/offline-request';
import { hasRefused, Refused } from '../offline/replay/outcome';
import { MoneyPipe } from '../company/format/money.pipe';
import { type RawEstimate, sumOf } from '../company/models/estimate.model';
import {
  changedWords,
  changesSince,
  companyTextIn,
  type LetterBasis,
  type NAMES,
  type TemplateReply,
} from './company-text';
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
  private readonly money = new MoneyPipe();
  private readonly translate = inject(TranslateService);

  readonly kind = 'decision';
  readonly shape = { fixed: ['template', 'letter', 'from', 'reply'] };

  async read(call: MergedCall, read: Read, [seen]: Payload[]): Promise<Payload | undefined> {
    if (isUnwritten(seen)) return this.write(call, read, seen).catch(asRefusal);
    const { template, letter } = seen as LetterBasis;
    const { data } = await read<{ data?: object }>(template.path, template.body);
    if (!data) return undefined;
    const now = companyTextIn(data);
    return changesSince(seen, now).length ? { ...now, template, letter } : seen;
  }

  /** Reads the company's text for a message that has none yet, if the estimate costs what the user saw. */
  private async write(
    call: MergedCall,
    read: Read,
    seen: UnwrittenMessage,
  ): Promise<Payload | undefined> {
    if (seen.total !== null) {
      const { data } = await read<{ data?: RawEstimate }>(
        `/estimates/fetch/${mailIn(call.body).entityId}`,
      );
      if (!data) throw new Refused();
      const total = sumOf(data, 'total_with_tax');
      if (Math.abs(total - seen.total) > ROUNDED)
        return { ...seen, total, about: data.client?.client_name };
    }
    const { path, body } = templateOf(call, seen);
    const { data } = await read<{ data?: TemplateReply }>(path, body);
    if (!data) throw new Refused();
    return { ...seen, reply: data };
  }

  complete(body: Payload, theirs: Payload): Payload {
    const { reply } = theirs;
    return reply ? written(body, reply, theirs as UnwrittenMessage) : body;
  }

  describe({ key, mine = {}, theirs = {} }: Clash): ClashText {
    if (key === 'total') {
      const [before, now] = [mine, theirs].map(({ total }) => this.money.inText(Number(total)));
      return { name: this.translate.instant('e.totalTaxt'), mine: before, theirs: now };
    }
    const [before, now] = [mine, theirs].map((text) => text[key] as string | undefined);
    const change = changedWords(key as keyof typeof NAMES, before, now);
    return { ...change, name: this.translate.instant(change.name) };
  }
}

/** Fails. A message that has no text yet must not leave without one when its estimate or template is gone. */
function asRefusal(failure: unknown): never {
  throw hasRefused(failure) ? new Refused(failure.message, failure.reply) : failure;
}
