import type { MaskitoOptions, MaskitoPreprocessor } from '@maskito/core';
import { maskitoCaretGuard, maskitoNumber } from '@maskito/kit';
import { formatCurrency, LARGEST_AMOUNT, parseAmount } from '../../../core/money';
import { latinDigits } from '../../../core/text';

/** What stands around and between the digits of an amount in a field. */
export interface MoneyFormat {
  prefix: string;
  suffix: string;
  thousands: string;
  /** Of a thing, not of money: up to eight decimals, and only those that it has. */
  isQuantity?: boolean;
  /** The most that it can have. */
  decimals?: number;
  /** A larger amount becomes this one while it is typed. */
  max?: number;
  /** May be below zero, such as a markup. */
  isSigned?: boolean;
}

/** The point is the decimal mark; in a field it can't part the thousands as well. */
const separatorOf = ({ thousands }: MoneyFormat) => (thousands === '.' ? '\u00a0' : thousands);

const mostDecimals = ({ isQuantity, decimals = isQuantity ? 8 : 2 }: MoneyFormat) => decimals;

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

/** The amount in a field's text. */
export function readAmount(text: string, { prefix, suffix, isSigned }: MoneyFormat): number | null {
  const amount = parseAmount(text.replace(prefix, '').replace(suffix, ''));
  return amount && isSigned && text.startsWith('-') ? -amount : amount;
}

export function moneyMask(format: MoneyFormat): MaskitoOptions {
  const { prefix, suffix } = format;
  const number = maskitoNumber({
    prefix,
    postfix: suffix,
    thousandSeparator: separatorOf(format),
    decimalSeparator: '.',
    decimalPseudoSeparators: [],
    maximumFractionDigits: mostDecimals(format),
    min: format.isSigned ? -LARGEST_AMOUNT : 0,
    minusSign: '-',
    max: format.max ?? LARGEST_AMOUNT,
  });
  return {
    ...number,
    preprocessors: [readInsertion(format), ...number.preprocessors],
    plugins: [
      ...number.plugins,
      maskitoCaretGuard((text) => (text ? [prefix.length, text.length - suffix.length] : [0, 0])),
    ],
  };
}

/**
 * Many keypads offer only a comma, so both comma and point are the decimal mark. Where the company parts its thousands by
 * the one that was typed, a third digit after it shows that it was one of those. A pasted text is read as a whole.
 */
function readInsertion(format: MoneyFormat): MaskitoPreprocessor {
  const { thousands, suffix } = format;
  const separator = separatorOf(format);
  /** As it was typed: in the field it is a point. */
  let mark = '';
  /** The third digit after the mark, for which the field has no room. */
  let third = '';
  return ({ elementState, data }, action) => {
    const lost = third;
    third = '';
    if (action !== 'insert') return { elementState, data };
    if (data.length > 1) {
      mark = '';
      const amount = parseAmount(data, thousands);
      // digits alone may be a piece of the amount, such as the keypad's "00"
      if (/^\d+$/.test(data)) return { elementState, data };
      return {
        elementState,
        data: amount === null ? '' : String(+amount.toFixed(mostDecimals(format))),
      };
    }

    const { value, selection } = elementState;
    const key = latinDigits(data);
    const end = value.length - suffix.length;
    // "1.234,": another mark behind three digits shows that the first one parted the thousands
    if (lost && /[.,٫،]/.test(key) && key !== mark) {
      const whole = `${value.slice(0, end - 3)}${separator}${value.slice(end - 2, end)}${lost}`;
      mark = key;
      const caret = [whole.length, whole.length] as const;
      return { elementState: { value: whole + suffix, selection: caret }, data: '.' };
    }
    if (/[.,٫،]/.test(key)) {
      mark = key === mark || !/\d\./.test(value) ? key : '';
      return { elementState, data: '.' };
    }
    const isThird =
      /\d/.test(key) &&
      selection[0] === end &&
      /[1-9][\d,\u00a0]*\.\d\d$/.test(value.slice(0, end));
    if (isThird && mark) third = key;
    if (!isThird || !mark || mark !== thousands) return { elementState, data: key };
    third = '';
    mark = '';
    const whole = `${value.slice(0, end - 3)}${separator}${value.slice(end - 2)}`;
    return { elementState: { value: whole, selection }, data: key };
  };
}
