/*
 * Turns pointer, wheel and key input on its host into new values of the `cameraZoom` model. A
 * pinch gives a level through the gesture, which starts from the present one, while wheel and keys
 * multiply it; the results pass through `zoomTo`, which limits them.
 */
import { Directive, input, model } from '@angular/core';
import { PointerGesture } from '../zoom/pointer-gesture';
import { clamp, wheelFactor, ZOOM_KEYS } from '../zoom/zoom';

const LARGEST_LEVEL = 10;

/** Converts a pinch, the mouse wheel and the keys + - 0 into a zoom level. */
@Directive({
  selector: '[cameraZoom]',
  host: {
    style: 'touch-action: none',
    '(pointerdown)': 'gesture.down($event, cameraZoom())',
    '(pointermove)': 'zoomTo(gesture.move($event)?.scale)',
    '(pointerup)': 'onUp($event)',
    '(pointercancel)': 'gesture.cancel()',
    '(wheel)': 'onWheel($event)',
    '(keydown)': 'onKey($event)',
  },
})
export class CameraZoomDirective {
  readonly cameraZoom = model.required<number>();
  /** Largest zoom level of the present camera. */
  readonly maxZoom = input(LARGEST_LEVEL);

  protected readonly gesture = new PointerGesture();

  protected onUp(event: PointerEvent): void {
    this.gesture.up(event, 0);
  }

  protected onWheel(event: WheelEvent): void {
    // Keeps the browser from also scrolling or zooming the page.
    event.preventDefault();
    this.zoomTo(this.cameraZoom() * wheelFactor(event));
  }

  protected onKey({ key }: KeyboardEvent): void {
    const factor = ZOOM_KEYS[key];
    if (factor !== undefined) this.zoomTo(this.cameraZoom() * factor);
  }

  protected zoomTo(level: number | undefined): void {
    if (level === undefined) return;
    // With a `maxZoom` of 4, a level of 6 becomes 4; with a `maxZoom` of 20 the limit is still 10.
    this.cameraZoom.set(clamp(level, 1, Math.min(LARGEST_LEVEL, this.maxZoom())));
  }
}
