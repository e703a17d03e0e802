import type { TaxModel } from '../../../signin/configuration.model';

type Tax = Partial<TaxModel>;

/** A record without a name or a number shows the company's default tax. */
export function shownTax(tax: Tax | undefined, byDefault: Tax | null): Tax | undefined {
  const { name, value, title } = tax ?? {};
  if (!name || typeof value !== 'number') return byDefault ?? undefined;
  return { name, value, title: title || `${name} (${value}%)` };
}

/** The company's taxes, and last a lead's own that isn't among them. */
export function offeredTaxes(company: TaxModel[], own: Tax | undefined): Tax[] {
  if (!own || company.some(({ title }) => title === own.title)) return company;
  return [...company, { ...own, rate: 1 + own.value! / 100 }];
}
