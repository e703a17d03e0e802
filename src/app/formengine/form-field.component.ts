/*
 * Draws a tree of component specs by nesting itself: each level hands the same config and
 * submission down and passes the events of the inner levels up through its own outputs. The field
 * itself is looked up by name in `WFormService` and created through an outlet. It receives
 * everything in one `context`, whose callbacks lead back to those outputs.
 */
import { NgComponentOutlet } from '@angular/common';
import { Component, computed, inject, input, output } from '@angular/core';
import { readFlag, settingsOf } from './form-rules';
import type { FieldContext, FormComponentSpec, FormConfig, Submission } from './form.model';
import { WFormService } from './wform.service';

/** Renders one component of a form: its nested components first, then its own field. */
@Component({
  selector: 'form-component',
  imports: [NgComponentOutlet],
  template: `
    @for (inner of component().components; track inner) {
      @if (!readFlag(inner.hidden)) {
        <form-component
          [id]="config().formId + '_in_' + (inner.key ?? '')"
          class="w-forms__component {{ inner.class }}"
          [component]="inner"
          [config]="config()"
          [submition]="submition()"
          (wSubmit)="wSubmit.emit(submition())"
          (wChange)="wChange.emit()"
          (wBlur)="wBlur.emit()"
          (wFocus)="wFocus.emit()"
        />
      }
    }
    @if (kind(); as kind) {
      <ng-container [ngComponentOutlet]="kind" [ngComponentOutletInputs]="{ context: context() }" />
    }
  `,
})
export class FormFieldComponent {
  readonly component = input.required<FormComponentSpec>();
  readonly config = input.required<FormConfig>();
  readonly submition = input.required<Submission>();

  readonly wSubmit = output<Submission>();
  readonly wChange = output<void>();
  readonly wBlur = output<void>();
  readonly wFocus = output<void>();

  private readonly forms = inject(WFormService);

  protected readonly readFlag = readFlag;
  protected readonly kind = computed(() => {
    // The result is unused: reading it here makes the lookup run again when `fetches` changes. A
    // name without a kind, as in a mere group, draws no field.
    this.forms.fetches();
    return this.forms.formComponents[this.component().name ?? ''];
  });
  protected readonly context = computed<FieldContext>(() => ({
    field: settingsOf(this.component()),
    config: this.config(),
    component: this.component(),
    submition: this.submition(),
    wSubmit: () => this.wSubmit.emit(this.submition()),
    wChange: () => this.wChange.emit(),
    wBlur: () => {
      // Marks first and emits second, so that listeners already find the new state.
      this.markFocused(false);
      this.wBlur.emit();
    },
    wFocus: () => {
      this.markFocused(true);
      this.wFocus.emit();
    },
  }));

  /** Remembers which field has the focus, so that it gets the focus back when the form is rendered again. */
  private markFocused(focused: boolean): void {
    // Clearing comes before marking, because this component may be in the list itself. Components
    // whose `focused` was never a boolean are left alone.
    for (const component of this.config().components) {
      if (typeof component.focused === 'boolean') component.focused = false;
    }
    if (focused) this.component().focused = true;
  }
}
