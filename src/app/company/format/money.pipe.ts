import { inject, Pipe, PipeTransform } from '@angular/core';
import { formatCurrency } from '../../core/money';
import { ConfigService } from '../config.service';
import { inOrder } from '../../core/language/language';
import { memoizedTransform } from '../../core/memoized-transform';

/** Formats an amount as the company writes it, with its currency on the same side in Arabic too. */
@Pipe({ name: 'money', pure: false })
export class MoneyPipe implements PipeTransform {
  private readonly config = inject(ConfigService);

  readonly transform = memoizedTransform(
    (amount: number | string | null | undefined, decimals?: number, floor?: boolean) => {
      const text = formatCurrency(this.config.currency(), amount, decimals, floor);
      return inOrder(text, this.config.lang());
    },
  );

  /** An amount for a sentence, which stays in one line. */
  inText(amount: number | null | undefined): string {
    return this.transform(amount).replaceAll(' ', '\u00a0');
  }
}
