import type { TaxModel } from '../../../company/configuration.model';

type Tax = Partial<TaxModel>;

/** The tax to show for a record. One without a name or a number stands for the company's default tax. */
export function shownTax(tax: Tax | undefined, byDefault: Tax | null): Tax | undefined {
  const { name, value, title } = tax ?? {};
  if (!name || typeof value !== 'number') return byDefault ?? undefined;
  return { name, value, title: title || `${name} (${value}%)` };
}

/** The taxes to choose from: the company's, and last the record's own if it isn't among them. */
export function offeredTaxes(company: TaxModel[], own: Tax | undefined): Tax[] {
  if (!own || company.some(({ title }) => title === own.title)) return company;
  return [...company, { ...own, rate: 1 + own.value! / 100 }];
}
