import { latinDigits } from './text';

/** How a company writes its amounts. */
export interface Currency {
  /** Pattern of an amount, with "{currency}" and "{amount}". */
  template: string;
  symbol: string;
  /** Sign between thousands; the decimal mark is always a point. */
  separator: string;
}

/** Largest amount that a field takes or a price is computed to: beyond it, cents are no longer exact. */
export const LARGEST_AMOUNT = 999_999_999_999.99;

/** Rounds an amount to cents. Half a cent goes up, also where the binary fraction lies just below it (1.005). */
export const cents = (amount: number) => Math.round(Number((amount * 100).toPrecision(15))) / 100;

/**
 * Keeps an Arabic currency sign apart from the digits after it, which would otherwise be shown as "250.50 1" for
 * 1 250.50.
 */
export const currencySign = (symbol: string): string =>
  /^[\p{Script=Arabic}\p{Script=Hebrew}]/u.test(symbol) ? `\u2068${symbol}\u2069` : symbol;

/**
 * Formats an amount as the company writes it. Only numbers are rounded down by `floor`, not texts. What rounds to zero
 * has no sign, and what can't be read is a plain 0.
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
    .replace('{currency}', () => currencySign(currency.symbol))
    .replace('{amount}', () => [thousands, ...fraction].join('.'));
  return isNegative ? `- ${text}` : text;
}

/**
 * Reads the first amount in a text, however it is written: "$1,234.50", "1 234,50", "1.234,50 €". Its sign isn't read.
 * Only "1.234" can be either, and there the company's `separator` decides.
 */
export function parseAmount(text: string, separator = ','): number | null {
  const plain = latinDigits(text).replace(/٬/g, ' ').replace(/٫/g, '.');
  // the point of "kr.5" belongs to the word
  const [found] = /(?:\d|(?:^|[^\p{L}\d])[.,]\d)(?:[\d.,'’]|\s(?=\d{3}))*/u.exec(plain) ?? [];
  if (!found) return null;
  const number = found.replace(/[^\d.,]/g, '').replace(/[.,]+$/, '');
  const [, whole = number, mark, fraction = ''] = /^(.*)([.,])(\d+)$/.exec(number) ?? [];
  const partsThousands =
    fraction.length === 3 &&
    (whole.includes(mark) ||
      (/^[1-9]\d{0,2}$/.test(whole) && (mark === ',' || mark === separator)));
  return Number(whole.replace(/\D/g, '') + (partsThousands ? '' : '.') + fraction);
}
