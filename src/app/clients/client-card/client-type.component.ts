/*
 * Shows the first letter of the translated name of a client's type as a badge, with the whole name
 * as tooltip and accessible label.
 */
import { Component, computed, input, ViewEncapsulation } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

const NAMES = ['', 'x.residential', 'x.commercial', 'x.municipal'];

/** A badge with the initial of a client's type. */
@Component({
  selector: 'client-type',
  imports: [TranslatePipe],
  template: `
    @if (name(); as name) {
      @let text = name | translate;
      <span class="client-type" role="img" [attr.aria-label]="text" [title]="text">
        {{ text[0] }}
      </span>
    }
  `,
  styles: `
    .client-type {
      display: grid;
      place-items: center;
      flex: none;
      width: 1.75rem;
      height: 1.75rem;
      border-radius: var(--r-mark);
      background: var(--sunken);
      font-size: var(--small);
      font-weight: var(--bold);
    }
  `,
  encapsulation: ViewEncapsulation.None,
})
export class ClientTypeComponent {
  readonly type = input<number>();

  /**
   * A missing type counts as 0, and a number beyond the list gives undefined: neither draws a
   * badge.
   */
  protected readonly name = computed(() => NAMES[this.type() ?? 0]);
}
