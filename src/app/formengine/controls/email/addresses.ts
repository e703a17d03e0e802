import { isEmail } from '../../../core/value-checks';

/** How many signs that end an address a text holds. */
export const countEnds = (text: string) => text.match(/[\s,;،؛]/g)?.length ?? 0;

/**
 * What is meant for an address in a typed or pasted text, right or wrong. The names that mail programs write before
 * addresses are left out.
 */
export function addressesIn(text: string): string[] {
  const words = text
    .replace(/"[^"]*"\s*(?=<)|mailto:|\p{Cf}/giu, '')
    .split(/[,;،؛]/)
    .flatMap((part) => {
      const words = part.split(/[\s<>]+/).filter(Boolean);
      return /<.*@.*>/.test(part) ? words.filter((word) => word.includes('@')) : words;
    });
  // a phone's keyboard puts a blank after a full stop
  const isOneInPieces = text.split('@').length < 3 && !words.some(isEmail);
  return isOneInPieces && words.length ? [words.join('')] : words;
}
