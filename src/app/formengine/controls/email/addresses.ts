import { isEmail } from '../../../core/value-checks';

/** Number of characters in a text that can end an e-mail address. */
export const countEnds = (text: string) => text.match(/[\s,;،؛]/g)?.length ?? 0;

/**
 * The intended e-mail addresses in a typed or pasted text, valid or not. Names that mail programs add to addresses are
 * removed.
 */
export function addressesIn(text: string): string[] {
  const words = text
    .replace(/"[^"]*"\s*(?=<)|mailto:|\p{Cf}/giu, '')
    .split(/[,;،؛]/)
    .flatMap((part) => {
      const words = part.split(/[\s<>]+/).filter(Boolean);
      return /<.*@.*>/.test(part) ? words.filter((word) => word.includes('@')) : words;
    });
  // phone keyboards add a space after a full stop
  const isOneInPieces = text.split('@').length < 3 && !words.some(isEmail);
  return isOneInPieces && words.length ? [words.join('')] : words;
}
