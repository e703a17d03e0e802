import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  contentChild,
  input,
  output,
  signal,
  TemplateRef,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../../core/ui/icon.component';

/**
 * Edits a list of recipients: the chosen ones, a field to type more, and the client's own to pick from. Projected
 * content is placed in that field; a projected template renders a recipient.
 */
@Component({
  selector: 'app-recipients',
  imports: [IconComponent, NgTemplateOutlet, TranslatePipe],
  host: {
    class: 'form-label recipients',
    role: 'group',
    '[class.is-req]': 'required()',
    '[attr.aria-label]': 'label()',
  },
  templateUrl: './recipients.component.html',
  styleUrl: './recipients.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class RecipientsComponent {
  readonly label = input.required<string>();
  readonly required = input(false);
  readonly icon = input.required<string>();
  /** The chosen recipients. The list is changed in place, as screens send the list that they have passed. */
  readonly chosen = input.required<string[]>();
  readonly known = input.required<readonly string[]>();
  readonly knownTitle = input.required<string>();
  /** Returns a key that is equal for different spellings of the same recipient. */
  readonly identity = input.required<(recipient: string) => string>();
  /** Ids of the elements. In a list, the position is appended. */
  readonly ids = input.required<Record<'remove' | 'toggle' | 'known' | 'added', string>>();

  readonly changed = output<string[]>();
  readonly picked = output<string>();
  readonly removed = output<void>();

  protected readonly view = contentChild.required(TemplateRef);
  protected readonly isOpen = signal(false);
  private readonly edits = signal(0);

  /** Adds recipients, and returns those that were in the list already. */
  add(recipients: string[]): string[] {
    const repeated: string[] = [];
    for (const one of recipients) (this.has(one) ? repeated : this.chosen()).push(one);
    if (repeated.length < recipients.length) this.report();
    return repeated;
  }

  closeKnown(): void {
    this.isOpen.set(false);
  }

  protected rows(): string[] {
    this.edits();
    return this.chosen();
  }

  protected has(recipient: string): boolean {
    const identity = this.identity();
    return this.rows().some((other) => identity(other) === identity(recipient));
  }

  protected remove(index: number, event: MouseEvent): void {
    // the next row has moved under the second tap of a double tap
    if (event.detail > 1) return;
    this.chosen().splice(index, 1);
    this.report();
    this.removed.emit();
  }

  private report(): void {
    this.edits.update((count) => count + 1);
    this.changed.emit([...this.chosen()]);
  }
}
