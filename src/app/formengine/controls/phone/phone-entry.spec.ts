/*
 * Runs the functions behind a phone field through tables of numbers: finding them in pasted text,
 * turning a pasted or stored one into the field's content, switching masks, and dropping prefixes
 * while someone types. The settings are plain objects, so no Angular injector is needed. Stored
 * numbers go through `formatPhone` first, because `storedEntry` compares the record's digits with
 * the number as the company writes it.
 */
import {
  dropTypedExit,
  dropTypedPrefix,
  entryOf,
  phonesIn,
  storedEntry,
  switchEntry,
} from './phone-entry';
import { formatPhone, PhoneSettings } from './phone-format';

const canada: PhoneSettings = {
  prefix: '+1',
  min: 10,
  max: 10,
  format: '1',
  mask: ['(999) 999-9999[ #99999]', '999-9999'],
};
/**
 * The 0 is fixed in the mask and ten free digits follow, so `max` leaves that 0 out.
 */
const britain: PhoneSettings = {
  prefix: '+44',
  min: 10,
  max: 10,
  format: '2',
  mask: ['099 9999 9999'],
};

// A comma normally separates two numbers, but ", x12" is joined to its number before the split.
// The empty piece after the last line break has fewer than seven digits and is dropped.
it.each([
  ['416.555.0142 ext 7', ['4165550142#7']],
  ['Fax: (416) 555-0142, x12', ['4165550142#12']],
  ['Tel. +44 (0)20 7946 0958', ['+442079460958']],
  ['416 555 0142; ٧٠٥٥٥٥٠١٠٠\n', ['4165550142', '7055550100']],
  ['555', []],
])('finds in %j the numbers %j', (text, phones) => expect(phonesIn(text)).toEqual(phones));

// The 11 digits of "1-416-555-0142" exceed `max`, so they get a "+" and then lose the "+1" again
// at home. Without "+" or extra digits a number becomes domestic, whatever the field was before.
it.each([
  ['+1 (416) 555-0142', true, '4165550142', true],
  ['1-416-555-0142#7', true, '4165550142#7', true],
  ['+1 416 555 0142', false, '+14165550142', false],
  ['416 555 0142', false, '4165550142', true],
  ['+33 1 42 68 53 00', true, '+33142685300', false],
  ['0033 1 42 68 53 00', true, '+33142685300', false],
  ['011 44 20 7946 0958', true, '+442079460958', false],
])('%s, pasted (at home: %s), is %s (at home: %s)', (phone, wasLocal, text, isLocal) =>
  expect(entryOf(phone, wasLocal, canada)).toEqual({ text, isLocal }),
);

// "612345678" has nine digits and the mask ten, beginning with a free one, so a 0 fills the gap.
it('a pasted number has the 0 that replaces the country code, if the mask has a digit for it', () => {
  const france = { prefix: '+33', min: 10, max: 10, format: '1', mask: ['99 99 99 99 99'] };
  const home = { text: '0612345678', isLocal: true };
  expect(entryOf('+33 6 12 34 56 78', true, france)).toEqual(home);
  expect(switchEntry({ text: '+33612345678', isLocal: false }, france)).toEqual(home);
});

it('a pasted number loses its 0 where the mask writes the country code', () =>
  expect(entryOf('020 7946 0958', true, { ...britain, mask: ['+44 9999 999999'] })).toEqual({
    text: '2079460958',
    isLocal: true,
  }));

it.each([
  ['4165550142', 'CA', { ...canada, mask: ['+1 (999) 999-9999'] }, '4165550142'],
  ['9123456789', 'RU', { ...canada, prefix: '+7', mask: ['+7 999 999-99-99'] }, '9123456789'],
])(
  'a stored %s gets no 0 in %s, where the mask writes the country code',
  (phone, region, settings, text) =>
    expect(storedEntry(phone, formatPhone(phone, region, settings, false), settings)).toEqual({
      text,
      isLocal: true,
    }),
);

// The British rows hold one number: "44…" differs in its first digit from the written "020…",
// which shows that it was stored with its country code.
it.each([
  ['14165550142', 'CA', canada, '(416) 555-0142', true],
  ['2125550142', 'CA', canada, '2125550142', true], // across the border
  ['442079460958#7', 'CA', canada, '+442079460958#7', false],
  ['4165550142', 'CA', { ...canada, format: '' }, '+14165550142', false],
  ['02079460958', 'GB', britain, '020 7946 0958', true],
  ['442079460958', 'GB', britain, '+442079460958', false],
])('a record’s %s in %s keeps all its digits', (phone, region, settings, text, isLocal) =>
  expect(storedEntry(phone, formatPhone(phone, region, settings, false), settings)).toEqual({
    text,
    isLocal,
  }),
);

it.each([
  ['+14165550142', false, '4165550142'],
  ['+3314', false, '3314'],
  ['(331) 4', true, '+3314'],
  ['', true, ''],
])('switching turns %j (at home: %s) into %j', (before, isLocal, text) =>
  expect(switchEntry({ text: before, isLocal }, canada)).toEqual({ text, isLocal: !isLocal }),
);

// Ten digits may still be a domestic number that begins with 1, so the prefix goes at the
// eleventh. In "+114165550142" the first "+1" belongs to the mask and the second 1 was typed.
it.each([
  ['1416555014', canada, '1416555014'],
  ['14165550142', canada, '4165550142'],
  ['+114165550142', canada, '+14165550142'],
  ['+14165550142', canada, '+14165550142'],
  ['41655501429', canada, '41655501429'],
  ['044207946095', britain, '0207946095'],
  ['+4402079460958', britain, '+442079460958'],
])(
  'of the typed digits %s, a number at home keeps those without the prefix',
  (head, settings, kept) => expect(dropTypedPrefix({ head, tail: '' }, settings).head).toBe(kept),
);

// "011" is an exit code for "+1" companies alone; elsewhere it can begin an area code.
it.each([
  ['+0', canada, '+0'],
  ['+00', canada, '+'],
  ['0033', canada, '+33'],
  ['+01144', canada, '+44'],
  ['+33', canada, '+33'],
  ['+0114', britain, '+0114'], // Sheffield
])('of the digits %s, typed for a number abroad, some stay', (head, settings, kept) =>
  expect(dropTypedExit({ head, tail: '' }, settings).head).toBe(kept),
);
