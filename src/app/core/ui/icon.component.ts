import { Component, input } from '@angular/core';

/** A drawing of the sprite that index.html puts into the page, by its name there without "icon-". */
@Component({
  selector: 'app-icon',
  host: { class: 'icon', '[class._turn]': 'turn()', 'aria-hidden': 'true' },
  template: `<svg><use [attr.href]="'#icon-' + name()" /></svg>`,
})
export class IconComponent {
  readonly name = input.required<string>();
  /** An arrow that points along the text: it turns with the reading direction. */
  readonly turn = input(false);
}
