import type { TaxModel } from '../../company/configuration.model';

type Tax = Pick<TaxModel, 'name' | 'value'> & { title?: string };

/** Title of a tax, such as "GST (5%)". */
export const createTaxTitle = ({ name, value, title }: Tax) => title || `${name} (${+value}%)`;

export const getTaxesTitles = (taxes: readonly Tax[]) => taxes.map(createTaxTitle);

/** Reads a tax from its title; null if the text isn't a title. */
export function getTaxNameValueFromTitle(title: string): TaxModel | null {
  const [, name, value] = /^(.*?)\s*\((\d+(?:\.\d+)?)%\)$/.exec(title) ?? [];
  return value ? { name, value: Number(value), title } : null;
}
