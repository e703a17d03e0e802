import {
  afterEveryRender,
  afterNextRender,
  DestroyRef,
  Directive,
  ElementRef,
  inject,
  Injector,
  input,
} from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../core/alert/alert.service';

/** Selector for controls that are required, or marked as invalid. */
const ASKING = '[aria-required="true"], [aria-invalid="true"], [data-missing]';
const CAN_FOCUS = ':is(input, textarea, button, [contenteditable]):not([inert] *, :disabled)';
/** Selector for the elements that can be marked as missing. */
const BOX = '.input, .signature';
/** Selector for buttons that unfold a group with missing fields. */
const UNFOLDS_MISSING = 'button[data-unfolds-missing]:enabled';

/**
 * Makes a form's submit button look disabled while the form is incomplete, also for screen readers. Pressing it then
 * marks the missing fields, focuses the first one and shows a message. The browser's own `disabled` would ignore the
 * press. A tap that takes the last missing value over, as it leaves that value's field, submits the form.
 */
@Directive({
  selector: 'button[appIncomplete]',
  host: {
    '[class._disabled]': 'appIncomplete()',
    '[class._busy]': 'isBusy()',
    '[attr.aria-disabled]': 'appIncomplete() || isBusy() || null',
  },
})
export class IncompleteDirective {
  readonly appIncomplete = input.required<boolean>();
  /** Whether the form is being sent. Presses are ignored meanwhile. */
  readonly isBusy = input(false);

  private readonly alert = inject(AlertService);
  private readonly button = inject<ElementRef<HTMLButtonElement>>(ElementRef).nativeElement;
  private readonly destroyRef = inject(DestroyRef);
  private readonly injector = inject(Injector);
  private readonly translate = inject(TranslateService);
  private marked: Element[] = [];
  private marking?: { destroy(): void };

  constructor() {
    // before the button's own listeners, and before the browser submits
    this.button.addEventListener('click', (event) => this.press(event), { capture: true });
    this.destroyRef.onDestroy(() => this.mark([]));
  }

  private press(event: Event): void {
    if (!this.appIncomplete() && !this.isBusy()) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (this.isBusy()) return;
    // an incomplete address unfolds its missing parts when the user leaves it
    const answer = () => (this.appIncomplete() ? this.show() : this.button.click());
    afterNextRender(answer, { injector: this.injector });
  }

  private show(): void {
    const [first] = this.missing();
    if (!first) {
      // without such a button, the form waits for something else, such as an upload, which has its own message
      const folded = this.form().querySelector<HTMLElement>(UNFOLDS_MISSING);
      folded?.click();
      if (folded) afterNextRender(() => this.show(), { injector: this.injector });
      return;
    }
    // a field that the user fills in loses its mark
    this.marking ??= afterEveryRender(() => this.mark(this.missing()), { injector: this.injector });
    this.mark(this.missing());
    (first.matches(CAN_FOCUS) ? first : first.querySelector<HTMLElement>(CAN_FOCUS))?.focus();
    const text = this.translate.instant('a.fillRequiredFields');
    // at the bottom it would cover the button, or be covered by the keyboard
    this.alert.warning({ text, progress: false, unique: 'missing', position: 'topCenter' });
  }

  private form(): Element {
    return this.button.closest('form, [role="dialog"], main') ?? document.body;
  }

  private missing(): HTMLElement[] {
    if (!this.appIncomplete()) return [];
    return [...this.form().querySelectorAll<HTMLElement>(ASKING)].filter(
      (field) => !field.matches(':disabled') && field.getClientRects().length && isMissing(field),
    );
  }

  private mark(fields: Element[]): void {
    const boxes = fields.map((field) => field.closest(BOX) ?? field);
    for (const box of this.marked) if (!boxes.includes(box)) box.classList.remove('_missing');
    for (const box of boxes) box.classList.add('_missing');
    this.marked = boxes;
  }
}

function isMissing(field: HTMLElement): boolean {
  if (field.matches('[aria-invalid="true"], [data-missing]')) return true;
  if (field instanceof HTMLInputElement && field.type === 'checkbox') return !field.checked;
  if (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)
    return !field.value.trim();
  if (field.role === 'radiogroup') return !field.querySelector(':checked');
  return !!field.querySelector('._placeholder');
}
