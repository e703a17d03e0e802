/*
 * Shows the name of the selected class and opens the class dialog on a tap. It doesn't store a
 * choice itself: the new id goes out through `selectedChange`, and the name changes once the
 * parent passes that id back as `selected`. Clearing emits undefined.
 */
import { Component, computed, inject, input, output, viewChild } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { DialogFieldComponent } from '../../../formengine/controls/select/dialog-field.component';
import { ConfigService } from '../../../company/config.service';

/** The field that selects one of the company's classes. */
@Component({
  selector: 'select-class',
  imports: [DialogFieldComponent, TranslatePipe],
  template: `<dialog-field
    [label]="'c.class' | translate"
    [isEmpty]="!name()"
    [clearable]="clearable()"
    [disabled]="disabled()"
    (tapped)="select()"
    (cleared)="selectedChange.emit(undefined)"
    >{{ name() }}</dialog-field
  >`,
})
export class SelectClassComponent {
  private readonly config = inject(ConfigService);

  readonly selected = input<number>();
  readonly clearable = input(false);
  readonly disabled = input(false);

  readonly selectedChange = output<number | undefined>();

  private readonly field = viewChild.required(DialogFieldComponent);
  /**
   * An empty name makes the field count as empty.
   */
  protected readonly name = computed(() => this.config.class(this.selected()).text);

  protected select(): void {
    this.field().open({
      component: 'selectClass',
      class: '_popup',
      selected: this.selected(),
      // Passed on to the dialog, which calls it with the id of the tapped class.
      onChange: (id: number) => this.selectedChange.emit(id),
    });
  }
}
