import type { MaskitoOptions, MaskitoPreprocessor } from '@maskito/core';
import { maskitoCaretGuard, maskitoNumber } from '@maskito/kit';
import { formatCurrency, LARGEST_AMOUNT, parseAmount } from '../../../core/money';
import { latinDigits } from '../../../core/text';

/** The format of an amount in a field. */
export interface MoneyFormat {
  prefix: string;
  suffix: string;
  thousands: string;
  /** The thousands separator that users may type, if the field shows none. */
  typedThousands?: string;
  /** Whether it is a quantity, not money: it has up to eight decimals, and no trailing zeros. */
  isQuantity?: boolean;
  /** Maximum number of decimals. */
  decimals?: number;
  /** Maximum amount; a larger one is replaced by it while typing. */
  max?: number;
  /** Whether the amount may be negative, such as a markup. */
  isSigned?: boolean;
}

/** The thousands separator in a field. It is never a point, which is the decimal separator there. */
const separatorOf = ({ thousands }: MoneyFormat) => (thousands === '.' ? '\u00a0' : thousands);

const mostDecimals = ({ isQuantity, decimals = isQuantity ? 8 : 2 }: MoneyFormat) => decimals;

/**
 * Maximum number of decimals while the user types. A whole number takes them too, and is rounded: without its comma,
 * "7,9" would be 79.
 */
const typedDecimals = (format: MoneyFormat) => mostDecimals(format) || 2;

export function writeAmount(amount: number, format: MoneyFormat, decimals = 2): string {
  if (format.isSigned && amount < 0) return `-${writeAmount(-amount, format, decimals)}`;
  if (format.isQuantity) {
    const [, fraction = ''] = amount.toFixed(mostDecimals(format)).split('.');
    decimals = fraction.replace(/0+$/, '').length;
  }
  const currency = {
    template: '{currency}{amount}',
    symbol: format.prefix,
    separator: separatorOf(format),
  };
  return formatCurrency(currency, amount, decimals) + format.suffix;
}

/** Reads the amount from a field's text. */
export function readAmount(text: string, format: MoneyFormat): number | null {
  const number = text.replace(format.prefix, '').replace(format.suffix, '');
  const typed = parseAmount(number);
  const amount = typed && Number(typed.toFixed(mostDecimals(format)));
  return amount && format.isSigned && number.startsWith('-') ? -amount : amount;
}

export function moneyMask(format: MoneyFormat): MaskitoOptions {
  const { prefix, suffix } = format;
  const number = maskitoNumber({
    prefix,
    postfix: suffix,
    thousandSeparator: separatorOf(format),
    decimalSeparator: '.',
    decimalPseudoSeparators: [],
    maximumFractionDigits: typedDecimals(format),
    min: format.isSigned ? -LARGEST_AMOUNT : 0,
    minusSign: '-',
    negativePattern: 'minusFirst',
    max: format.max ?? LARGEST_AMOUNT,
  });
  // what is typed over a selected negative amount replaces its minus too
  const startOf = (text: string) => (text.startsWith('-') ? 0 : prefix.length);
  return {
    ...number,
    preprocessors: [readInsertion(format), ...number.preprocessors],
    plugins: [
      ...number.plugins,
      maskitoCaretGuard((text) => (text ? [startOf(text), text.length - suffix.length] : [0, 0])),
    ],
  };
}

/**
 * Interprets typed separators. Many keypads offer only a comma, so both comma and point start the decimals. If three
 * digits follow, it was a thousands separator: at once if the company uses that character, otherwise when another
 * separator follows. Pasted text is read as a whole.
 */
function readInsertion(format: MoneyFormat): MaskitoPreprocessor {
  const { prefix, suffix, typedThousands = format.thousands } = format;
  const separator = separatorOf(format);
  /** The decimal separator as the user typed it; the field shows a point. */
  let mark = '';
  /** The thousands separator: the company's, until the typed amount shows another one. */
  let thousands = typedThousands;
  /** Typed decimals for which the field has no room. */
  let lost = '';
  return ({ elementState, data }, action) => {
    const { value, selection } = elementState;
    const end = value.length - suffix.length;
    const isAtEnd = selection[0] === end;
    if (action !== 'insert' || !isAtEnd) lost = '';
    if (action !== 'insert') return { elementState, data };
    if (data.length > 1) {
      mark = '';
      const amount = parseAmount(data, format.thousands);
      // digits alone may be a piece of the amount, such as the keypad's "00"
      if (/^\d+$/.test(data)) return { elementState, data };
      const sign = format.isSigned && /^\s*[-−]/.test(data) ? '-' : '';
      return {
        elementState,
        data: amount === null ? '' : sign + String(+amount.toFixed(mostDecimals(format))),
      };
    }

    if (selection[0] <= prefix.length) [mark, thousands] = ['', typedThousands];
    const key = latinDigits(data);
    const isMark = /[.,٫،]/.test(key);
    const [, whole, fraction = ''] =
      /^(.*[1-9].*)\.(\d+)$/.exec(value.slice(prefix.length, end)) ?? [];
    const decimals = fraction + lost;
    const hasParted = isAtEnd && !!mark && !!whole;
    const mayPart = mark === thousands || !mostDecimals(format);
    const isThird = /\d/.test(key) && decimals.length === 2 && mayPart;
    if (hasParted && (isThird || (isMark && decimals.length === 3))) {
      thousands = mark;
      mark = isMark ? key : '';
      lost = '';
      const text = value.slice(0, prefix.length) + whole + separator + decimals;
      const caret = [text.length, text.length] as const;
      return {
        elementState: { value: text + suffix, selection: caret },
        data: isMark ? '.' : key,
      };
    }
    if (isMark) {
      mark = key === mark || !/\d\./.test(value) ? key : '';
      return { elementState, data: '.' };
    }
    if (hasParted && fraction.length >= typedDecimals(format)) lost += key;
    return { elementState, data: key };
  };
}
