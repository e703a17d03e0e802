import {
  afterNextRender,
  Component,
  computed,
  DestroyRef,
  ElementRef,
  inject,
  input,
  output,
  viewChild,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import type { RecordNames } from '../text';
import { hangOnOpener } from './hang-on';
import { SwipeToCloseDirective } from './swipe-to-close.directive';
import { OverlayDirective } from './overlay.directive';

/** The frame of a menu: a sheet at the foot of a phone's screen, beside what was clicked in a large window. */
@Component({
  selector: 'app-popmenu',
  imports: [OverlayDirective, SwipeToCloseDirective, TranslatePipe],
  host: {
    '(keydown.arrowdown)': 'step($event, 1)',
    '(keydown.arrowup)': 'step($event, -1)',
    // a dialog underneath stays open
    '(keydown.escape)': '$event.preventDefault()',
    '(body:keydown.escape)': 'escapeWithoutFocus($event)',
  },
  template: `<div class="popmenu" [overlay]="true" (dismiss)="dismiss.emit()">
    <button
      type="button"
      class="veil"
      tabindex="-1"
      [attr.aria-label]="'c.close' | translate"
      (click)="dismiss.emit()"
    ></button>
    <div
      #sheet
      class="modal-content"
      role="dialog"
      aria-modal="true"
      tabindex="-1"
      [attr.aria-label]="[label(), ...known()].join(' ')"
      swipeToClose
      (makeClose)="dismiss.emit()"
    >
      <button
        type="button"
        class="handle"
        [attr.id]="handleId()"
        [attr.aria-label]="'c.close' | translate"
        (click)="dismiss.emit()"
      ></button>
      @if (known().length) {
        <p class="popmenu-record">
          @for (name of known(); track $index) {
            <bdi>{{ name }}</bdi>
          }
        </p>
      }
      <div #rows class="popmenu-rows" (touchstart)="keepForScrolling($event)"><ng-content /></div>
    </div>
  </div>`,
})
export class PopmenuComponent {
  /** The menu's name for a screen reader. */
  readonly label = input.required<string>();
  /** Names of the record that the menu is about, shown above the rows. */
  readonly names = input<RecordNames>([]);
  readonly handleId = input<string>();
  readonly dismiss = output<void>();

  protected readonly known = computed(() => this.names().filter((name) => name?.trim()));
  private readonly rows = viewChild.required<ElementRef<HTMLElement>>('rows');
  private readonly sheet = viewChild.required<ElementRef<HTMLElement>>('sheet');

  constructor() {
    const destroyRef = inject(DestroyRef);
    afterNextRender(() => destroyRef.onDestroy(hangOnOpener(this.sheet().nativeElement)));
  }

  /** Lets a finger scroll the rows if there are more than fit, instead of dragging the sheet. */
  protected keepForScrolling(event: TouchEvent): void {
    const { scrollHeight, clientHeight } = this.rows().nativeElement;
    if (scrollHeight > clientHeight) event.stopPropagation();
  }

  /** Closes the menu by the escape key when nothing has the focus, as after an alert above it has gone. */
  protected escapeWithoutFocus(event: Event): void {
    if (event.target !== document.body) return;
    event.preventDefault();
    this.dismiss.emit();
  }

  protected step(event: Event, by: 1 | -1): void {
    event.preventDefault();
    const rows = [
      ...this.rows().nativeElement.querySelectorAll<HTMLElement>('a[href], button:enabled'),
    ];
    if (by < 0) rows.reverse();
    rows[(rows.indexOf(event.target as HTMLElement) + 1) % rows.length]?.focus();
  }
}
