/*
 * Keeps a choice of catalogue items as a list of ids and passes it to a dialog for editing. The
 * dialog calls back with the complete new list after a change, and clearing the field takes the
 * same path with an empty list. Each new list is stored, emitted as ids and as items, and then
 * announced through the field.
 */
import { Component, inject, input, linkedSignal, output, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { ServiceCatalogService } from '../../../company/catalogue/service-catalog.service';
import type { ServiceModel } from '../../../company/models/service.model';
import { DialogFieldComponent } from '../select/dialog-field.component';
import { CatalogueType, GivenItems, idsOf } from './catalogue-choice';

/** Shows how many catalogue items are chosen, and opens the dialog to change them. */
@Component({
  selector: 'select-service',
  imports: [DialogFieldComponent, TranslatePipe],
  template: `<dialog-field
    id="serviceSelect"
    [label]="label()"
    [isEmpty]="!ids().length"
    [allowClear]="allowClear()"
    [requiredIcon]="requiredIcon()"
    [disabled]="disabled()"
    [fault]="fault()"
    (tapped)="open()"
    (cleared)="choose([])"
    >{{ 'c.selected' | translate }} {{ ids().length }}</dialog-field
  >`,
})
export class SelectServiceComponent {
  private readonly catalogue = inject(ServiceCatalogService);

  readonly type = input.required<CatalogueType>();
  readonly label = input('');
  readonly selected = input<GivenItems | null>();
  readonly showDisableServicesToggle = input(false);
  readonly allowClear = input(false);
  readonly disabled = input(false);
  readonly requiredIcon = input(false);
  readonly fault = input<string | boolean>(false);

  readonly selectedChange = output<number[]>();

  private readonly field = viewChild.required(DialogFieldComponent);

  /**
   * A choice overwrites this list at once, so the count is right even if the parent doesn't pass
   * the new ids back; a new `selected` replaces it. Zero and repeated ids are dropped: `[3, 0, 3]`
   * gives `[3]`.
   */
  protected readonly ids = linkedSignal(() => idsOf(this.selected()));

  focus(): void {
    this.field().focus();
  }

  protected open(): void {
    this.field().open({
      component: 'servicesSelect',
      class: '_popup',
      type: this.type(),
      selected: this.ids(),
      showDisableServicesToggle: this.showDisableServicesToggle(),
      onChange: (ids: number[]) => this.choose(ids),
    });
  }

  protected choose(ids: number[]): void {
    // Disabled items are looked up only while the catalogue shows them, so the setting is read
    // anew for each choice.
    const items = this.catalogue.getAllServicesWithDisabled(this.catalogue.showDisabled());
    this.ids.set(ids);
    this.selectedChange.emit(ids);
    this.object_selectedChange.emit(ids.map((id) => items[id]));
    this.field().announceChange();
  }

  // Part of the service's interface, not used by the app's screens.

  /** Emits the chosen items in their order; undefined for an id that the catalogue doesn't have. */
  readonly object_selectedChange = output<(ServiceModel | undefined)[]>();
}
