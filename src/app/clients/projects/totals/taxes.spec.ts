/*
 * Checks which tax is shown for a record, and which ones are offered beside it.
 */
import { taxModel } from '../../../company/configuration';
import { offeredTaxes, shownTax } from './taxes';

const hst = taxModel('HST', 13, 1.13);
/**
 * Has no title, so shownTax must build one from name and value.
 */
const county = { name: 'County', value: 7.5 };

it.each([
  ['one with a title', hst, 'HST (13%)'],
  ['one without', county, 'County (7.5%)'],
  ['the default for a number that is a text', { name: 'PST', value: '7' as never }, 'HST (13%)'],
  ['the default for none', undefined, 'HST (13%)'],
])('shows %s', (_, tax, title) => {
  expect(shownTax(tax, hst)?.title).toBe(title);
});

it("offers a lead's own tax last, and none twice", () => {
  const own = shownTax(county, hst);
  // The rate is added only when the tax is offered: 1 + 7.5 / 100 = 1.075.
  expect(offeredTaxes([hst], own)).toEqual([hst, { ...own, rate: 1.075 }]);
  expect(offeredTaxes([hst], shownTax(hst, null))).toEqual([hst]);
});
