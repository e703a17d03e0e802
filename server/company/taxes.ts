/** Sales taxes of the provinces and states. */
import { forEverybody } from '../core/access.ts';
import { type Domain, text } from '../core/domain.ts';
import { numberOf } from '../core/fields.ts';
import type { Tax } from './records.ts';

export const tax = (name: string, value: number): Tax => ({ name, value, rate: 1 + value / 100 });

export const taxTitle = ({ name, value }: Tax): string => `${name} (${value}%)`;

/** Reads a tax from a request; null without a name or a value. */
export function sentTax(name: unknown, value: unknown): Tax | null {
  return text(name) || numberOf(value) ? tax(text(name), numberOf(value)) : null;
}

/** Sales taxes of Canada, and of the states across the border as far as a crew may drive. */
const places: [code: string, name: string, tax: Tax][] = [
  ['AB', 'Alberta', tax('GST', 5)],
  ['BC', 'British Columbia', tax('GST + PST', 12)],
  ['MB', 'Manitoba', tax('GST + PST', 12)],
  ['NB', 'New Brunswick', tax('HST', 15)],
  ['NL', 'Newfoundland and Labrador', tax('HST', 15)],
  ['NS', 'Nova Scotia', tax('HST', 14)],
  ['NT', 'Northwest Territories', tax('GST', 5)],
  ['NU', 'Nunavut', tax('GST', 5)],
  ['ON', 'Ontario', tax('HST', 13)],
  ['PE', 'Prince Edward Island', tax('HST', 15)],
  ['QC', 'Quebec', tax('GST + QST', 14.975)],
  ['SK', 'Saskatchewan', tax('GST + PST', 11)],
  ['YT', 'Yukon', tax('GST', 5)],
  ['MI', 'Michigan', tax('Sales tax', 6)],
  ['MN', 'Minnesota', tax('Sales tax', 6.875)],
  ['NY', 'New York', tax('Sales tax', 4)],
  ['OH', 'Ohio', tax('Sales tax', 5.75)],
  ['PA', 'Pennsylvania', tax('Sales tax', 6)],
  ['VT', 'Vermont', tax('Sales tax', 6)],
];

/** Finds the tax of a province or state by its code or name. */
export function localTax(state: string): Tax | undefined {
  const plain = (name: string) => name.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase().trim();
  const asked = plain(state);
  return places.find(([code, name]) => plain(code) === asked || plain(name) === asked)?.[2];
}

export const taxesDomain: Domain = {
  calls: {
    'POST /clients/get_us_autotax': forEverybody(({ body }) => {
      const found = localTax(text(body.state));
      return found ? { estimatedTax: { ...found, text: taxTitle(found) } } : {};
    }),
  },
};
