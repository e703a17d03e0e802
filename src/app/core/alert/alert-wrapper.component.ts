import { Component } from '@angular/core';
import { alertPositions } from './alert.model';

/** The seven places where alerts appear, in each the newest lowest. */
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
}
