import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { Lead } from '../../../../server/leads/records';
import { isTemporaryId } from '../../core/records';
import type { ClashText, Read, SharedRecord } from '../../offline/merge/shared-record';
import { type Clash, saysSame } from '../../offline/merge/three-way';
import type { Payload } from '../../offline/offline-request';
import { listIn } from '../../offline/save-body';
import type { Call } from '../../offline/temporary-ids';
import { ConfigService } from '../../signin/config.service';
import { DateFormatPipe } from '../../signin/format/date-format.pipe';
import { MoneyPipe } from '../../signin/format/money.pipe';
import type { RawEstimate } from '../../signin/models/estimate.model';
import { SavedEstimates } from '../drafts/saved-estimates.service';
import { clashText, type Words } from './clash-text';
import { closeSave, estimateShape, openSave } from './estimate-shape';

/** A saved estimate, which several people change: its save names all of it, with what the others have made of it. */
@Service()
export class SharedEstimate implements SharedRecord {
  private readonly config = inject(ConfigService);
  private readonly saved = inject(SavedEstimates);
  private readonly translate = inject(TranslateService);
  private readonly money = new MoneyPipe();
  private readonly dates = new DateFormatPipe();
  /** Names of the client's contacts, as they were read last. */
  private readonly contacts = new Map<number, string>();

  readonly kind = 'whole';
  readonly shape = estimateShape;
  readonly open = openSave;
  readonly complete = closeSave;

  async read({ body }: Call, read: Read): Promise<Payload | undefined> {
    const id = body.estimate_id || (await this.idOf(body, read));
    if (!id) return undefined;
    const reply = await read<{ data?: RawEstimate }>(`/estimates/fetch/${id}`);
    if (!reply.data) return undefined;
    for (const { cc_id, cc_name } of [reply.data.client?.contacts ?? []].flat())
      this.contacts.set(Number(cc_id), cc_name ?? '');
    const saved = await this.saved.bodyOf(reply.data, reply);
    return body.estimate_id || hasSameLine(body, saved) ? saved : undefined;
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
    contact: (id) => this.contacts.get(Number(id)) ?? '',
  };

  /** The server's id of an estimate that was made without network. */
  private async idOf({ lead_id }: Payload, read: Read): Promise<number | undefined> {
    if (!lead_id || isTemporaryId(lead_id)) return undefined;
    const { data } = await read<{ data?: { lead: Lead } }>(`/leads/fetch/${lead_id}`);
    return data?.lead.estimate?.estimate_id;
  }
}

/** A colleague may have made another estimate for the lead meanwhile: that one isn't changed. */
const hasSameLine = (one: Payload, other: Payload) =>
  listIn(one.estimates_service).some(({ tempId }) =>
    listIn(other.estimates_service).some((line) => !!tempId && saysSame(line.tempId, tempId)),
  );
