import {
  afterNextRender,
  computed,
  DestroyRef,
  Directive,
  effect,
  ElementRef,
  inject,
  input,
  signal,
} from '@angular/core';
import { SwipeDirectivesService } from '../swipe/swipe-directives.service';
import { PointerGesture } from './pointer-gesture';
import {
  clamp,
  isShortcutFor,
  Layout,
  NO_ZOOM,
  Point,
  pointOf,
  restrictToContainerEdges,
  wheelFactor,
  ZOOM_KEYS,
  zoomAbout,
  ZoomStyleValues,
} from './zoom';

interface Keyed {
  uuid?: string;
}

/** Pixels by which each arrow key moves the element. */
const PAN_KEYS: Partial<Record<string, Point>> = {
  ArrowLeft: { x: 60, y: 0 },
  ArrowRight: { x: -60, y: 0 },
  ArrowUp: { x: 0, y: 60 },
  ArrowDown: { x: 0, y: -60 },
};

/**
 * Zooms its element by pinch, double tap, wheel and the keys + - 0, and pans it inside its parent by dragging and the
 * arrow keys. The parent must clip its overflow; gestures may also begin on its empty part. Pointer events are never
 * cancelled or captured, so a canvas inside the element still gets all of its own.
 */
@Directive({
  selector: '[appZoomPinchPan]',
  exportAs: 'appZoomPinchPan',
  host: {
    style: 'transform-origin: 0 0',
    '[style.transform]': 'transform()',
    '[style.cursor]': 'isZoomedIn() ? "grab" : null',
    '(dragstart)': '$event.preventDefault()',
  },
})
export class ZoomPinchPanDirective {
  private readonly element: HTMLElement = inject(ElementRef).nativeElement;
  private readonly gesture = new PointerGesture();
  private readonly imageStyles = new Map<string | undefined, ZoomStyleValues>();
  private disabled = false;
  private readonly layout = signal<Layout | undefined>(undefined);
  /**
   * The zoom that was asked for. It is kept apart from `styles`, because a remembered zoom is set before its picture
   * has its size.
   */
  private readonly wanted = signal(NO_ZOOM);

  readonly styles = computed(() => {
    const layout = this.layout();
    return layout ? restrictToContainerEdges(this.wanted(), layout) : this.wanted();
  });
  protected readonly isZoomedIn = computed(() => this.styles().scale > this.minScale());
  protected readonly transform = computed(() => {
    const { scale, translateX, translateY } = this.styles();
    return scale === 1 ? null : `translate(${translateX}px, ${translateY}px) scale(${scale})`;
  });

  constructor() {
    const destroyRef = inject(DestroyRef);
    afterNextRender(() => destroyRef.onDestroy(this.listen(this.element.parentElement!)));
    const swipes = inject(SwipeDirectivesService);
    effect((onCleanup) => {
      if (!this.isZoomedIn()) return;
      swipes.toggleGallerySwipe(false);
      onCleanup(() => swipes.toggleGallerySwipe(true));
    });
  }

  /** Turns the gestures off or on; the zoom stays. Turning them off also cancels the present gesture. */
  toggleZoomPinchPan(disabled: boolean): void {
    this.disabled = disabled;
    if (disabled) this.reset();
  }

  /** Cancels the present gesture. */
  reset(): void {
    this.gesture.cancel();
  }

  storeImageZoomedStyle(image: Keyed, values = this.styles()): void {
    this.imageStyles.set(image.uuid, values);
  }

  /** Sets a zoom: the given one, else the one stored for the image, else none. */
  setCurrentImageZoom(image: Keyed, values = this.imageStyles.get(image.uuid) ?? NO_ZOOM): void {
    this.reset();
    this.wanted.set(values);
  }

  /** Adds the listeners. Returns the function that removes them. */
  private listen(container: HTMLElement): () => void {
    const listening = new AbortController();
    const options = { signal: listening.signal, capture: true, passive: false };
    container.addEventListener('pointerdown', (event) => this.onDown(event), options);
    container.addEventListener('wheel', (event) => this.onWheel(event), options);
    document.addEventListener('pointermove', (event) => this.onMove(event), options);
    document.addEventListener('pointerup', (event) => this.onUp(event), options);
    document.addEventListener('pointercancel', () => this.reset(), options);
    document.addEventListener('keydown', (event) => this.onKey(event), options);
    container.style.touchAction = 'none';
    const sizes = new ResizeObserver(() => this.measure());
    sizes.observe(container);
    sizes.observe(this.element);
    return () => {
      listening.abort();
      sizes.disconnect();
      container.style.touchAction = '';
    };
  }

  /**
   * Whether an event on the parent is meant for this element: buttons and other children beside it handle their own.
   */
  private takes({ target, currentTarget }: Event): boolean {
    return !this.disabled && (target === currentTarget || this.element.contains(target as Node));
  }

  private onDown(event: PointerEvent): void {
    if (this.takes(event) && !event.button) this.gesture.down(event, this.styles().scale);
  }

  private onMove(event: PointerEvent): void {
    const step = this.gesture.move(event);
    if (step) this.zoomElement(step.scale ?? this.styles().scale, step.from, step.to);
  }

  private onUp(event: PointerEvent): void {
    if (!this.gesture.up(event, this.dbClickTime())) return;
    const isLargest = this.styles().scale >= this.maxScale();
    this.zoomElement(isLargest ? 1 : this.maxScale(), pointOf(event));
  }

  private onWheel(event: WheelEvent): void {
    if (!this.takes(event)) return;
    event.preventDefault();
    this.zoomElement(this.styles().scale * wheelFactor(event), pointOf(event));
  }

  private onKey(event: KeyboardEvent): void {
    const factor = ZOOM_KEYS[event.key];
    const pan = this.isZoomedIn() ? PAN_KEYS[event.key] : undefined;
    if (factor === undefined && !pan) return;
    if (this.disabled || !isShortcutFor(this.element, event)) return;
    event.preventDefault();
    event.stopPropagation();
    const { left, top, width, height } = this.element.parentElement!.getBoundingClientRect();
    const centre = { x: left + width / 2, y: top + height / 2 };
    const to = pan && { x: centre.x + pan.x, y: centre.y + pan.y };
    this.zoomElement(this.styles().scale * (factor ?? 1), centre, to);
  }

  /** Zooms the element, and moves what lies at `from` to `to`. The points are in client coordinates. */
  private zoomElement(scale: number, from: Point, to = from): void {
    const limited = clamp(scale, this.minScale(), this.maxScale());
    if (limited === 1) return this.wanted.set(NO_ZOOM);
    const { layout, corner } = this.measure();
    const inside = ({ x, y }: Point) => ({ x: x - corner.x, y: y - corner.y });
    this.wanted.set(zoomAbout(this.styles(), layout, limited, inside(from), inside(to)));
  }

  private measure(): { layout: Layout; corner: Point } {
    const container = this.element.parentElement!.getBoundingClientRect();
    const box = this.element.getBoundingClientRect();
    // the transform on the screen may be a frame behind `styles`
    const { a: scale, e: x, f: y } = new DOMMatrix(getComputedStyle(this.element).transform);
    const layout = {
      x: { offset: box.x - x - container.x, size: box.width / scale, container: container.width },
      y: { offset: box.y - y - container.y, size: box.height / scale, container: container.height },
    };
    this.layout.set(layout);
    return { layout, corner: container };
  }

  // Part of the directive's interface, not used by the app's screens.

  setImagesScale(images: readonly Keyed[]): void {
    for (const image of images) this.storeImageZoomedStyle(image, NO_ZOOM);
  }

  removeImageScale(image: Keyed): void {
    this.imageStyles.delete(image.uuid);
  }

  resetImagesScale(): void {
    this.imageStyles.clear();
  }

  readonly minScale = input(1);
  readonly maxScale = input(4);

  /** Milliseconds between the taps of a double tap. */
  readonly dbClickTime = input(300);
}
