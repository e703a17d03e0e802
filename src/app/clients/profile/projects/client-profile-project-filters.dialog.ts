/*
 * Offers five selects, one for addresses and four for statuses, and hands the chosen values to
 * `filtersChange`. The form's configuration is built once, when the inputs have arrived, with the
 * filters in force as its starting values. Submitting drops what isn't set, passes on the rest and
 * closes the dialog, while clearing just resets the form.
 */
import { Component, inject, input, OnInit, signal } from '@angular/core';
import { FormGroup } from '@angular/forms';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { WFormComponent } from '../../../formengine/wform/wform.component';
import type {
  WFormConfig,
  WFormElementSpec,
  WFormValues,
} from '../../../formengine/wform/wform.model';
import { ConfigService } from '../../../company/config.service';
import type { ClientProject } from '../client-profile.service';
import { addressText, ProjectFilters } from './project-filters';
import { keepInput } from '../../../formengine/kept-input.effect';

/** The filters of a client's projects. They take effect only when the user applies them. */
@Component({
  selector: 'client-profile-project-filters',
  imports: [TranslatePipe, WFormComponent],
  template: `
    <h2 class="modal-head">{{ 'c.filters' | translate }}</h2>
    <wform [config]="config()" [form]="form" (wSubmit)="submit($event)" />
  `,
})
export class ClientProfileProjectFiltersComponent implements OnInit {
  private readonly company = inject(ConfigService);
  private readonly translate = inject(TranslateService);

  /** All of the client's projects. */
  readonly leads = input<readonly ClientProject[]>([]);
  readonly filters = input<ProjectFilters>({});
  readonly filtersChange = input<(filters: ProjectFilters) => void>();
  readonly close = input.required<() => void>();

  protected readonly form = new FormGroup({});
  protected readonly config = signal<WFormConfig | undefined>(undefined);

  constructor() {
    // Given as a function, since the form has no controls yet at this point.
    keepInput({ values: () => this.form.getRawValue() });
  }

  ngOnInit(): void {
    // In the constructor the inputs would still have their defaults, so neither the addresses nor
    // the current filters would be known.
    this.setForm();
  }

  private setForm(): void {
    const { company } = this;
    const text = (key: string) => this.translate.instant(key);
    const select = (
      input: keyof ProjectFilters,
      label: string,
      items: () => readonly unknown[],
    ): WFormElementSpec => ({
      module: 'wselect',
      filtersClearBtn: true,
      input,
      set: this.filters()[input],
      label: text(label),
      placeholder: text('c.notSelected'),
      // A getter, so that the list is read when the select asks for it. The status signals are
      // passed uncalled, and statuses that change while the dialog is open are found too.
      get items() {
        return items();
      },
    });
    // Several projects can share an address: 'A', 'A' and '' become the single item 'A'.
    const addresses = [...new Set(this.leads().map(addressText))].filter(Boolean);
    const fields = [
      select('address', 'c.leadAddress', () => addresses),
      select('leadStatusId', 'c.leadStatus', company.leadStatuses),
      select('estimateStatusId', 'c.estStatus', company.estimateStatuses),
      select('workorderStatusId', 'c.woStatus', company.workorderStatuses),
      select('invoiceStatusId', 'c.invStatus', company.invoiceStatuses),
    ];
    const clear = () => this.form.reset();
    // The apply button has no `click`, as the values arrive through the form's `wSubmit`.
    const buttons: WFormElementSpec[] = [
      { module: 'wbutton', type: 'light', label: text('c.clear'), click: clear },
      { module: 'wbutton', type: 'primary', label: text('c.apply') },
    ];
    this.config.set({
      components: [
        { boxclass: 'modal-scroll', components: fields },
        { boxclass: 'modal-footer', components: buttons },
      ],
    });
  }

  protected submit(values: WFormValues): void {
    // Drops null and undefined but keeps 0. So an address 'A' with a status of null gives an
    // object with `address` alone, which matters because the projects tab counts the keys to show
    // how many filters are set.
    const set = Object.entries(values).filter(([, value]) => value != null);
    this.filtersChange()?.(Object.fromEntries(set));
    // The first call reads the input, the second runs the function in it.
    this.close()();
  }
}
