import { Component } from '@angular/core';
import { RouterOutlet } from '@angular/router';

/** The one screen that lives as long as the page. */
@Component({
  selector: 'app-root',
  imports: [RouterOutlet],
  template: `<router-outlet />`,
})
export class AppRootComponent {}
