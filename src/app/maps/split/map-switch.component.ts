/*
 * Flips one flag on a click and derives icon, colour and pressed state from it, so the button
 * keeps no state of its own that could disagree with the map.
 */
import { Component, input, model } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../core/ui/icon.component';

/** Button that hides the map of a `list-with-map`, and shows it again. */
@Component({
  selector: 'map-switch',
  imports: [IconComponent, TranslatePipe],
  template: `
    <button
      type="button"
      class="ibtn"
      [id]="buttonId()"
      [class._danger]="hidesMap()"
      [disabled]="disabled()"
      [attr.aria-label]="'x.map' | translate"
      [attr.aria-pressed]="!hidesMap()"
      (click)="hidesMap.set(!hidesMap())"
    >
      <app-icon [name]="hidesMap() ? 'map-off' : 'map'" />
    </button>
  `,
})
export class MapSwitchComponent {
  readonly buttonId = input.required<string>();
  /**
   * Pressed means that the map is shown, the opposite of this value.
   */
  readonly hidesMap = model.required<boolean>();
  readonly disabled = input(false);
}
