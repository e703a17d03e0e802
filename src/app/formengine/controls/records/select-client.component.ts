import { Component, computed, inject, input, output } from '@angular/core';
import { Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { ClientService } from '../../../clients/client.service';
import { IconComponent } from '../../../core/ui/icon.component';
import type { ClientModel } from '../../../signin/models/client.model';
import { ViewAddressComponent } from '../address/view-address.component';
import { PhonePipe } from '../phone/phone.pipe';
import { SelectItemDirective } from '../select/select-item.directive';
import { SelectRowComponent } from '../select/select-row.component';
import { WSelectComponent } from '../select/wselect.component';
import { chosenFirst, chosenRecord } from './chosen-record';
import { RecordPicker } from './record-picker.base';

export type GivenClient = number | string | Partial<ClientModel> | { client_id: number | string };

/** The id of a client that a screen gives, and his record when that is at hand. */
export function readClient(given?: GivenClient | null, atHand?: ClientModel | null) {
  const record: Partial<ClientModel> & { client_id?: unknown } =
    typeof given === 'object' ? (given ?? {}) : { client_id: given };
  const id = Number(record._id ?? record.client_id) || undefined;
  const known = [atHand, record].find((one) => one?.name && Number(one._id) === id);
  return { id, record: known as ClientModel | undefined };
}

/** Picks one of the company's clients. */
@Component({
  selector: 'select-client',
  imports: [
    IconComponent,
    PhonePipe,
    SelectItemDirective,
    SelectRowComponent,
    TranslatePipe,
    ViewAddressComponent,
    WSelectComponent,
  ],
  templateUrl: './select-client.component.html',
})
export class SelectClientComponent extends RecordPicker<ClientModel> {
  protected readonly records = inject(ClientService);
  protected readonly pager = this.records.newPager();
  private readonly router = inject(Router);
  private readonly translate = inject(TranslateService);

  readonly selected = input<GivenClient | null>();
  /** The chosen client's record, where the screen has it. */
  readonly client = input<ClientModel | null>();
  /** The field by which rows are told apart. */
  readonly value = input('_id');
  readonly returnType = input<'object' | 'id'>('object');
  readonly createClient = input(false);
  /** False: the chosen client isn't asked for, and keeps his place in the list. */
  readonly isFetchClient = input(true);
  readonly inputClass = input('');
  /** When cleared: null, or nothing in the place of an id. */
  readonly wChangeClient = output<ClientModel | number | null | undefined>();

  private readonly choice = chosenRecord(
    () => readClient(this.selected(), this.client()),
    (id) => this.lookUp(id),
  );

  /** The chosen client's record, once the picker has found it. */
  readonly chosenRecord = computed(() => {
    const { id, record } = this.choice();
    return record ?? this.pager.rows().find(({ _id }) => _id === id);
  });
  /** A client without a record is shown by their number. */
  protected readonly chosen = computed(() => {
    const { id } = this.choice();
    return this.chosenRecord() ?? (id ? ({ _id: id, name: `#${id}` } as ClientModel) : undefined);
  });
  protected readonly standIn = computed<string>(() => {
    const { id, record, isMissing } = this.choice();
    return id && !record && !isMissing ? this.translate.instant('c.loading') : '';
  });
  protected readonly shown = computed(() => {
    const found = this.rows();
    const rows = this.isWaiting() ? found : this.records.withWaiting(found, this.typed());
    return this.typed() || !this.isFetchClient() ? rows : chosenFirst(rows, this.choice().record);
  });

  protected addressOf({ address, city, state, zip }: ClientModel) {
    return { address, city, state, zip };
  }

  protected choose(client: ClientModel | null): void {
    if (client?._id === this.choice().id) return;
    this.choice.set({ id: client?._id, record: client ?? undefined });
    this.wChangeClient.emit(this.returnType() === 'id' ? client?._id : client);
  }

  /** That screen returns to `from`; a new client's first lead is part of it, and may be begun already. */
  protected openCreateClientModal(): void {
    const [from] = this.router.url.split(/[?#]/);
    const queryParams = from === '/estimator/lead/create' ? { with_lead: true } : { from };
    const state = { isAfterForm: true }; // still true when the form opens again for the new client
    void this.router.navigate(['/estimator/client/create'], { queryParams, state });
  }

  /** A name is all that is needed: the device's copy will do. */
  private async lookUp(id: number): Promise<ClientModel | null> {
    const kept = (await this.records.restoreDocuments()).find(({ _id }) => _id === id);
    return kept ?? (this.isFetchClient() ? this.records.fetch(id) : null);
  }
}
