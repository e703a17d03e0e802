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
 * Whom something is sent to: those chosen, a line to type more into, and the client's own to pick from. What stands
 * inside it goes into that line; a template among it draws one recipient.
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
  /** Changed in place: screens send the list that they have handed in. */
  readonly chosen = input.required<string[]>();
  readonly known = input.required<readonly string[]>();
  readonly knownTitle = input.required<string>();
  /** Equal for two ways of writing the same recipient. */
  readonly identity = input.required<(recipient: string) => string>();
  /** Of the elements; in a row its position follows. */
  readonly ids = input.required<Record<'remove' | 'toggle' | 'known' | 'added', string>>();

  readonly changed = output<string[]>();
  readonly picked = output<string>();
  readonly removed = output<void>();

  protected readonly view = contentChild.required(TemplateRef);
  protected readonly isOpen = signal(false);
  private readonly edits = signal(0);

  /** Gives back those that were there already. */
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
