/*
 * Edits one equipment set of a line: a vehicle and a trailer from the catalogue, and options of
 * tools as tags to tap. Handlers write into the object that the parent passed and then emit
 * `wChange`, so the parent learns of changes that leave the reference the same. The template reads
 * the set through `live` and the choices from the catalogue.
 */
import { Component, computed, inject, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { EquipmentItem } from '../../../core/transport.service';
import { WSelectComponent } from '../../../formengine/controls/select/wselect.component';
import { ServiceCatalogService } from '../../../company/catalogue/service-catalog.service';
import type { EquipmentSet } from '../../../company/models/service-equipment';
import { EstimateService } from '../../estimate.service';
import { machineOf, toggleTool } from './equipment';

/** The form for a vehicle, a trailer and tools that go to the job, each with its options. The set changes in place. */
@Component({
  selector: 'service-equipments',
  imports: [TranslatePipe, WSelectComponent],
  host: { class: 'equipment' },
  template: `
    @for (kind of kinds; track kind.name) {
      @let machine = set()[kind.name];
      @let options = optionsOf(machine?._id);
      <div class="form-row">
        <wselect
          value="_id"
          returnType="item"
          [label]="index() + '. ' + (kind.label | translate)"
          [items]="catalogue.transport()[kind.list]"
          [searchable]="true"
          [clearable]="true"
          [set]="machine"
          (modelChange)="choose(kind.name, $event)"
        />
        @if (machine && options.length) {
          <wselect
            [label]="kind.options | translate"
            [items]="options"
            [multiple]="true"
            [searchable]="true"
            [set]="machine.options"
            (modelChange)="machine.options = $event; wChange.emit()"
          />
        }
      </div>
    }
    @for (tool of tools(); track tool._id) {
      <div class="form-label" role="group" [attr.aria-label]="tool.name">
        <span aria-hidden="true">{{ tool.name }}:</span>
        <div class="tags">
          @for (option of tool.options; track option) {
            @let isChosen = !!set().tools?.[tool._id]?.includes(option);
            <button
              type="button"
              class="tag"
              [class._active]="isChosen"
              [attr.aria-pressed]="isChosen"
              (click)="addTool(tool._id, option)"
            >
              <bdi>{{ option }}</bdi>
            </button>
          }
        </div>
      </div>
    }
  `,
})
export class ServiceEquipmentsComponent {
  private readonly estimates = inject(EstimateService);
  protected readonly catalogue = inject(ServiceCatalogService);

  readonly equipment = input<EquipmentSet>({});
  /** The set's number on the line, from 1. */
  readonly index = input(1);

  /**
   * Carries no value, because the parent already holds the changed set. It has to be emitted after
   * the change, so that the parent finds the new state.
   */
  readonly wChange = output();

  /**
   * Ties the key in the set to its list in the catalogue and its labels, so one template block
   * serves both. `as const` keeps the names as literal types, which lets them index the set and
   * the transport lists.
   */
  protected readonly kinds = [
    { name: 'vehicle', list: 'vehicles', label: 'e.vehicle', options: 'e.vehiclesOptions' },
    { name: 'trailer', list: 'trailers', label: 'e.trailer', options: 'e.trailersOptions' },
  ] as const;
  /**
   * Changes in place don't alter the input's value, so the template uses this instead of
   * `equipment()`. The initializer needs `estimates`, which must therefore be injected above it.
   */
  protected readonly set = this.estimates.live(() => this.equipment());
  /**
   * A tool is taken along by choosing one of its options, so a tool without options would have
   * nothing to tap.
   */
  protected readonly tools = computed(() =>
    this.catalogue.allTools().filter(({ options }) => options.length),
  );

  /** The options of a vehicle or trailer; none for one that the company no longer has. */
  protected optionsOf(id: number | undefined): string[] {
    // A missing id and an unknown machine both give an empty list, and the template then leaves
    // out the select for options.
    return (id && this.catalogue.getTransport(id)?.options) || [];
  }

  protected choose(kind: 'vehicle' | 'trailer', item: EquipmentItem | null): void {
    // A chosen item becomes a new machine with no options, so those of the previous one don't
    // carry over. Clearing removes the key from the set instead of storing null.
    if (item) this.equipment()[kind] = machineOf(item);
    else delete this.equipment()[kind];
    this.wChange.emit();
  }

  protected addTool(id: number, option: string): void {
    // If tool 3 has the option A, tapping B gives A and B, tapping A then leaves B, and tapping B
    // again removes tool 3 from the set.
    toggleTool(this.equipment(), id, option);
    this.wChange.emit();
  }
}
