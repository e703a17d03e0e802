import { Component, inject } from '@angular/core';
import { RouterOutlet } from '@angular/router';
import { UxService } from '../signin/ux.service';

/** The frame of the sign-in screens: none. */
@Component({
  selector: 'guest',
  imports: [RouterOutlet],
  template: `<router-outlet />`,
})
export class GuestLayoutComponent {
  constructor() {
    inject(UxService).allow_back.set(false);
  }
}
