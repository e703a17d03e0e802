export type CssProperty = [name: string, value: string | number];

/** Sets CSS custom properties once the current task is over, on the element or on the first match inside it. */
export function setCssProperties(options: {
  element: HTMLElement;
  properties: CssProperty | CssProperty[];
  selector?: string;
}): void {
  const { element, properties, selector } = options;
  const pairs = (Array.isArray(properties[0]) ? properties : [properties]) as CssProperty[];
  queueMicrotask(() => {
    const target = selector ? element.querySelector<HTMLElement>(selector) : element;
    pairs.forEach(([name, value]) => target?.style.setProperty(name, String(value)));
  });
}

// Part of this file's interface, not used by the app's screens.

/** Reads the CSS custom property that applies to the element, or to the first match inside it. */
export function getCssVariable(
  name: string,
  element: Element = document.documentElement,
  selector = '',
): string {
  const target = (selector && element.querySelector(selector)) || element;
  return getComputedStyle(target).getPropertyValue(name);
}

const INSETS = { top: '--sat', right: '--sar', bottom: '--sab', left: '--sal' };

/** Pixels that the phone's own bars and rounded corners take from a side of the screen. */
export async function getSafeAreaInset(side: keyof typeof INSETS): Promise<number> {
  await new Promise((resolve) => setTimeout(resolve, 100));
  return parseInt(getCssVariable(INSETS[side]), 10) || 0;
}
