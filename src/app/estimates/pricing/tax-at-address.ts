import type { TranslateService } from '@ngx-translate/core';
import { leftToRight } from '../../core/text';
import { ColonPipe } from '../../core/ui/colon.pipe';
import { taxModel } from '../../company/configuration';
import type { TaxModel } from '../../company/configuration.model';
import type { SavedTax } from './shared-sums.service';

/** Names an estimate's tax, and below it the one that applies `now` at the lead's address. */
export function taxAtAddress(
  { name, value, rate }: SavedTax,
  now: TaxModel,
  translate: TranslateService,
): string {
  const { title } = taxModel(name ?? '', value, rate);
  const label = new ColonPipe().transform(translate.instant('c.tax'));
  return `${label} ${leftToRight(title)}\n${translate.instant('a.atPresentAddress')} ${leftToRight(now.title)}`;
}
