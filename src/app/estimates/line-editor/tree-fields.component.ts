/*
 * Shows the data of the tree behind a line, of which only the stump and tree costs can be edited.
 * The inventory lists are requested once, when the component is made, and the selects that need
 * them appear when the answer fills the `inventory` signal. Cost edits take another path:
 * `setTreeCosts` works out the changes, and the inherited `change` applies them and prices the
 * line. The line must have a `TI`, as the template reads its fields without checking.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { WInputComponent } from '../../formengine/controls/input/winput.component';
import { MoneyMaskDirective } from '../../formengine/controls/money/money-mask.directive';
import { WSelectComponent } from '../../formengine/controls/select/wselect.component';
import { AskService } from '../../offline/ask.service';
import { setTreeCosts, type TreeCosts } from '../lines/tree-line';
import { LinePart } from './line-part.base';

/**
 * Either list may be absent; the computed lists below then fall back to empty ones.
 */
interface Inventory {
  work_types?: { ip_id: number; ip_name: string }[];
  trees?: { trees_id: number; trees_name_eng: string; trees_name_lat: string }[];
}

/** The fields of a line that was made from a tree of the client's inventory: the tree, and what it costs. */
@Component({
  selector: 'tree-fields',
  imports: [MoneyMaskDirective, TranslatePipe, WInputComponent, WSelectComponent],
  template: `@let tree = live().TI!;
    <div class="form-row">
      <winput [label]="'s.treeNum' | translate" [disabled]="true" [set]="tree.number" />
      <wselect
        [label]="'c.priority' | translate"
        [items]="priorities"
        [disabled]="true"
        [set]="tree.priority"
      />
      @if (workTypes().length) {
        <wselect
          name="ip_name"
          value="ip_id"
          [label]="'s.workType' | translate"
          [items]="workTypes()"
          [multiple]="true"
          [disabled]="true"
          [set]="tree.workTypes"
        />
      }
      @if (species().length) {
        <wselect
          [label]="'s.treeSpecies' | translate"
          [items]="species()"
          [disabled]="true"
          [set]="tree.treeSpecies"
        />
      }
      <winput [label]="'s.dbh' | translate" [disabled]="true" [set]="tree.dbh" />
      <label class="form-label">
        <span>{{ 's.stump' | translate }}</span>
        <input
          id="servStump"
          [disabled]="isPriceFixed()"
          [amount]="tree.stump"
          (amountChange)="setCosts({ stump: $event ?? 0 })"
        />
      </label>
      <label class="form-label">
        <span>{{ 's.cost' | translate }}</span>
        <input
          id="servTreeCost"
          [disabled]="isPriceFixed()"
          [amount]="tree.cost"
          (amountChange)="setCosts({ cost: $event ?? 0 })"
        />
      </label>
    </div>`,
})
export class TreeFieldsComponent extends LinePart {
  private readonly ask = inject(AskService);
  private readonly translate = inject(TranslateService);

  /** Whether the price stays, because the line is invoiced or was saved in a closed period. */
  readonly isPriceFixed = input(false);

  /**
   * Starts as an empty object, so the template can be drawn before the answer is there.
   */
  private readonly inventory = signal<Inventory>({});
  protected readonly workTypes = computed(() => this.inventory().work_types ?? []);
  /**
   * Turns each tree into an option such as "Red oak (Quercus rubra)".
   */
  protected readonly species = computed(() => {
    const trees = (this.inventory().trees ?? []).map((tree) => ({
      id: tree.trees_id,
      name: `${tree.trees_name_eng} (${tree.trees_name_lat})`,
    }));
    // The "none" option with id 0 is added only in front of real species. Alone it would make the
    // list non-empty, and the template would show a select with nothing to choose.
    return trees.length ? [{ id: 0, name: this.translate.instant('c.none') }, ...trees] : [];
  });
  /**
   * The ids are matched with the tree's `priority`, so they must stay as they are; only the names
   * are translated, once, when the component is made.
   */
  protected readonly priorities = ['low', 'medium', 'high'].map((id) => ({
    id,
    name: this.translate.instant(`e.${id}`) as string,
  }));

  constructor() {
    // Has to run first: the base class sets up `estimates`, which `load` reads for the client's
    // id.
    super();
    // Not awaited, as a constructor can't wait; the tree's other fields show meanwhile.
    void this.load();
  }

  /** Loads the lists of work types and species. Without them, the fields that need them aren't shown. */
  private async load(): Promise<void> {
    const path = `/Treeinventory/fetch/${this.estimates.estimate()?.clientId}`;
    const { data } = await this.ask.get<Inventory>(path);
    if (data) this.inventory.set(data);
  }

  protected setCosts(costs: Partial<TreeCosts>): void {
    // `costs` holds just the field that was edited, and a cleared field arrives as 0.
    this.change(setTreeCosts(this.line(), costs));
  }
}
