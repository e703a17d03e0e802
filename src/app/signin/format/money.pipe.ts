import { inject, Pipe, PipeTransform } from '@angular/core';
import { formatCurrency } from '../../core/money';
import { ConfigService } from '../config.service';
import { memoizedTransform } from '../../core/memoized-transform';

/** An amount as the company writes it. */
@Pipe({ name: 'money', pure: false })
export class MoneyPipe implements PipeTransform {
  private readonly config = inject(ConfigService);

  readonly transform = memoizedTransform(
    (amount: number | string | null | undefined, decimals?: number, floor?: boolean) =>
      formatCurrency(this.config.currency(), amount, decimals, floor),
  );
}
