/*
 * Runs address joining and the client search on sample records; the search normalizes both sides
 * before it looks for each word.
 */
import { convertAddress, hasAllWords } from './text';

it('an address leaves no comma for what it lacks', () => {
  expect(convertAddress('12 Elm St', '', null, 'M4C 1B5', undefined)).toBe('12 Elm St, M4C 1B5');
});

describe('a search', () => {
  // The last entry is searched as 7055550176204, so the number and its extension may be typed
  // apart.
  const client = ['Séan O’Neill', '12-14 King Street', 'sean@example.com', '7055550176#204'];

  it.each([
    '',
    "o'neill sean",
    'O‘NEILL',
    '12-14 king',
    'example.com',
    '12-14 King Street, Séan',
    '705-555-0176',
    '(705) 555-0176 ext. 204',
    '+1 705.555.0176 #204',
    '+17055550176',
    '+1-705-555-0176',
    '1-705-555-0176',
    '٧٠٥ ٥٥٥',
  ])('finds a client by "%s"', (search) => {
    expect(hasAllWords(client, search)).toBe(true);
  });

  // One missing word is enough to fail: 14 is in the address, princess isn't.
  it.each(['705-555-0177', 'neill 416', '14 princess'])('does not find them by "%s"', (search) => {
    expect(hasAllWords(client, search)).toBe(false);
  });

  // The record has no state, so ON must be dropped from the search; rd and l9f3c1 are also looked
  // up as road and l9f 3c1.
  it.each([
    '183 Market Rd',
    '183 market rd.,Fernhollow, ON, L9F 3C1',
    '183 Market Road, Fernhollow, ON',
    'L9F3C1',
    'l9f 3c1',
  ])('finds an address by "%s"', (search) => {
    const address = ['183 Market Road', 'Fernhollow', 'L9F 3C1'];
    expect(hasAllWords(address, search)).toBe(true);
  });

  // The +33 is dropped, and what remains, 612345678, is part of 0612345678.
  it.each(['+33612345678', '+33 6 12 34 56 78'])('finds a number at home by "%s"', (search) => {
    expect(hasAllWords(['0612345678'], search)).toBe(true);
  });

  it('finds a number that was entered with its brackets', () => {
    expect(hasAllWords(['(705) 555-0176 x204'], '7055550176')).toBe(true);
  });
});
