/*
 * Offers the classes in a searchable sheet and reports the id of the tapped one. The typed text is
 * kept in a signal, from which the rows are computed: first the tree is searched, then what is
 * left is flattened into rows with levels. The component passes itself to the sheet and the rows,
 * which ask it through `Choosing` what is selected and what a tap does.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { Choosing } from '../../../formengine/controls/select/select-items';
import { SelectRowComponent } from '../../../formengine/controls/select/select-row.component';
import { SelectSheetComponent } from '../../../formengine/controls/select/select-sheet.component';
import { ConfigService } from '../../../company/config.service';
import type { ClassModel } from '../../../company/configuration.model';
import { classLines, findClasses } from './class-tree';

/** The company's classes as a tree. A tap chooses one and closes the dialog. */
@Component({
  selector: 'class-select-popup',
  imports: [SelectRowComponent, SelectSheetComponent, TranslatePipe],
  template: `<select-sheet
      [choosing]="this"
      [name]="'md.selectClass' | translate"
      [lines]="lines()"
      [line]="row"
      [tree]="true"
      [text]="text()"
      (textChange)="text.set($event)"
      (dismissed)="close()()"
      (finished)="close()()"
    >
      <button footer type="button" class="btn _light" (click)="close()()">
        {{ 'c.close' | translate }}
      </button>
    </select-sheet>

    <ng-template #row let-line>
      <select-row class="_nested" [style.--level]="line.level" [select]="this" [item]="line.item">
        <bdi>{{ line.item.text }}</bdi>
      </select-row>
    </ng-template>`,
})
export class ClassSelectPopupComponent implements Choosing<ClassModel> {
  private readonly config = inject(ConfigService);

  readonly selected = input<number>();
  readonly onChange = input<(id: number) => void>();
  /**
   * The input holds a function, hence the double call: the first reads it and the second runs it.
   */
  readonly close = input.required<() => void>();

  protected readonly text = signal('');
  /**
   * Levels are counted after the search, so a sub-class found under a parent that doesn't match
   * stands at level 1.
   */
  protected readonly lines = computed(() =>
    classLines(findClasses(this.config.classes(), this.text())),
  );

  readonly multiple = () => false;
  readonly isDisabled = () => false;
  readonly nameOf = ({ text }: ClassModel) => text;
  readonly isChosen = ({ _id }: ClassModel) => _id === this.selected();

  item_onclick({ _id }: ClassModel): void {
    this.close()();
    // The handler is optional; without one, a tap just closes the dialog.
    this.onChange()?.(_id);
  }
}
