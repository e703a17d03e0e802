import { DestroyRef, Directive, ElementRef, inject } from '@angular/core';
import {
  clamp,
  distanceBetween,
  isShortcutFor,
  midPoint,
  Point,
  pointOf,
  wheelFactor,
  ZOOM_KEYS,
} from '../zoom/zoom';

const LARGEST_ZOOM = 3;
/** Milliseconds between the taps of a double tap. */
const DOUBLE_TAP = 300;

/**
 * Zooms a scrolling element, whose one child grows by `--zoom` (1 to 3), and scrolls so that the spot under the fingers
 * stays there. It listens to touches, because pointer events end when the browser starts to scroll.
 */
@Directive({
  selector: '[pdfZoom]',
  host: {
    style: 'touch-action: pan-x pan-y',
    '(click)': 'onTap($event)',
    '(mousedown)': 'preventWordSelection($event)',
    '(document:keydown)': 'onKey($event)',
  },
})
export class PdfZoomDirective {
  private readonly box: HTMLElement = inject(ElementRef).nativeElement;
  private zoom = 1;
  private lastClickTime = -Infinity;
  /** The present pinch. `spot` is in shares of the content's width and height. */
  private pinch?: { unitDistance: number; spot: Point };

  constructor() {
    const listening = new AbortController();
    const { signal } = listening;
    inject(DestroyRef).onDestroy(() => listening.abort());
    // Not host listeners: these run for each frame of a scroll and change nothing that a template shows.
    const options = { signal, passive: false };
    this.box.addEventListener('touchstart', (event) => this.onTouchStart(event), options);
    this.box.addEventListener('touchmove', (event) => this.onTouchMove(event), options);
    this.box.addEventListener('wheel', (event) => this.onWheel(event), options);
  }

  protected onTap(event: MouseEvent): void {
    if (event.timeStamp - this.lastClickTime < DOUBLE_TAP) {
      this.zoomTo(this.zoom < LARGEST_ZOOM ? Math.floor(this.zoom) + 1 : 1, pointOf(event));
    }
    this.lastClickTime = event.timeStamp;
  }

  protected preventWordSelection(event: MouseEvent): void {
    if (event.detail > 1) event.preventDefault();
  }

  protected onKey(event: KeyboardEvent): void {
    const factor = ZOOM_KEYS[event.key];
    if (factor === undefined || !isShortcutFor(this.box, event)) return;
    const { left, top, width, height } = this.box.getBoundingClientRect();
    this.zoomTo(this.zoom * factor, { x: left + width / 2, y: top + height / 2 });
  }

  /** Zooms by a pinch on a touchpad, which comes as a wheel event with the control key. A plain wheel scrolls. */
  private onWheel(event: WheelEvent): void {
    if (!event.ctrlKey) return;
    event.preventDefault();
    this.zoomTo(this.zoom * wheelFactor(event), pointOf(event));
  }

  private onTouchStart({ touches }: TouchEvent): void {
    const [a, b] = Array.from(touches, pointOf);
    this.pinch = b && {
      unitDistance: Math.max(1, distanceBetween(a, b)) / this.zoom,
      spot: this.spotAt(midPoint(a, b)),
    };
  }

  private onTouchMove(event: TouchEvent): void {
    const [a, b] = Array.from(event.touches, pointOf);
    if (!b || !this.pinch) return;
    if (event.cancelable) event.preventDefault();
    this.zoomTo(distanceBetween(a, b) / this.pinch.unitDistance, midPoint(a, b), this.pinch.spot);
  }

  private zoomTo(zoom: number, point: Point, spot = this.spotAt(point)): void {
    this.zoom = clamp(zoom, 1, LARGEST_ZOOM);
    // written at once, because the scroll below needs the new size
    this.box.style.setProperty('--zoom', String(this.zoom));
    const { left, top, width, height } = this.contentBox();
    this.box.scrollBy(left + spot.x * width - point.x, top + spot.y * height - point.y);
  }

  private spotAt({ x, y }: Point): Point {
    const { left, top, width, height } = this.contentBox();
    return { x: (x - left) / width, y: (y - top) / height };
  }

  private contentBox(): DOMRect {
    return this.box.firstElementChild!.getBoundingClientRect();
  }
}
