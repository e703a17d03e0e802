/*
 * Compares digests with fixed values; `é` takes two bytes in UTF-8, so the 5 characters `é12-E`
 * are digested as 6 bytes.
 */
import { md5 } from './md5';

describe('md5', () => {
  // around the end of a block, and beyond ASCII
  it.each([
    [0, 'd41d8cd98f00b204e9800998ecf8427e'],
    [5, 'ca375fcb0ea8249c856120e1ce30f701'],
    [55, '9be242a4aa9ca86a9de7bb50dd9bad18'],
    [56, 'fc07a5aa1d3f7d103d2810607ec79ed5'],
    [64, '5d338dc95262caed169081df64202607'],
    [120, '33419b3a64c9c8847d0c8fac17fef7d7'],
  ])('digests a text of %i characters', (length, digest) => {
    expect(md5('é12-E7'.repeat(30).slice(0, length))).toBe(digest);
  });
});
