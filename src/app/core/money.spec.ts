/*
 * Checks both directions of money text: the first table formats amounts through a currency's
 * template, the second reads amounts back from differently written texts. Each row runs as its own
 * test.
 */
import { formatCurrency, parseAmount } from './money';

const dollars = { template: '{currency} {amount}', separator: ',', symbol: '$' };
const euros = { template: '{amount} {currency}', separator: '.', symbol: '€' };

// Flooring applies to numbers, not texts: 12.7 gives 12, '12.7' is rounded to 13, and -12.7 goes
// down to -13. The symbol '$&' must come out literally, although String.replace treats it as a
// pattern in a replacement string.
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

// Three digits after a single mark are ambiguous: '1.234' is 1234 only if the separator is a
// point, while '0,125' stays a fraction because no thousands group starts with zero.
it.each([
  ['$1,234.50', ',', 1234.5],
  ['1 234,50', ',', 1234.5],
  ['1\u202f234\u202f567,5 €', ',', 1234567.5],
  ['1.234,50 €', ',', 1234.5],
  ["CHF 1'234.50", ',', 1234.5],
  ['1,234', ',', 1234],
  ['1.234', ',', 1.234],
  ['1.234', '.', 1234],
  ['1.234.567', ',', 1234567],
  ['123.456.50 €', '.', 123456.5],
  ['0,125', ',', 0.125],
  ['1,234.567', ',', 1234.567],
  ['12,5', ',', 12.5],
  ['$.50', ',', 0.5],
  ['kr.50', ',', 50],
  ['١٬٢٣٤٫٥٠ د.إ', ',', 1234.5],
  ['Total: $80.00, due in 30 days', ',', 80],
  ['$ 12.', ',', 12],
  ['$ ', ',', null],
])('reads %s, with "%s" between thousands, as %s', (text, separator, amount) =>
  expect(parseAmount(text, separator)).toBe(amount),
);
