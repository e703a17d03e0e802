/** How a company writes its amounts. */
export interface Currency {
  /** With "{currency}" and "{amount}". */
  template: string;
  symbol: string;
  /** Between thousands; the decimal mark is always a point. */
  separator: string;
}

/**
 * An amount as the company writes it. Only numbers are rounded down by `floor`, not texts. What rounds to zero has no
 * sign, and what can't be read is a plain 0.
 */
export function formatCurrency(
  currency: Currency,
  amount: number | string | null | undefined,
  decimals = 2,
  floor = false,
): string {
  if (floor && typeof amount === 'number') amount = Math.floor(amount) || 0;
  const value = Number(amount || 0);
  const digits = Number.isFinite(value) ? Math.abs(value).toFixed(decimals) : '0';
  const isNegative = value < 0 && Number(digits) > 0;
  const [whole, ...fraction] = digits.split('.');
  const thousands = whole.replace(/\B(?=(\d{3})+$)/g, () => currency.separator);
  const text = currency.template
    .replace('{currency}', () => currency.symbol)
    .replace('{amount}', () => [thousands, ...fraction].join('.'));
  return isNegative ? `- ${text}` : text;
}
