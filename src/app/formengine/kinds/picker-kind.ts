import {
  afterNextRender,
  computed,
  Directive,
  effect,
  OnInit,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { isInvalid } from '../form-rules';
import { ControlKind } from './control-kind';

/** Base of the kinds that host a select, which their template calls `#control`. */
@Directive()
export abstract class PickerKind extends ControlKind implements OnInit {
  private readonly control = viewChild.required<{ focus(): void }>('control');
  /** The form has sent the user here. */
  private readonly isTried = signal(false);

  /** The setting `Fault` says what to do about a wrong value. */
  protected readonly fault = computed(() => {
    const { component, submition } = this.context();
    return this.isTried() && isInvalid(component, submition) ? this.text('Fault') : '';
  });

  constructor() {
    super();
    afterNextRender(() => {
      if (this.component().focused) this.control().focus();
    });
  }

  ngOnInit(): void {
    this.component().focus = () => {
      this.isTried.set(true);
      this.control().focus();
    };
  }

  /**
   * What the field shows unasked goes into the submission as soon as it is known, and follows the screen's setting. It
   * never replaces another value, and no change is reported.
   */
  protected startWith(value: () => unknown): void {
    let written: unknown;
    effect(() => {
      const [given, stored] = [value(), this.stored()];
      if (stored && stored !== written) written = undefined;
      if (!given || given === stored || (stored && !written)) return;
      untracked(() => this.write((written = given)));
    });
  }
}
