import {
  afterNextRender,
  Component,
  ElementRef,
  inject,
  Injector,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { DataStoreService } from '../../core/data-store.service';
import { IconComponent } from '../../core/ui/icon.component';

/** Pixels of the list's height before the user changes it. */
const FIRST_HEIGHT = 300;
const LEAST_MAP = 100;
const KEY_STEP = 40;

/**
 * A list and the `wmap` of its records. On a phone the map lies below the list, and the user drags its top edge; on a
 * wide screen they stand side by side. Put the `wmap` into an `@if` of its own: without it the list has all the room.
 */
@Component({
  selector: 'list-with-map',
  imports: [IconComponent, TranslatePipe],
  template: `
    <div #list class="split-list" [style.max-height.px]="hasMap() && !hidesMap() ? height() : null">
      <ng-content />
    </div>
    @if (hasMap()) {
      <section class="map-panel" [class._resizing]="isResizing()" [hidden]="hidesMap()">
        <div
          class="handle"
          role="separator"
          tabindex="0"
          aria-orientation="horizontal"
          [attr.aria-label]="'c.dragToChangeMapSize' | translate"
          [attr.aria-valuenow]="height()"
          (pointerdown)="start($event)"
          (pointermove)="drag($event)"
          (pointerup)="end()"
          (pointercancel)="end()"
          (keydown.arrowup)="step($event, -1)"
          (keydown.arrowdown)="step($event, 1)"
        ></div>
        @if (isResizing()) {
          <p class="empty">
            <app-icon name="expand" />
            {{ 'c.dragToChangeMapSize' | translate }}
          </p>
        }
        <ng-content select="wmap" />
      </section>
    }
  `,
  host: { class: 'split' },
})
export class ListWithMapComponent {
  private readonly injector = inject(Injector);
  private readonly store = inject(DataStoreService);
  private readonly host: HTMLElement = inject(ElementRef).nativeElement;
  private readonly list = viewChild.required<ElementRef<HTMLElement>>('list');

  /** Key under which the device stores the list's height. */
  readonly storedAs = input.required<string>();
  readonly hasMap = input(true);
  /** Whether the map is hidden. It stays as it is meanwhile. */
  readonly hidesMap = input(false);
  /** Emits when the user has resized the map. */
  readonly resized = output<void>();

  /** Largest height of the list in pixels. */
  protected readonly height = signal(FIRST_HEIGHT);
  protected readonly isResizing = signal(false);
  private grip = { y: 0, height: 0 };
  /** Whether the dragged edge leaves room for both list and map; only such a height is stored. */
  private isUsable = false;

  constructor() {
    afterNextRender(async () => {
      const kept = await this.store.getJsonAsync<number>(this.storedAs());
      if (Number(kept) > 0 && !this.isResizing()) this.height.set(Number(kept));
    });
  }

  protected start(event: PointerEvent): void {
    (event.target as HTMLElement).setPointerCapture(event.pointerId);
    this.grip = { y: event.clientY, height: this.list().nativeElement.offsetHeight };
    this.isUsable = false;
    this.isResizing.set(true);
  }

  protected drag({ clientY }: PointerEvent): void {
    if (this.isResizing()) this.resizeTo(this.grip.height + clientY - this.grip.y);
  }

  protected end(): void {
    if (!this.isResizing()) return;
    this.isResizing.set(false);
    if (this.isUsable) void this.store.setJson(this.storedAs(), this.height());
    afterNextRender(() => this.resized.emit(), { injector: this.injector });
  }

  protected step(event: Event, direction: number): void {
    event.preventDefault();
    this.isResizing.set(true);
    this.resizeTo(this.list().nativeElement.offsetHeight + direction * KEY_STEP);
    this.end();
  }

  private resizeTo(wanted: number): void {
    const most = this.host.clientHeight - LEAST_MAP;
    this.isUsable = wanted > 0 && wanted <= most;
    this.height.set(Math.round(Math.max(0, Math.min(wanted, most))));
  }
}
