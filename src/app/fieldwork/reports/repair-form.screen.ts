/*
 * Shows the repair form, fills its two lists and sends the request. One `form` object is shared by
 * the engine's values, the field configuration and `createRepair`, so a change in any of them is
 * seen by the others. The equipment list grows page by page: a search starts at page 1, further
 * pages are appended, and `asked` identifies the request whose answer may still be used. Both
 * lists are requested at the start, and again on a network change if they are still empty.
 */
import { Component, effect, inject, signal, untracked, ViewEncapsulation } from '@angular/core';
import type { RepairType } from '../../../../server/fieldwork/records';
import { NetworkService } from '../../core/network.service';
import { FrameService } from '../../core/frame.service';
import { FormComponent } from '../../formengine/form.component';
import type { Submission } from '../../formengine/form.model';
import { WFormService } from '../../formengine/wform.service';
import { REPAIR, repairFields, repairRequest, startRepair } from './repair-form';
import type { EquipmentPage } from './report-lists.service';
import { ReportScreenBase } from './report-screen.base';

/** The form in which a user requests the repair of a machine, a vehicle or a tool. */
@Component({
  selector: 'repair-form',
  imports: [FormComponent],
  template: `
    <!-- What is typed while the request is being sent wouldn't go with it. -->
    <wnform
      [config]="config"
      [submition]="values"
      [inert]="config.isSubmitted"
      (wSubmit)="createRepair()"
    />
  `,
  styleUrl: '../../formengine/record-form.css',
  encapsulation: ViewEncapsulation.None,
})
export class RepairFormComponent extends ReportScreenBase {
  private readonly equipment = signal<EquipmentPage['data']>([]);
  private readonly types = signal<RepairType[]>([]);
  /** Search and page of the equipment list that is shown or loading. */
  private asked = { query: '', page: 1 };
  /**
   * Stays 1 until a first page has arrived, so `loadMore` asks for nothing before that.
   */
  private lastPage = 1;

  private readonly form = startRepair();
  protected readonly values = this.form as unknown as Submission;
  /**
   * Field initialisers run from top to bottom, and `repairFields` takes the form and both signals
   * from this object, so they have to be declared above.
   */
  protected readonly config = inject(WFormService).getForm(
    'repair',
    repairFields({
      form: this.form,
      equipment: this.equipment,
      types: this.types,
      text: (key) => this.translate.instant(key),
      search: (query) => void this.getEquipment({ query, page: 1 }),
      loadMore: () => this.loadMore(),
    }),
  );

  constructor() {
    super();
    inject(FrameService).pageTitle.set(this.translate.instant('s.repairRequest'));
    const { isOnline } = inject(NetworkService);
    effect(() => {
      // also when the network is back
      isOnline();
      // `isOnline` is read outside and is the effect's only dependency. If the lists were tracked
      // too, filling them would run the effect again, and an empty answer could repeat the request
      // endlessly.
      untracked(() => {
        if (!this.equipment().length) void this.getEquipment({ ...this.asked, page: 1 });
        if (!this.types().length) void this.getEquipmentTypes();
      });
    });
  }

  protected async getEquipmentTypes(): Promise<void> {
    this.types.set(await this.lists.repairTypes());
    // Preselects the first type but keeps one that is already set. With an empty list the value
    // stays null.
    this.form.repair_type_id ??= this.types()[0]?.repair_type_id ?? null;
  }

  protected createRepair(): Promise<void> {
    const { form, config } = this;
    const report = { body: repairRequest(form), photos: form.tmp_files };
    return this.send(config, { path: REPAIR, ...report }, 'a.repairRequestSent');
  }

  private loadMore(): void {
    const { query, page } = this.asked;
    if (page < this.lastPage) void this.getEquipment({ query, page: page + 1 });
  }

  /** Loads a page of the equipment list. The first page replaces the list, and others are appended. */
  private async getEquipment(asked: { query: string; page: number }): Promise<void> {
    this.asked = asked;
    const found = await this.lists.equipment(asked.query, asked.page);
    // Compared by identity, as each request has its own object. If a search for "saw" starts while
    // "sa" is loading, the late answer for "sa" is dropped.
    if (asked !== this.asked) return;
    if (!found && asked.page > 1) {
      // the next scroll to the end asks for it again
      this.asked = { ...asked, page: asked.page - 1 };
      return;
    }
    // A first page that isn't available counts as an empty list with one page, so nothing more is
    // loaded until a new search or a network change.
    this.lastPage = found?.last_page ?? 1;
    const before = asked.page > 1 ? this.equipment() : [];
    this.equipment.set([...before, ...(found?.data ?? [])]);
  }
}
