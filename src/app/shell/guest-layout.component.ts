import { Component, inject } from '@angular/core';
import { RouterOutlet } from '@angular/router';
import { FrameService } from '../core/frame.service';

/** The layout of the sign-in screens, which has no menus. */
@Component({
  selector: 'guest',
  imports: [RouterOutlet],
  template: `<router-outlet />`,
})
export class GuestLayoutComponent {
  constructor() {
    inject(FrameService).allow_back.set(false);
  }
}
