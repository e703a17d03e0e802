import type { Map as LibraryMap } from 'maplibre-gl';
import { afterLongPress } from '../../core/ui/long-press';
import type { Spot } from '../map-geometry';
import type { LatLng } from '../map-marker';
import type { Markers, Placed } from './markers';

/** Milliseconds that a finger must rest for a long press. */
const LONG_PRESS = 500;
/** Pixels that a pointer may move before it counts as moving, and by which it may miss a marker. */
const SLACK = { mouse: 3, finger: 10 };
/** Pixels by which a marker rises when a finger has picked it up. */
const LIFT = 8;

export interface GestureListener {
  onMap(kind: 'onMapClick' | 'onMapLongClick' | 'onMapDoubleClick', position: LatLng): void;
  onMarker(
    kind: 'onMarkerClick' | 'onMarkerDragStart' | 'onMarkerDrag' | 'onMarkerDragEnd',
    placed: Placed,
  ): void;
}

interface Held {
  placed: Placed;
  origin: LatLng;
}

/** A press of one pointer, until it is released. */
interface Press {
  pointerId: number;
  start: Spot;
  /** Keeps the press from becoming a long one. */
  endLongPress?: () => void;
  /** The draggable marker that was picked up, and its position before. */
  held?: Held;
  isDragging?: boolean;
}

/** Distinguishes taps, long presses and the dragging of markers. The library itself pans and zooms. */
export class Gestures {
  private readonly canvas: HTMLCanvasElement;
  private readonly listening = new AbortController();
  private press?: Press;
  private isMouse = true;
  /** Whether the last press was a drag or a long press, so that the click after it is no tap. */
  private isClickSpent = false;
  private isEnabled = true;
  private canPan = true;

  constructor(
    private readonly map: LibraryMap,
    private readonly markers: Markers,
    private readonly listener: GestureListener,
  ) {
    const canvas = (this.canvas = map.getCanvas());
    const on = <Type extends keyof HTMLElementEventMap>(
      type: Type,
      handle: (event: HTMLElementEventMap[Type]) => unknown,
    ) => canvas.addEventListener(type, handle, { signal: this.listening.signal });
    on('pointerdown', (event) => this.down(event));
    on('pointermove', (event) => this.move(event));
    on('pointerup', (event) => event.pointerId === this.press?.pointerId && this.release(true));
    on('pointercancel', () => this.release(false));
    // the browser's own click would land in the dialog that a long press has opened under the finger
    on('touchend', (event) => this.isClickSpent && event.cancelable && event.preventDefault());
    on('contextmenu', (event) => this.isMouse || event.preventDefault());
    on('keydown', (event) => this.key(event));
    map.on('click', ({ point, originalEvent }) => {
      if (!this.isClickSpent && originalEvent.detail < 2) this.tap(point);
    });
    map.on('dblclick', ({ point, lngLat }) => {
      const isOnGround = this.isEnabled && this.isMouse && !markers.at(point, this.slack);
      if (isOnGround) listener.onMap('onMapDoubleClick', lngLat);
    });
    map.touchZoomRotate.disableRotation();
    map.keyboard.disableRotation();
  }

  setPanning(canPan: boolean): void {
    this.canPan = canPan;
    this.release(false);
  }

  destroy(): void {
    this.press?.endLongPress?.();
    this.listening.abort();
  }

  private get slack(): number {
    return this.isMouse ? SLACK.mouse : SLACK.finger;
  }

  private down(event: PointerEvent): void {
    // A second finger means a pinch, unless the first is dragging already.
    if (!event.isPrimary) return void (this.press?.isDragging || this.release(false));
    if (this.press) this.release(false);
    this.isMouse = event.pointerType === 'mouse';
    this.isClickSpent = false;
    if (!this.isEnabled || event.button !== 0) return;

    const start = this.spotOf(event);
    const press: Press = (this.press = { pointerId: event.pointerId, start });
    const placed = this.markers.at(start, this.slack);
    const isDraggable = placed?.marker.draggable;
    // where a swipe pans the map, a finger would move markers without meaning to
    if (isDraggable && (this.isMouse || !this.canPan)) return this.pickUp(press, placed);
    if (this.isMouse || (placed && !isDraggable)) return;
    press.endLongPress = afterLongPress(() => {
      this.isClickSpent = true;
      if (!placed) {
        return this.listener.onMap('onMapLongClick', this.map.unproject([start.x, start.y]));
      }
      if (!this.markers.has(placed)) return;
      this.pickUp(press, placed);
      this.shift(press.held!, 0, -LIFT);
    }, LONG_PRESS);
  }

  private pickUp(press: Press, placed: Placed): void {
    press.held = { placed, origin: placed.position };
    this.canvas.setPointerCapture(press.pointerId);
    this.updateHandlers();
  }

  /** Moves the held marker by so many pixels from its position before. */
  private shift({ placed, origin }: Held, across: number, down: number): void {
    const { x, y } = this.map.project(origin);
    const { lat, lng } = this.map.unproject([x + across, y + down]);
    this.markers.drag(placed, { lat, lng });
  }

  private move(event: PointerEvent): void {
    const { press, map } = this;
    const spot = this.spotOf(event);
    if (!event.buttons && event.pointerType === 'mouse' && !map.isMoving()) {
      this.canvas.style.cursor = this.markers.hasTarget(spot, SLACK.mouse) ? 'pointer' : '';
    }
    if (press?.pointerId !== event.pointerId) return;
    const [across, down] = [spot.x - press.start.x, spot.y - press.start.y];
    if (!press.isDragging && Math.hypot(across, down) <= this.slack) return;
    press.endLongPress?.();
    if (!press.held) return;

    const { placed } = press.held;
    if (!this.markers.has(placed)) return this.release(false);
    if (!press.isDragging) this.listener.onMarker('onMarkerDragStart', placed);
    press.isDragging = this.isClickSpent = true;
    // The marker keeps its distance to the pointer instead of jumping under it.
    this.shift(press.held, across, down);
    this.listener.onMarker('onMarkerDrag', placed);
  }

  /** Ends a press. A drag that was interrupted, such as by a phone call, puts the marker back. */
  private release(isFinished: boolean): void {
    const { press } = this;
    this.press = undefined;
    press?.endLongPress?.();
    this.updateHandlers();
    if (!press?.held) return;
    const { placed, origin } = press.held;
    if (!isFinished || !press.isDragging) this.markers.drag(placed, origin);
    this.markers.drop();
    if (!press.isDragging || !this.markers.has(placed)) return;
    this.listener.onMarker(isFinished ? 'onMarkerDragEnd' : 'onMarkerDrag', placed);
  }

  /** Handles the enter key: it taps the middle of the map, which the arrow keys move. */
  private key(event: KeyboardEvent): void {
    if (event.key !== 'Enter' || event.repeat) return;
    event.preventDefault();
    this.tap(this.map.project(this.map.getCenter()));
  }

  private tap(spot: Spot): void {
    if (!this.isEnabled || this.markers.openClusterAt(spot, this.slack)) return;
    const placed = this.markers.at(spot, this.slack);
    if (placed) this.listener.onMarker('onMarkerClick', placed);
    else this.listener.onMap('onMapClick', this.map.unproject([spot.x, spot.y]));
  }

  private updateHandlers(): void {
    const { map } = this;
    const isFree = this.isEnabled && !this.press?.held;
    const toggle = (handler: Handler, isOn: boolean) =>
      handler.isEnabled() === isOn || (isOn ? handler.enable() : handler.disable());
    toggle(map.dragPan, isFree && this.canPan);
    toggle(map.doubleClickZoom, isFree && this.canPan);
    toggle(map.touchZoomRotate, isFree);
    toggle(map.scrollZoom, isFree);
    toggle(map.keyboard, isFree);
  }

  private spotOf({ clientX, clientY }: PointerEvent): Spot {
    const { left, top } = this.canvas.getBoundingClientRect();
    return { x: clientX - left, y: clientY - top };
  }

  // Part of the class's interface, not used by the app's screens.

  setEnabled(isEnabled: boolean): void {
    this.isEnabled = isEnabled;
    this.release(false);
  }
}

interface Handler {
  isEnabled(): boolean;
  enable(): void;
  disable(): void;
}
