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
import { ignoreSecondTap } from '../ui/second-tap';

const focusable = 'a[href], button, input, select, textarea, iframe, summary, [tabindex]';

/** The frame of a dialog: its sheet, its close icon, and the focus trap. */
@Component({
  selector: 'lib-modal',
  imports: [TranslatePipe],
  host: { '(document:keydown)': 'keepFocus($event)', '(focusin)': 'remember($event.target)' },
  template: `<div #content class="modal-content" role="dialog" aria-modal="true" tabindex="-1">
    <ng-content />
    @if (closable()) {
      <button
        type="button"
        id="modalClose"
        class="close"
        [attr.aria-label]="'c.close' | translate"
        (click)="leave()()"
      >
        ×
      </button>
    }
  </div>`,
})
export class ModalComponent {
  readonly id = input.required<number>();
  readonly leave = input.required<() => void>();
  readonly closable = input(true);

  private readonly content = viewChild.required<ElementRef<HTMLElement>>('content');
  private readonly host: HTMLElement = inject(ElementRef).nativeElement;
  /** The focusable elements that follow the focused one: the tab key goes on from there if that one is removed. */
  private following: HTMLElement[] = [];

  constructor() {
    const destroyRef = inject(DestroyRef);
    destroyRef.onDestroy(ignoreSecondTap);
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

  /**
   * Keeps the tab key within the topmost dialog. When the focused element has gone, the focus goes on from its place.
   */
  protected keepFocus(event: KeyboardEvent): void {
    if (event.key !== 'Tab' || !this.isTopmost()) return;
    const content = this.content().nativeElement;
    const active = document.activeElement;
    if (active !== document.body && !this.host.contains(active)) return;
    const stops = this.stops();
    const [first, last] = [stops[0], stops.at(-1)];
    const outside = !content.contains(active) || active === content;
    const place = stops.findIndex((stop) => this.following.includes(stop));
    const next = event.shiftKey
      ? outside
        ? (stops[place - 1] ?? last)
        : active === first && last
      : outside
        ? (stops[place] ?? first)
        : active === last && first;
    if (!next && first) return;
    event.preventDefault();
    if (next) next.focus();
  }

  protected remember(focused: EventTarget | null): void {
    const stops = this.stops();
    const place = stops.indexOf(focused as HTMLElement);
    // the dialog itself is focused before its fields are there: the tab key then begins with the first
    this.following = place < 0 ? [] : stops.slice(place + 1);
  }

  private stops(): HTMLElement[] {
    return [...this.content().nativeElement.querySelectorAll<HTMLElement>(focusable)].filter(
      (element) => element.tabIndex >= 0 && !element.matches(':disabled') && visible(element),
    );
  }

  private isTopmost(): boolean {
    return this.host.matches(':last-of-type');
  }
}

const visible = (element: HTMLElement) => element.checkVisibility?.() ?? true;
