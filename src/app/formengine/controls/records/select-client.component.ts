import { Component, computed, inject, input, output } from '@angular/core';
import { Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { ClientService } from '../../../clients/client.service';
import { IconComponent } from '../../../core/ui/icon.component';
import type { ClientModel } from '../../../company/models/client.model';
import { ViewAddressComponent } from '../address/view-address.component';
import { PhonePipe } from '../phone/phone.pipe';
import { SelectItemDirective } from '../select/select-item.directive';
import { SelectRowComponent } from '../select/select-row.component';
import { WSelectComponent } from '../select/wselect.component';
import { chosenFirst, chosenRecord } from './chosen-record';
import { RecordPicker } from './record-picker.base';

export type GivenClient = number | string | Partial<ClientModel> | { client_id: number | string };

/** The id of the client that a screen provides, and their record if it is available. */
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
  /** The chosen client's record, if the screen has it. */
  readonly client = input<ClientModel | null>();
  /** The field that identifies a client. */
  readonly value = input('_id');
  readonly returnType = input<'object' | 'id'>('object');
  readonly createClient = input(false);
  /** Whether the chosen client's record is loaded and shown first in the list. */
  readonly isFetchClient = input(true);
  /** Emits the chosen client or their id. When cleared, it emits null for a record, or undefined for an id. */
  readonly wChangeClient = output<ClientModel | number | null | undefined>();

  private readonly choice = chosenRecord(
    () => readClient(this.selected(), this.client()),
    (id) => this.lookUp(id),
  );

  /** The chosen client's record, once it is found. */
  readonly chosenRecord = computed(() => {
    const { id, record } = this.choice();
    return record ?? this.pager.rows().find(({ _id }) => _id === id);
  });
  /** The client to show. If the record isn't available, the name is the id. */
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

  /**
   * Opens the screen that creates a client. It returns here afterwards; on the screen of a new lead, that lead becomes
   * a part of it.
   */
  protected openCreateClientModal(): void {
    const [from] = this.router.url.split(/[?#]/);
    const queryParams = from === '/estimator/lead/create' ? { with_lead: true } : { from };
    const state = { isAfterForm: true }; // still true when the form opens again for the new client
    void this.router.navigate(['/estimator/client/create'], { queryParams, state });
  }

  /** Finds the chosen client. The cached record is enough, as only the name is shown. */
  private async lookUp(id: number): Promise<ClientModel | null> {
    const kept = (await this.records.restoreDocuments()).find(({ _id }) => _id === id);
    return kept ?? (this.isFetchClient() ? this.records.fetch(id) : null);
  }

  // Part of the component's interface, not used by the app's screens.

  readonly inputClass = input('');
}
