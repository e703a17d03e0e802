import { formatCurrency } from './money';

const dollars = { template: '{currency} {amount}', separator: ',', symbol: '$' };
const euros = { template: '{amount} {currency}', separator: '.', symbol: '€' };

it.each([
  [dollars, 1234567.891, 2, false, '$ 1,234,567.89'],
  [dollars, '1234.5', 2, false, '$ 1,234.50'],
  [dollars, undefined, 2, false, '$ 0.00'],
  [dollars, 'abc', 2, false, '$ 0'],
  [dollars, NaN, 0, true, '$ 0'],
  [dollars, 1.005, 2, false, '$ 1.00'],
  [dollars, 0.125, 2, false, '$ 0.13'],
  [dollars, 12.7, 0, true, '$ 12'],
  [dollars, '12.7', 0, true, '$ 13'],
  [dollars, -12.7, 0, true, '- $ 13'],
  [dollars, -1234.5, 2, false, '- $ 1,234.50'],
  [dollars, -0.001, 2, false, '$ 0.00'],
  [euros, -5, 2, false, '- 5.00 €'],
  [euros, 123456.5, 2, false, '123.456.50 €'],
  [{ ...dollars, symbol: '$&' }, 5, 2, false, '$& 5.00'],
])(
  'writes by %o: %s with %s decimals, rounded down: %s',
  (currency, amount, decimals, floor, text) =>
    expect(formatCurrency(currency, amount, decimals, floor)).toBe(text),
);
