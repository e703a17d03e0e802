import {
  afterNextRender,
  Component,
  DestroyRef,
  ElementRef,
  inject,
  input,
  viewChild,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { keepAboveKeyboard } from '../ui/above-keyboard';

const focusable = 'a[href], button, input, select, textarea, iframe, summary, [tabindex]';

/** What holds a dialog: its sheet, its close icon, and the focus as long as it is open. */
@Component({
  selector: 'lib-modal',
  imports: [TranslatePipe],
  host: { '(document:keydown)': 'keepFocus($event)' },
  template: `<div #content class="modal-content" role="dialog" aria-modal="true" tabindex="-1">
    <ng-content />
    @if (closable()) {
      <button
        type="button"
        id="modalClose"
        class="close"
        [attr.aria-label]="'c.close' | translate"
        (click)="close()()"
      >
        ×
      </button>
    }
  </div>`,
})
export class ModalComponent {
  readonly id = input.required<number>();
  readonly close = input.required<() => void>();
  readonly closable = input(true);

  private readonly content = viewChild.required<ElementRef<HTMLElement>>('content');
  private readonly host: HTMLElement = inject(ElementRef).nativeElement;

  constructor() {
    const destroyRef = inject(DestroyRef);
    destroyRef.onDestroy(dropSecondTap);
    destroyRef.onDestroy(keepAboveKeyboard(this.host));
    afterNextRender(() => {
      const content = this.content().nativeElement;
      const title = content.querySelector('.modal-head');
      if (title) {
        title.id ||= `modalHead${this.id()}`;
        content.setAttribute('aria-labelledby', title.id);
      }
      const active = document.activeElement;
      const taken = content.contains(active) || active?.closest('.qix-alert');
      if (!taken && this.isTopmost()) content.focus({ preventScroll: true });
    });
  }

  /** The tab key goes round in the topmost dialog, and finds back into it when what had the focus is gone. */
  protected keepFocus(event: KeyboardEvent): void {
    if (event.key !== 'Tab' || !this.isTopmost()) return;
    const content = this.content().nativeElement;
    const active = document.activeElement;
    if (active !== document.body && !this.host.contains(active)) return;
    const stops = [...content.querySelectorAll<HTMLElement>(focusable)].filter(
      (element) => element.tabIndex >= 0 && !element.matches(':disabled') && visible(element),
    );
    const [first, last] = [stops[0], stops.at(-1)];
    const outside = !content.contains(active) || active === content;
    const next = event.shiftKey
      ? (outside || active === first) && last
      : (outside || active === last) && first;
    if (!next && first) return;
    event.preventDefault();
    if (next) next.focus();
  }

  private isTopmost(): boolean {
    return this.host.matches(':last-of-type');
  }
}

const visible = (element: HTMLElement) => element.checkVisibility?.() ?? true;

/** The second half of a double tap isn't meant for what lay under the dialog. */
function dropSecondTap(): void {
  const drop = (event: MouseEvent) => {
    if (event.detail < 2) return;
    event.preventDefault();
    event.stopPropagation();
  };
  addEventListener('click', drop, { capture: true, once: true });
}
