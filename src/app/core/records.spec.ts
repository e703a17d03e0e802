/*
 * Checks the record helpers on small literal values: equality, copies, key lookup, parsing and
 * temporary ids.
 */
import { deepClone, deepEqual, deepParse, keyOf, newTemporaryId } from './records';

describe('records', () => {
  // NaN equals NaN only as a member, where `deepEqual` tests for it; two members that are
  // undefined still differ by key.
  it.each([
    [{ a: NaN }, { a: NaN }, true],
    [NaN, NaN, false],
    [{ a: 1 }, { a: 1, b: undefined }, false],
    [{ a: 1, b: undefined }, { a: 1, c: undefined }, false],
    [{ a: 1, b: [{ c: 2 }] }, { b: [{ c: 2 }], a: 1 }, true],
    [[1, 2], [2, 1], false],
    [null, {}, false],
    [{ at: new Date(1) }, { at: new Date(2) }, false],
    [{ at: new Date(1) }, { at: new Date(1) }, true],
  ])('%o and %o hold the same: %s', (a, b, same) => {
    expect([deepEqual(a, b), deepEqual(b, a)]).toEqual([same, same]);
  });

  it('copies without sharing, and finds the first key of a value', () => {
    const source = { list: [1] };
    deepClone(source).list.push(2);
    expect(source).toEqual({ list: [1] });
    expect([keyOf({ a: 1, b: 2, c: 2 }, 2), keyOf({}, 1)]).toEqual(['b', undefined]);
  });

  it('parses the texts that hold records, and cuts off only what stands inside itself', () => {
    const shared = { city: 'Elmvale' };
    const loop: Record<string, unknown> = { shared, again: shared };
    loop['self'] = loop;
    // `b` has no quote before a bracket, so it is never parsed; `c` has one, but `JSON.parse`
    // throws and the text stays. `a` is parsed once, which leaves its inner "[1]" a text.
    expect(deepParse({ a: '{"a":"[1]"}', b: '[1,2]', c: 'say "[oak]"', loop, file: null })).toEqual(
      {
        a: { a: '[1]' },
        b: '[1,2]',
        c: 'say "[oak]"',
        loop: { shared, again: shared, self: '[Circular]' },
        file: null,
      },
    );
  });

  it('never gives a temporary id twice', () => {
    // Many of these fall within one millisecond, where each id is the last one plus 1.
    const ids = Array.from({ length: 50 }, newTemporaryId);
    expect(new Set(ids).size).toBe(50);
  });
});
