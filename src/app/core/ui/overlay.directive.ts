import { afterRenderEffect, Directive, ElementRef, inject, input, output } from '@angular/core';
import { closeOnBack } from '../platform/close-on-back';

/**
 * A layer above the screen: a veil and, with the role "dialog", what stands on it. While it is open the focus stays
 * inside, and the escape key and every way back close it; then the focus returns to where it was.
 */
@Directive({ selector: '[overlay]', host: { '(keydown.escape)': 'dismiss.emit()' } })
export class OverlayDirective {
  readonly overlay = input.required<boolean>();
  readonly dismiss = output<void>();

  constructor() {
    const host: HTMLElement = inject(ElementRef).nativeElement;
    closeOnBack(this.overlay, () => this.dismiss.emit());
    afterRenderEffect((onCleanup) => {
      if (!this.overlay()) return;
      const before = document.activeElement as HTMLElement | null;
      const outside = everythingBeside(host);
      outside.forEach((element) => (element.inert = true));
      host.querySelector<HTMLElement>('[role=dialog]')?.focus({ preventScroll: true });
      onCleanup(() => {
        outside.forEach((element) => (element.inert = false));
        before?.focus({ preventScroll: true });
      });
    });
  }
}

/**
 * Lists the elements of the app beside an element and its ancestors. Alerts are outside the app's own element, and can
 * always be answered.
 */
function everythingBeside(element: Element): HTMLElement[] {
  const parent = element.parentElement;
  if (!parent || element.localName === 'app-root') return [];
  const siblings = [...parent.children].filter((child) => child !== element) as HTMLElement[];
  return [...siblings, ...everythingBeside(parent)];
}
