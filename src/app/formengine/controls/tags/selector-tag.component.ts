import { Component, input, linkedSignal, output, viewChild } from '@angular/core';
import type { TagModel } from '../../../company/models/tag.model';
import { DialogFieldComponent } from '../select/dialog-field.component';

/** Shows the chosen tags, and opens a dialog to change them. */
@Component({
  selector: 'selector-tag',
  imports: [DialogFieldComponent],
  template: `<dialog-field
    [label]="label()"
    [isEmpty]="!tags().length"
    [allowClear]="allowClear()"
    [requiredIcon]="requiredIcon()"
    [disabled]="disabled()"
    [fault]="fault()"
    (tapped)="open()"
    (cleared)="choose([])"
  >
    <span class="tags">
      @for (tag of tags(); track $index) {
        <span class="tag"
          ><bdi class="cut">{{ tag.name }}</bdi></span
        >
      }
    </span>
  </dialog-field>`,
})
export class SelectorTagComponent {
  /** The chosen tags. Undefined entries, which `getTags` returns for unknown ids, are ignored. */
  readonly selected = input<readonly (TagModel | undefined)[] | null>();
  readonly allowCreate = input(true);
  readonly allowClear = input(true);
  readonly label = input('');
  readonly disabled = input(false);
  readonly requiredIcon = input(false);
  readonly fault = input<string | boolean>(false);

  /**
   * Emits the chosen tags. A tag that the user has created has a timestamp as its id, and the screen has to save it.
   */
  readonly selectedChange = output<TagModel[]>();

  private readonly field = viewChild.required(DialogFieldComponent);

  protected readonly tags = linkedSignal(() => (this.selected() ?? []).filter((tag) => !!tag));

  focus(): void {
    this.field().focus();
  }

  protected open(): void {
    this.field().open({
      component: 'tagsSelect',
      selected: this.tags(),
      allowCreate: this.allowCreate(),
      onDone: (tags: TagModel[]) => this.choose(tags),
    });
  }

  protected choose(tags: TagModel[]): void {
    this.tags.set(tags);
    this.selectedChange.emit(tags);
    this.field().announceChange();
  }
}
