import { convertAddress } from './text';

it('an address leaves no comma for what it lacks', () => {
  expect(convertAddress('12 Elm St', '', null, 'M4C 1B5', undefined)).toBe('12 Elm St, M4C 1B5');
});
