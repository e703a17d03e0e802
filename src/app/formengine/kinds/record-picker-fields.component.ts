/*
 * Connects the pickers for clients, leads and work orders to a form's submission. A value flows
 * from the submission or a setting into the picker, and a choice flows back through `write`. The
 * client and lead fields also write without the user: the client field fills in its preset in
 * stages, and the lead field mirrors whatever its picker shows. They differ in whom they tell
 * about a choice, the screen's `onChange`, the form or both.
 */
import {
  afterRenderEffect,
  Component,
  computed,
  inject,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { ClientService } from '../../clients/client.service';
import { deepEqual } from '../../core/records';
import { chosenRecord } from '../controls/records/chosen-record';
import {
  GivenClient,
  readClient,
  SelectClientComponent,
} from '../controls/records/select-client.component';
import { OfferedLead, SelectLeadComponent } from '../controls/records/select-lead.component';
import { SelectWorkorderComponent } from '../controls/records/select-workorder.component';
import { PickerKind } from './picker-kind';

@Component({
  selector: 'form-client',
  imports: [SelectClientComponent],
  template: `<select-client
    #control
    [id]="'formSelectClient_' + key()"
    [title]="label() || undefined"
    [placeholder]="text('Placeholder')"
    [selected]="selected()"
    [value]="text('value') || '_id'"
    [returnType]="returnType()"
    [createClient]="!!setting('createClient')"
    [isFetchClient]="mayFetch()"
    [requiredIcon]="isRequired()"
    [disabled]="isDisabled()"
    [clearable]="true"
    [fault]="fault()"
    (wChangeClient)="change($event)"
  />`,
})
export class ClientField extends PickerKind {
  /** Whether the user has changed the choice. The setting `selected` then no longer restores a cleared client. */
  private readonly isChanged = signal(false);
  /**
   * What is stored wins over the setting, which only stands in until the user has made a change.
   */
  protected readonly selected = computed(
    () =>
      this.stored<GivenClient>() ||
      (this.isChanged() ? null : this.setting<GivenClient>('selected')),
  );
  protected readonly returnType = computed(() =>
    this.text('returnType') === 'id' ? 'id' : 'object',
  );
  /**
   * Fetching is on unless the setting is exactly false; a missing setting allows it.
   */
  protected readonly mayFetch = computed(() => this.setting('isFetchClient') !== false);
  private readonly picker = viewChild(SelectClientComponent);

  constructor() {
    super();
    const clients = inject(ClientService);
    // Details are only fetched when the submission takes whole records; for a mere id there is
    // nothing to add.
    const given = chosenRecord(
      () => readClient(this.setting<GivenClient>('selected')),
      async (id) => (this.mayFetch() && this.returnType() === 'object' ? clients.fetch(id) : null),
    );
    // Until the details arrive, or when they fail, the submission holds as much as the picker shows.
    const shown = computed(
      () => {
        const [{ id }, record] = [given(), this.picker()?.chosenRecord()];
        // The picker may still show another client, so its record counts only if the id matches.
        // For the id 7 without a record this gives { _id: 7 }, and without an id nothing is
        // written. The deep comparison keeps an equal new object from being written again.
        return record && record._id === id ? record : id && { _id: id };
      },
      { equal: deepEqual },
    );
    // The value improves in steps, from the bare id to the picker's record to the fetched one,
    // each replacing the one before.
    this.startWith(() => {
      if (this.isChanged()) return undefined;
      return this.returnType() === 'id' ? given().id : (given().record ?? shown());
    });
  }

  /** Whether a client is chosen, even one whose record isn't available, as the picker shows at least the id. */
  protected override isFilled(): boolean {
    return !!this.stored();
  }

  protected change(client: unknown): void {
    // Without this flag, clearing the client would leave the submission empty and the preset would
    // be written into it again.
    this.isChanged.set(true);
    this.write(client);
    this.call('onChange', client);
    this.context().wChange();
  }
}

/**
 * A choice goes to the screen's `onChange` along with the form's context, and isn't reported to
 * the form as a change.
 */
@Component({
  selector: 'form-select-lead',
  imports: [SelectLeadComponent],
  template: `<select-lead
    #control
    [id]="'formSelectLead_' + key()"
    [placeholder]="placeholder()"
    [items]="items()"
    [selected]="setting('selected')"
    [value]="text('value') || '_id'"
    [searchBy]="searchBy()"
    [forceName]="text('forceName')"
    [requiredIcon]="isRequired()"
    [disabled]="isDisabled()"
    [clearable]="true"
    [fault]="fault()"
    (wChangeLead)="write($event); call('onChange', $event, context())"
  />`,
})
export class SelectLeadField extends PickerKind {
  private readonly translate = inject(TranslateService);

  protected readonly items = computed(() => this.setting<OfferedLead[]>('items'));
  protected readonly searchBy = computed(
    () => this.setting<string[]>('searchBy') ?? ['no', 'address'],
  );
  protected readonly placeholder = computed<string>(() =>
    this.translate.instant(this.text('Placeholder') || 'c.notSelected'),
  );
  private readonly picker = viewChild.required(SelectLeadComponent);

  constructor() {
    super();
    // the submission holds the lead that is shown, and none that has gone with another client's list
    let hadLead = false;
    // Runs after rendering, because the required picker can't be read before the view exists.
    afterRenderEffect(() => {
      const lead = this.picker().lead();
      // Until a first lead has been shown, nothing is written, so a stored value survives while
      // the list is loading. From then on a missing lead clears the submission with null.
      if ((hadLead ||= !!lead)) untracked(() => this.write(lead ?? null));
    });
  }
}

/**
 * A choice is reported to the form as a change, and no `onChange` of the screen is called.
 */
@Component({
  selector: 'form-workorder',
  imports: [SelectWorkorderComponent],
  template: `<select-workorder
    #control
    [id]="'formSelectWorkorder_' + key()"
    [title]="label() || undefined"
    [selected]="number()"
    [requiredIcon]="isRequired()"
    [disabled]="isDisabled()"
    [fault]="fault()"
    (wChangeWorkorder)="write($event); context().wChange()"
  />`,
})
export class WorkorderField extends PickerKind {
  protected readonly number = computed(() => this.stored<string>());

  /** Whether a work order is chosen, even one that isn't loaded, as the picker shows any number. */
  protected override isFilled(): boolean {
    return !!this.number();
  }
}
