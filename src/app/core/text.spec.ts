import { convertAddress, isEmail } from './text';

describe('isEmail', () => {
  it.each([
    ['Olivia.Hart+trees@Fern-Hollow.example.CA', true],
    ["o'neill@oak.example", true],
    ['"olivia hart"@oak.example', true],
    ['olivia@[10.0.0.1]', true],
    ['olivia hart@oak.example', false],
    ['olivia..hart@oak.example', false],
    ['olivia@oak', false],
    ['olivia@oak.example, marcus@oak.example', false],
    [null, false],
  ])('%s: %s', (text, is) => expect(isEmail(text)).toBe(is));
});

it('an address leaves no comma for what it lacks', () => {
  expect(convertAddress('12 Elm St', '', null, 'M4C 1B5', undefined)).toBe('12 Elm St, M4C 1B5');
});
