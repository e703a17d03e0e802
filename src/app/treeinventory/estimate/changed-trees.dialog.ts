import { Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { MoneyPipe } from '../../company/format/money.pipe';
import { ColonPipe } from '../../core/ui/colon.pipe';
import type { ChangedTree } from './changed-trees';

/**
 * Asks whether lines of an estimate follow their trees, which were changed or deleted since, or go, as their trees aren't chosen
 * any more.
 */
@Component({
  selector: 'changed-trees',
  imports: [ColonPipe, MoneyPipe, TranslatePipe],
  templateUrl: './changed-trees.dialog.html',
})
export class ChangedTreesComponent {
  readonly changed = input.required<ChangedTree[]>();
  /** Whether these are the lines of trees that aren't chosen any more. */
  readonly areOthers = input(false);
  readonly follow = input.required<() => void>();
  readonly close = input.required<() => void>();

  protected apply(): void {
    this.follow()();
    this.close()();
  }
}
