import { Component, input } from '@angular/core';

/** An icon from the sprite in index.html, by its name there without "icon-". */
@Component({
  selector: 'app-icon',
  host: { class: 'icon', '[class._turn]': 'turn()', 'aria-hidden': 'true' },
  template: `<svg><use [attr.href]="'#icon-' + name()" /></svg>`,
})
export class IconComponent {
  readonly name = input.required<string>();
  /** Whether the icon points along the text, and is mirrored in right-to-left languages. */
  readonly turn = input(false);
}
