export interface Point {
  readonly x: number;
  readonly y: number;
}

/** Zoom of an element, which is scaled about its top left corner and then moved, in pixels. */
export interface ZoomStyleValues {
  readonly scale: number;
  readonly translateX: number;
  readonly translateY: number;
}

export const NO_ZOOM: ZoomStyleValues = Object.freeze({ scale: 1, translateX: 0, translateY: 0 });

/** Layout along one axis: where the element starts in its container without zoom, and the sizes of both. */
export interface AxisLayout {
  offset: number;
  size: number;
  container: number;
}

export interface Layout {
  x: AxisLayout;
  y: AxisLayout;
}

export const clamp = (value: number, min: number, max: number) =>
  Math.max(min, Math.min(max, value));

export const distanceBetween = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y);

export const midPoint = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });

export const pointOf = (pointer: { clientX: number; clientY: number }): Point => ({
  x: pointer.clientX,
  y: pointer.clientY,
});

/** Changes the scale, and moves what lies at `from` to `to`. Both points are measured from the container's corner. */
export function zoomAbout(
  zoom: ZoomStyleValues,
  layout: Layout,
  scale: number,
  from: Point,
  to = from,
): ZoomStyleValues {
  const translate = (axis: 'x' | 'y', before: number) => {
    const { offset } = layout[axis];
    return to[axis] - offset - ((from[axis] - offset - before) * scale) / zoom.scale;
  };
  return {
    scale,
    translateX: translate('x', zoom.translateX),
    translateY: translate('y', zoom.translateY),
  };
}

/**
 * Limits a zoom so that no gap appears at the container's edges. Along an axis on which the element doesn't overflow it
 * can't be panned.
 */
export function restrictToContainerEdges(zoom: ZoomStyleValues, layout: Layout): ZoomStyleValues {
  if (zoom.scale === 1) return NO_ZOOM;
  const restrict = ({ offset, size, container }: AxisLayout, translate: number) => {
    const zoomed = size * zoom.scale;
    const start =
      zoomed > container
        ? clamp(offset + translate, container - zoomed, 0)
        : clamp(offset + (size - zoomed) / 2, 0, container - zoomed);
    return start - offset;
  };
  return {
    scale: zoom.scale,
    translateX: restrict(layout.x, zoom.translateX),
    translateY: restrict(layout.y, zoom.translateY),
  };
}

/**
 * Zoom factor of a wheel event. A notch of a mouse wheel is one whole step. A touchpad sends many small events, each a
 * fraction of a step.
 */
export function wheelFactor(wheel: Pick<WheelEvent, 'deltaY' | 'deltaMode' | 'ctrlKey'>): number {
  // browsers report a pinch on a touchpad as a wheel event with the control key
  const wholeStep = wheel.deltaMode ? 1 : wheel.ctrlKey ? 10 : 50;
  return (wheel.deltaY > 0 ? 0.9 : 1.1) ** Math.min(1, Math.abs(wheel.deltaY) / wholeStep);
}

/** Zoom factors of the keys. "0" goes back to the smallest scale. */
export const ZOOM_KEYS: Partial<Record<string, number>> = {
  '+': 1.5,
  '=': 1.5,
  '-': 1 / 1.5,
  0: 0,
};

/** Whether a key press is meant for a shortcut of `element`, and not for a field, the browser or another dialog. */
export function isShortcutFor(element: Element, event: KeyboardEvent): boolean {
  const target = event.target as Element;
  if (event.ctrlKey || event.metaKey || event.altKey || element.closest('[inert]')) return false;
  if (target.closest('input, textarea, select, [contenteditable]')) return false;
  return target.closest('dialog, [role=dialog], [role=alertdialog]')?.contains(element) ?? true;
}
