import {
  afterNextRender,
  computed,
  Directive,
  effect,
  OnInit,
  untracked,
  viewChild,
} from '@angular/core';
import { ControlKind } from './control-kind';

/** Base of the kinds that host a select, which their template calls `#control`. */
@Directive()
export abstract class PickerKind extends ControlKind implements OnInit {
  private readonly control = viewChild.required<{ focus(): void }>('control');

  protected readonly fault = computed(() => this.faultText() || this.isAtFault());

  constructor() {
    super();
    afterNextRender(() => {
      if (this.component().focused) this.control().focus();
    });
  }

  ngOnInit(): void {
    this.component().focus = () => this.control().focus();
  }

  /**
   * What the field shows unasked goes into the submission as soon as it is known, and follows the screen's setting. It
   * never replaces another value, and no change is reported.
   */
  protected startWith(read: () => unknown): void {
    const value = computed(read);
    let written: unknown;
    effect(() => {
      const [given, stored] = [value(), this.stored()];
      if (stored && stored !== written) written = undefined;
      if (!given || given === stored || (stored && !written)) return;
      untracked(() => this.write((written = given)));
    });
  }
}
