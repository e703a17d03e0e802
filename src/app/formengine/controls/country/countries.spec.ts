/*
 * Checks that `listCountries` sorts by the local name: in French, "États-Unis" comes before
 * "Jamaïque", as its accent doesn't move it behind the unaccented letters.
 */
import { listCountries } from './countries';

it('countries are named and sorted in the language of the user', () => {
  const chosen = listCountries('fr').filter(({ code }) => ['CA', 'DE', 'US', 'JM'].includes(code));
  expect(
    chosen.map(({ local, plain, name, dial_code }) => [local, plain, name, dial_code]),
  ).toEqual([
    ['Allemagne', 'Allemagne', 'Germany', '+49'],
    ['Canada', 'Canada', 'Canada', '+1'],
    ['États-Unis', 'Etats-Unis', 'United States', '+1'],
    ['Jamaïque', 'Jamaique', 'Jamaica', '+1876'],
  ]);
});
