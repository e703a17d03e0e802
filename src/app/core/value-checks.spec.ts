import { isEmpty } from './value-checks';

it.each([
  ['(___) ___-____', true],
  [null, true],
  ['a_', false],
  ['شجرة', false],
  ['٧', false],
])('isEmpty of %s is %s', (text, empty) => expect(isEmpty(text)).toBe(empty));
