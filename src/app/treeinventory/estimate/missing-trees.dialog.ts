/*
 * Lets the user strike trees off a list before they join an estimate. Each tree starts as
 * included; `toggle` records the exceptions, and `apply` hands over the remainder and then closes.
 */
import { Component, input, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { Tree } from '../../../../server/treeinventory/records';
import { MoneyPipe } from '../../company/format/money.pipe';
import { priceOf } from '../trees';

/** Asks which trees are added to an estimate that has others already: the user may have removed their lines. */
@Component({
  selector: 'missing-trees',
  imports: [MoneyPipe, TranslatePipe],
  templateUrl: './missing-trees.dialog.html',
})
export class MissingTreesComponent {
  readonly trees = input.required<Tree[]>();
  readonly add = input.required<(trees: Tree[]) => void>();
  readonly close = input.required<() => void>();

  protected readonly priceOf = priceOf;
  protected readonly leftOut = signal<Tree[]>([]);

  /**
   * Compares trees by identity, so the list must keep the same objects while the dialog is open.
   */
  protected toggle(tree: Tree): void {
    this.leftOut.update((trees) =>
      trees.includes(tree) ? trees.filter((other) => other !== tree) : [...trees, tree],
    );
  }

  /**
   * `add` runs before `close`: the caller's promise settles once, so an empty answer on closing
   * can't replace the choice.
   */
  protected apply(): void {
    this.add()(this.trees().filter((tree) => !this.leftOut().includes(tree)));
    this.close()();
  }
}
