import { Component, computed, inject, input, linkedSignal, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { areIdsEqual } from '../../../core/records';
import { ConfigService } from '../../../company/config.service';
import { Picker } from '../select/picker.directive';
import { WSelectComponent } from '../select/wselect.component';

/** Picks one of the company's brands. */
@Component({
  selector: 'select-brand',
  imports: [TranslatePipe, WSelectComponent],
  template: `<wselect
    id="brandSelect"
    [label]="title() || ('c.brand' | translate)"
    [items]="brands()"
    [set]="brandId()"
    [searchable]="true"
    [placeholder]="placeholder()"
    [requiredIcon]="requiredIcon()"
    [disabled]="disabled()"
    [fault]="fault()"
    (modelChange)="chosen.set($event); wChange.emit($event)"
  />`,
})
export class SelectBrandComponent extends Picker {
  private readonly config = inject(ConfigService);

  readonly requiredIcon = input(false);
  /** Id of the chosen brand; null for none. If it is undefined, the company's first brand is chosen. */
  readonly selected = input<number | null>();
  readonly wChange = output<number>();

  protected readonly chosen = linkedSignal(this.selected);
  protected readonly brandId = computed(() => {
    const chosen = this.chosen();
    return chosen === undefined ? this.config.notDeletedBrands()[0]?.id : chosen;
  });
  /** The brands to choose from. A deleted one is offered only while it is chosen. */
  protected readonly brands = computed(() => {
    const active = this.config.notDeletedBrands();
    const isChosen = ({ id }: { id: number }) => areIdsEqual(id, this.brandId());
    return active.some(isChosen) ? active : [...active, ...this.config.brands().filter(isChosen)];
  });

  // Part of the component's interface, not used by the app's screens.

  readonly title = input('');
  readonly placeholder = input<string>();
}
