/*
 * Checks how an edit is shortened to a limit of four, with a bar in each text marking the caret.
 */
import { fitEdit } from './text-limit';

it.each([
  ['a text that just fits', '', 'abcd|', 'abcd|'],
  ['a line break counts twice', '', 'ab\ncd|', 'ab\n|'],
  ['a line break is not halved', 'abc', 'abc\n|', 'abc|'],
  ['nor is an emoji', 'abc', 'abc🌳|', 'abc|'],
  ['a letter in the middle of a full text', 'abcd', 'aX|bcd', 'a|bcd'],
  ['a paste over a selection', 'abcd', 'aXYZ|d', 'aXY|d'],
  ['a text that was given too long loses nothing', 'abcdef', 'abcdefX|', 'abcdef|'],
  ['and can be shortened', 'abcdef', 'a|cdef', 'a|cdef'],
])('with a limit of four: %s', (_, before, edited, kept) => {
  // The bar's index is the caret once the bar is removed: "aX|bcd" gives the text "aXbcd" and the
  // caret 2.
  const read = (marked: string) => ({ text: marked.replace('|', ''), caret: marked.indexOf('|') });
  expect(fitEdit(before, read(edited), 4)).toEqual(read(kept));
});
