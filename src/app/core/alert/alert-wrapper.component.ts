import { Component } from '@angular/core';

/** The column at the foot of the screen where alerts appear, the newest lowest. */
@Component({
  selector: 'app-alert-wrapper',
  template: `<div
    id="bottomCenter"
    class="qix-alert-wrapper qix-alert-wrapper-bottomCenter"
    aria-live="polite"
  ></div>`,
})
export class AlertWrapperComponent {}
