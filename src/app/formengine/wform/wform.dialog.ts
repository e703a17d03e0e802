// Part of the app's interface, not used by its screens.

import { Component, computed, input } from '@angular/core';
import { WFormComponent } from './wform.component';
import type { WFormConfig, WFormValues } from './wform.model';

/** Shows a form in a dialog, which closes when the form is submitted. */
@Component({
  selector: 'wform-modal',
  imports: [WFormComponent],
  template: `
    <h2 class="modal-head">{{ config().title }}</h2>
    <div class="modal-scroll">
      <wform [config]="untitled()" (wSubmit)="submit()?.($event); close()()" />
    </div>
  `,
})
export class WFormModalComponent {
  readonly config = input.required<WFormConfig>();
  readonly submit = input<(values: WFormValues) => void>();
  readonly close = input.required<() => void>();

  protected readonly untitled = computed(() => ({ components: this.config().components }));
}
