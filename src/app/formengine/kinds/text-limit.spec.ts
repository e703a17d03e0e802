import { cutToLimit } from './text-limit';

it.each([
  ['a text that just fits', 'abcd', 'abcd'],
  ['a line break counts twice', 'ab\ncd', 'ab\n'],
  ['a line break is not halved', 'abc\n', 'abc'],
  ['nor is an emoji', 'abc🌳', 'abc'],
])('with a limit of four: %s', (_, text, kept) => {
  expect(cutToLimit(text, 4)).toBe(kept);
});
