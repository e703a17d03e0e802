/*
 * Checks, by tables of input and expected result, what counts as an e-mail address and what as a
 * field that wasn't filled.
 */
import { isEmail, isEmpty } from './value-checks';

describe('isEmail', () => {
  it.each([
    ['Olivia.Hart+trees@Fern-Hollow.example.CA', true],
    ["o'neill@oak.example", true],
    ['zoé@élagage-forêt.example', true],
    ['"olivia hart"@oak.example', true],
    ['olivia@[10.0.0.1]', true],
    ['olivia hart@oak.example', false],
    ['olivia..hart@oak.example', false],
    ['olivia@oak', false],
    ['olivia@oak.example, marcus@oak.example', false],
    [null, false],
  ])('%s: %s', (text, is) => expect(isEmail(text)).toBe(is));
});

// Letters and digits of other scripts than Latin count as content too.
it.each([
  ['(___) ___-____', true],
  [null, true],
  ['a_', false],
  ['شجرة', false],
  ['٧', false],
])('isEmpty of %s is %s', (text, empty) => expect(isEmpty(text)).toBe(empty));
