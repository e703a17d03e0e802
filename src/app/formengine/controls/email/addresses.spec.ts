/*
 * Checks which addresses are found in typed or pasted text: names are dropped where an address in
 * angle brackets follows, but a bare "Ann" stays as an entry of its own.
 */
import { addressesIn } from './addresses';

it.each([
  ['ann@example.com,', ['ann@example.com']],
  ['ann@example. com', ['ann@example.com']],
  ['ann@ ', ['ann@']],
  ['Ann ann@example.com', ['Ann', 'ann@example.com']],
  [
    'ann@example.com bob@example; mailto:cy@example.com',
    ['ann@example.com', 'bob@example', 'cy@example.com'],
  ],
  [
    '"Lee, Ann" <ann@example.com>, Bob Ray <bob@example.com>',
    ['ann@example.com', 'bob@example.com'],
  ],
  ['\u202aann@example.com\u202c، ', ['ann@example.com']],
  [' , ', []],
])('finds in %j the addresses %j', (text, addresses) =>
  expect(addressesIn(text)).toEqual(addresses),
);
