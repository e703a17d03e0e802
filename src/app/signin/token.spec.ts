/*
 * Checks the reading of access tokens: names in other scripts survive the decoding, both base64
 * alphabets are read, and text without usable claims gives null and counts as expired.
 */
import { tokenOf } from './session.testing';
import { isExpired, readClaims } from './token';

describe('access token', () => {
  it.each(['Zoë Łęcka', 'سارة', '???>>>~~~', 'Jo'])('tells its user’s name: %s', (name) => {
    const token = tokenOf({ chatusername: name });
    expect(readClaims(token)?.chatusername).toBe(name);
    const plain = token.replace(/-/g, '+').replace(/_/g, '/');
    expect(readClaims(plain)?.chatusername).toBe(name);
  });

  it.each(['', 'abc', 'a.b.c', 'a.e30.c', 'a.bnVsbA.c'])('is not %j', (text) => {
    expect(readClaims(text)).toBeNull();
    expect(isExpired(text)).toBe(true);
  });

  it('expires by the second', () => {
    const now = Math.floor(Date.now() / 1000);
    // Two seconds on either side leave room for the rounding and for the test's own running time.
    expect(isExpired(tokenOf({ exp: now - 2 }))).toBe(true);
    expect(isExpired(tokenOf({ exp: now + 2 }))).toBe(false);
  });
});
