import type { TranslateService } from '@ngx-translate/core';
import { leftToRight } from '../../core/text';
import { ColonPipe } from '../../core/ui/colon.pipe';
import { taxModel } from '../../company/configuration';
import type { TaxModel } from '../../company/configuration.model';
import type { SavedTax } from './shared-sums.service';

/** Names an estimate's tax. */
export const taxInWords = (title: string, translate: TranslateService): string =>
  `${new ColonPipe().transform(translate.instant('c.tax'))} ${leftToRight(title)}`;

/** Names an estimate's tax, and below it the one that applies `now` at the lead's address. */
export function taxAtAddress(
  { name, value, rate }: SavedTax,
  now: TaxModel,
  translate: TranslateService,
): string {
  const { title } = taxModel(name ?? '', value, rate);
  return `${taxInWords(title, translate)}\n${translate.instant('a.atPresentAddress')} ${leftToRight(now.title)}`;
}
