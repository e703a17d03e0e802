import { Component, computed, input } from '@angular/core';
import { IconComponent } from '../../../core/ui/icon.component';
import { removeSpace } from '../../../core/value-checks';
import { readFlag } from '../../form-rules';
import type { Flag } from '../../form.model';
import { WButtonType } from './button-type';

/** A button that submits the form around it, unless it has a `click` function. */
@Component({
  selector: 'wbutton',
  imports: [IconComponent],
  template: `
    <button
      [class]="classes()"
      [id]="id()"
      [type]="click() || disableSubmit() ? 'button' : 'submit'"
      [disabled]="readFlag(disabled())"
      [attr.aria-label]="onlyicon() ? label() : null"
      (click)="click()?.()"
    >
      @if (onlyicon()) {
        <app-icon [name]="icon()" />
      }
      <ng-content />
    </button>
  `,
})
export class WButtonComponent {
  readonly type = input<string | undefined>(WButtonType.PRIMARY);
  /**
   * The button's text, which also determines its id. For an icon button it is the accessible name, and without
   * `onlyiconText` also the icon's name.
   */
  readonly label = input<string>();
  /** Whether the button is disabled. A function is called again when a signal in it changes. */
  readonly disabled = input<Flag | undefined>(false);
  readonly onlyicon = input(false);
  /** Name of the icon in an icon button. */
  readonly onlyiconText = input('');
  readonly linkview = input(false);
  readonly click = input<() => unknown>();
  /** Additional CSS classes, such as `_busy` or `_glove`. */
  readonly wClass = input<string | undefined>('');

  protected readonly readFlag = readFlag;
  protected readonly id = computed(() => 'wButton_' + removeSpace(this.label()));
  protected readonly icon = computed(
    () => this.onlyiconText() || (this.label() ?? '').replace(/^icon-/, ''),
  );
  protected readonly classes = computed(() => {
    const shape = this.linkview() ? 'link-btn' : this.onlyicon() ? 'ibtn' : 'btn';
    const look = Object.values(WButtonType).find((type) => type === this.type());
    return [shape, look && `_${look}`, this.wClass()].filter(Boolean).join(' ');
  });

  // Part of the component's interface, not used by the app's screens.

  readonly disableSubmit = input(false);
}
