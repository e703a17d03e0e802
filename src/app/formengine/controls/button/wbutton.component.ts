import { Component, computed, input } from '@angular/core';
import { IconComponent } from '../../../core/ui/icon.component';
import { removeSpace } from '../../../core/value-checks';
import { readFlag } from '../../form-rules';
import type { Flag } from '../../form.model';
import { WButtonType } from './button-type';

/** Submits the form around it, unless it has a `click` of its own. */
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
  /** Gives the id. It is what a screen reader calls an icon button; without `onlyiconText` it names the icon too. */
  readonly label = input<string>();
  /** A function is asked again when a signal in it changes. */
  readonly disabled = input<Flag | undefined>(false);
  readonly onlyicon = input(false);
  /** The name of the icon. */
  readonly onlyiconText = input('');
  readonly linkview = input(false);
  readonly disableSubmit = input(false);
  readonly click = input<() => unknown>();
  /** More classes, such as `_busy` or `_glove`. */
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
}
