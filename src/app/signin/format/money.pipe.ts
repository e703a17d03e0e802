import { inject, Pipe, PipeTransform } from '@angular/core';
import { formatCurrency } from '../../core/money';
import { ConfigService } from '../config.service';
import { memoizedTransform } from '../../core/memoized-transform';

/** Marks that keep a text from left to right within one that runs from right to left. */
const [START, END] = ['\u2066', '\u2069'];

/** An amount as the company writes it, with its currency on the same side in Arabic too. */
@Pipe({ name: 'money', pure: false })
export class MoneyPipe implements PipeTransform {
  private readonly config = inject(ConfigService);

  readonly transform = memoizedTransform(
    (amount: number | string | null | undefined, decimals?: number, floor?: boolean) => {
      const text = formatCurrency(this.config.currency(), amount, decimals, floor);
      return this.config.lang() === 'ar' ? START + text + END : text;
    },
  );
}
