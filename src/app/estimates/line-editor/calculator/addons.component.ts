/*
 * Lets the user edit the add-ons of the line that the editor holds. Changes to a row go through
 * the functions of `addons.ts`, which write to the record itself and recompute its cost, and
 * `change()` follows them. Adding and removing pass a new list to `change` instead.
 */
import { Component, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { LineAddon } from '../../../../../server/estimates/records';
import type { Addon } from '../../../../../server/company/records';
import { IconComponent } from '../../../core/ui/icon.component';
import { MoneyMaskDirective } from '../../../formengine/controls/money/money-mask.directive';
import { WSelectComponent } from '../../../formengine/controls/select/wselect.component';
import { ConfigService } from '../../../company/config.service';
import { MoneyPipe } from '../../../company/format/money.pipe';
import { LinePart } from '../line-part.base';
import { changeAddon, chooseAddon, newAddon, setAddonUnits } from './addons';
import { FoldComponent } from './fold.component';

/** The line's add-ons: what is used up on the job, such as fertilizer, so much for each unit of the line. */
@Component({
  selector: 'line-addons',
  imports: [
    FoldComponent,
    IconComponent,
    MoneyMaskDirective,
    MoneyPipe,
    TranslatePipe,
    WSelectComponent,
  ],
  templateUrl: './addons.component.html',
})
export class AddonsComponent extends LinePart {
  protected readonly config = inject(ConfigService);

  protected readonly unitsFormat = { prefix: '', suffix: '' };
  protected readonly rateFormat = { prefix: '', suffix: '', isQuantity: true };

  protected onChangeAddonsQuantity(units: number | null): void {
    // An emptied field counts as 0 units, which leaves the quantities alone. With 0.5 per unit,
    // typing 10 makes the quantity 5.
    setAddonUnits(this.line(), units ?? 0);
    this.change();
  }

  protected setAddon(row: LineAddon, addon: Addon | null): void {
    // Choosing the same add-on again must change nothing, as `chooseAddon` would set the quantity
    // back to 1 and the price to the catalogue's.
    if (!addon || addon.id === row.addon.id) return;
    chooseAddon(row, this.line().quantity_addons, addon);
    this.change();
  }

  protected edit(row: LineAddon, changes: Partial<LineAddon>): void {
    changeAddon(row, this.line().quantity_addons, changes);
    this.change();
  }

  protected addNewAddon(): void {
    this.change({ addons: [...(this.line().addons ?? []), newAddon()] });
  }

  protected remove(row: LineAddon): void {
    // Compares the records themselves, because new rows all have the id 0.
    this.change({ addons: this.line().addons?.filter((other) => other !== row) });
  }
}
