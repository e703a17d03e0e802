import { afterNextRender, DestroyRef, Directive, ElementRef, inject, output } from '@angular/core';

/**
 * Stands behind the last row that is drawn, and emits when that is less than a screen away, so that more rows are
 * drawn.
 */
@Directive({ selector: '[appNearEnd]' })
export class NearEndDirective {
  private readonly host: HTMLElement = inject(ElementRef).nativeElement;

  readonly appNearEnd = output();

  constructor() {
    const destroyRef = inject(DestroyRef);
    afterNextRender(() => {
      const view = new IntersectionObserver(
        (entries) => {
          if (!entries.at(-1)!.isIntersecting) return;
          this.appNearEnd.emit();
          // an observer tells of changes, and the end may still be near
          view.unobserve(this.host);
          view.observe(this.host);
        },
        { root: this.host.closest('.scroll-box'), rootMargin: '0px 0px 100%' },
      );
      view.observe(this.host);
      destroyRef.onDestroy(() => view.disconnect());
    });
  }
}
