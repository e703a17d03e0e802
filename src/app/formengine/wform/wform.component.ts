import {
  Component,
  computed,
  contentChildren,
  effect,
  input,
  output,
  untracked,
} from '@angular/core';
import { FormGroup } from '@angular/forms';
import { makeReactive } from '../reactive';
import { FormControls } from './form-controls';
import { FormComponentSlotDirective } from './form-component-slot.directive';
import { WFormElementComponent, WFormHost } from './wform-element.component';
import { canSubmit, shownEntries } from './wform-rules';
import type { WFormConfig, WFormElementSpec, WFormSlotContext, WFormValues } from './wform.model';

/** Milliseconds after a submit in which another one is ignored. */
const SUBMIT_PAUSE = 1000;

/**
 * Renders a form over a group of form controls. It reports all values when the user changes one, and when they submit.
 * It has no padding of its own: its entries are placed in the surrounding `pad` or dialog.
 */
@Component({
  selector: 'wform',
  imports: [WFormElementComponent],
  template: `
    @if (watched(); as config) {
      @if (config.title) {
        <h2 class="head">{{ config.title }}</h2>
      }
      <form novalidate (submit)="$event.preventDefault(); onSubmit()">
        @for (entry of config.components; track entry) {
          @if (!entry.hidden) {
            <form-component [class]="entry.boxclass" [component]="entry" [host]="this" />
          }
        }
      </form>
    }
  `,
})
export class WFormComponent implements WFormHost {
  readonly config = input<WFormConfig | null>();
  /**
   * The group that gets a control for each entry with an `input`. Its `value` lacks hidden entries, so use
   * `getRawValue`.
   */
  readonly form = input<FormGroup>(new FormGroup({}));

  readonly wChange = output<WFormValues>();
  readonly wSubmit = output<WFormValues>();

  private readonly slots = contentChildren(FormComponentSlotDirective);
  private readonly controls = computed(() => new FormControls(this.form()));
  private submittedAt = -Infinity;

  protected readonly watched = computed(() => {
    const config = this.config();
    return config && makeReactive(config, ['components', 'title']);
  });

  constructor() {
    effect((onCleanup) => {
      const controls = this.controls();
      onCleanup(() => controls.end());
    });
    effect(() => this.follow());
  }

  /** Writes the given values into their controls, and reports all values of the form. */
  onChange(values: WFormValues = {}): void {
    untracked(() => this.follow());
    for (const [name, control] of Object.entries(this.form().controls)) {
      if (values[name] !== undefined) control.setValue(values[name]);
    }
    this.wChange.emit(this.form().getRawValue());
  }

  /** Submits the form, valid or not; only the button is disabled while the form is invalid. */
  onSubmit(): void {
    if (performance.now() - this.submittedAt < SUBMIT_PAUSE) return;
    this.submittedAt = performance.now();
    untracked(() => this.follow());
    this.wSubmit.emit(this.form().getRawValue());
  }

  // ── for the elements ──

  group(): FormGroup {
    this.controls().revision();
    return this.form();
  }

  slot(component: WFormElementSpec) {
    const slot = this.slots()
      .filter((one) => one.formcomponent() === component.custom)
      .at(-1);
    const $implicit: WFormSlotContext = {
      component,
      form: this.form(),
      submit: () => this.onSubmit(),
      change: (values) => this.onChange(values),
      wChange: this.wChange,
    };
    return slot && { template: slot.template, context: { $implicit } };
  }

  enter(): void {
    const [entries, form] = [this.config()?.components ?? [], this.form()];
    if (canSubmit(entries, form.invalid)) return this.onSubmit();
    shownEntries(entries)
      .find(({ input, focus }) => focus && form.controls[input ?? '']?.invalid)
      ?.focus?.();
  }

  private follow(): void {
    const config = this.watched();
    if (config) this.controls().follow(config.components);
  }
}
