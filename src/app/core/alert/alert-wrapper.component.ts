/*
 * Draws one empty container per alert position and, until it is destroyed, has its host and the
 * `bottomCenter` column kept clear of what would cover them.
 */
import { afterNextRender, Component, DestroyRef, ElementRef, inject } from '@angular/core';
import { keepAboveKeyboard } from '../ui/above-keyboard';
import { alertPositions } from './alert.model';
import { keepAboveFooters } from './above-footers';

/** Containers for alerts at seven places of the screen. In each, the newest alert is lowest. */
@Component({
  selector: 'app-alert-wrapper',
  host: { class: 'qix-alerts', 'aria-live': 'polite' },
  template: `
    @for (position of positions; track position) {
      <div [id]="position" class="qix-alert-wrapper qix-alert-wrapper-{{ position }}"></div>
    }
  `,
})
export class AlertWrapperComponent {
  protected readonly positions = Object.values(alertPositions);

  constructor() {
    const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    const destroyRef = inject(DestroyRef);
    destroyRef.onDestroy(keepAboveKeyboard(host));
    // The containers come from the template, so `#bottomCenter` can't be found before the first
    // rendering; in the constructor itself the query would give null.
    afterNextRender(() =>
      destroyRef.onDestroy(keepAboveFooters(host.querySelector<HTMLElement>('#bottomCenter')!)),
    );
  }
}
