/*
 * Runs table-driven checks of the helpers behind address loading, filter counts, search,
 * validation and text colour. Each row is a test of its own: its cells fill the callback's
 * parameters in order, and the last one is the expected result. The search rows share their
 * records, which stay intact because `search` only filters and slices.
 */
import { readsWhite } from './colour';
import { countFilters } from './filter-keys';
import { loadableUrl } from './safe-url';
import { search } from './search';
import { level, valid, ValueKind } from './validators';

// The 5 stands in for the current time, so the first address ends in `?5`; an address with a
// query, or one that is not https, stays as it is. URL parsing drops the line break in
// `java\nscript:` and the leading space, so the scheme shows and is refused.
it.each([
  ['https://a.example/uploads/1.pdf', 'https://a.example/uploads/1.pdf?5'],
  ['https://a.example/1.pdf?v=2', 'https://a.example/1.pdf?v=2'],
  ['http://a.example/1.pdf', 'http://a.example/1.pdf'],
  ['capacitor://localhost/_capacitor_file_/1.jpg', 'capacitor://localhost/_capacitor_file_/1.jpg'],
  ['data:image/png;base64,AA', 'data:image/png;base64,AA'],
  ['assets/img/extensions/pdf.png', 'assets/img/extensions/pdf.png'],
  ['data:text/html,<script>alert(1)</script>', ''],
  ['java\nscript:alert(1)', ''],
  [' javascript:alert("https://")', ''],
  ['', ''],
])('loads %s as "%s"', (address, loaded) => {
  expect(loadableUrl(address, 5)).toBe(loaded);
});

// A range of dates counts once, whether one or both ends are set. A `statusId` of 0 is a choice,
// an empty text is none.
it.each<[unknown, number]>([
  [undefined, 0],
  [{ search: 'oak', userType: '0', estimator: 3, totalFrom: 0, isConfirmed: false, brands: [] }, 0],
  [{ dateFrom: '2025-03-01', dateTo: '2025-03-19' }, 1],
  [{ dateTo: '2025-03-19' }, 1],
  [{ statusId: 0 }, 1],
  [{ statusId: '' }, 0],
  [{ tagsId: [1, 2], tagNames: ['Storm', 'Oak'] }, 1],
  [{ tagsId: [1, 2], tagNames: [] }, 1],
  [{ clientsTaxes: ['HST'], clientsTaxesObj: [{ id: 1 }], leadsTaxes: ['HST'] }, 1],
])('counts the filters of %j as %i', (record, count) => {
  expect(countFilters(record)).toBe(count);
});

describe('search', () => {
  // Both contacts contain "an", so a search through the list could show a duplicate; the code 0 is
  // there to be passed over.
  const oak = { name: 'Oak', code: 0, contacts: [{ name: 'Ann' }, { name: 'Anna' }] };
  const pine = { name: 'Pine', code: 12, contacts: [] };
  const bare = { name: '' };
  const trees = [oak, pine, bare];

  // A number as third argument is the limit, and the field falls back to `name`. An empty query
  // returns before the limit applies, so a limit of 1 still gives three trees; `skip` comes after
  // it, so 2 cuts the list.
  it.each<[string, Parameters<typeof search>, unknown]>([
    ['part of a name', [trees, 'oa'], [oak]],
    ['a text that holds the name', [trees, 'OakWood'], [oak]],
    ['any of several texts', [trees, ['oak', 'pin']], [oak, pine]],
    ['the keys of a record that are true', [trees, { oak: false, pine: true }], [pine]],
    ['through a list, once', [trees, 'an', 'contacts.name'], [oak]],
    ['a number', [trees, '12', 'name code'], [pine]],
    ['never a 0 or an empty text', [trees, '0', ['code', 'name']], []],
    ['the values of a record', [{ a: oak, b: pine }, 'pine'], [pine]],
    ['up to a limit', [[pine, pine, pine], 'pine', 2], [pine, pine]],
    ['not at all without a query', [trees, '', 1], trees],
    ['not at all when told to skip it', [trees, 'x', 'name', 2, true], [oak, pine]],
    ['nothing in nothing', [undefined, 'x'], []],
  ])('finds %s', (_, args, found) => {
    expect(search(...args)).toEqual(found);
  });
});

// An undefined kind or level takes the default, email and 0. Level 0 has no password patterns, so
// "x" passes.
it.each<[unknown, ValueKind | undefined, number | undefined, boolean]>([
  ['june.marlowe@fern-hollow.co.uk', undefined, undefined, true],
  ['june@localhost', 'email', 0, false],
  ['june@fernhollow.x', 'email', 0, false],
  ['', 'email', 0, false],
  [`${'a'.repeat(5000)}!`, 'email', 0, false],
  [null, 'object', 0, false],
  [[], 'object', 0, false],
  ['x', 'password', 0, true],
  ['abc', 'password', 1, false],
  ['abc1', 'password', 1, true],
  ['abc1', 'password', 2, false],
  ['abcdefg1', 'password', 3, false],
  ['Abcdefg1', 'password', 3, true],
  ['Abcdefg1!', 'password', 4, true],
  ['Abcdefg1A', 'password', 4, false],
])('%s as %s of level %s is valid: %s', (value, kind, strength, result) => {
  expect(valid(value, kind, strength)).toBe(result);
});

// Each matched pattern adds a point. "Aabcdefg0" gets three, for nine characters, a small and a
// capital letter; its 0 adds none, as the digit pattern covers 1 to 9.
it.each([
  ['', 0],
  ['abcdefgh', 1],
  ['Aabcdefg0', 3],
  ['Abcdefg1\\', 5],
])('scores the password %s with %i', (password, score) => {
  expect(level(password)).toBe(score);
});

it.each([
  ['#8e44ad', true],
  ['#ffd23d', false],
  ['#4dd2ff', false],
  ['#006', true],
  ['', false],
])('writes white on %s: %s', (colour, white) => {
  expect(readsWhite(colour)).toBe(white);
});
