import assert from 'node:assert/strict';
import { globSync, readFileSync } from 'node:fs';
import { test } from 'node:test';
import { startKeys } from '../src/app/shell/i18n/texts/start-keys.ts';
import { dictionaries, languages } from './texts.ts';

const root = new URL('..', import.meta.url);
const texts = Object.entries(dictionaries).flatMap(([prefix, table]) =>
  Object.entries(table).map(([key, entry]) => ({ key: `${prefix}.${key}`, entry })),
);

/** Lists the texts that have a fault, as "key language". */
function faulty(hasFault: (text: string, english: string) => boolean) {
  return texts.flatMap(({ key, entry }) =>
    languages
      .filter((code) => hasFault(entry[code] ?? '', entry.en))
      .map((code) => `${key} ${code}`),
  );
}

const groupKey = String.raw`(?:${Object.keys(dictionaries).join('|')})\.[a-zA-Z]\w*`;
const waysToNameAKey = [
  // in quotes, unless they hold the expression of a binding: [title]="t.name"
  new RegExp(String.raw`(?<![\])]=)(['"\x60])(?<key>${groupKey})\s*\1`, 'g'),
  // as all that an element holds
  new RegExp(String.raw`>\s*(?<key>${groupKey})\s*</`, 'g'),
  // looked up on the spot, whatever its prefix
  /'(?<key>\w+\.\w+)'\s*\|\s*translate/g,
  /instant\(\s*'(?<key>\w+\.\w+)'/g,
];

/** Lists the text keys in these files that aren't among the known ones. */
function unknownKeys(files: string, known: readonly string[]): string[] {
  const named = globSync(`${files}.{ts,html}`, { cwd: root })
    .filter((file) => !file.endsWith('.spec.ts'))
    .flatMap((file) => {
      const source = readFileSync(new URL(file, root), 'utf8');
      return waysToNameAKey
        .flatMap((way) => [...source.matchAll(way)])
        .map(({ groups }) => ({ key: groups!['key'], file }));
    });
  assert.ok(named.length, `${files} names no key: has it moved?`);
  const unknown = named.filter(({ key }) => !known.includes(key));
  return [...new Set(unknown.map(({ key, file }) => `${key} in ${file}`))];
}

test('every key that the app names has its texts', () => {
  const keys = texts.map(({ key }) => key);
  assert.deepEqual(unknownKeys('src/app/**/*', keys), []);
});

test('what sign-in says comes with the start', () => {
  assert.deepEqual(unknownKeys('src/app/signin/sign-in/**/*', startKeys), []);
});

test('every key has a text in each language', () => {
  const missing = faulty((text) => !text.trim());
  assert.deepEqual(missing, []);
});

const blanks = (text: string) => text.replace(/\S.*\S|\S/, '…');

test('a text has the same blanks at its ends in all languages', () => {
  const different = faulty((text, english) => blanks(text) !== blanks(english));
  // these two have a blank at the end in one language
  const known = ['a.formIsInvalid sp', 'a.formIsInvalid fr', 'a.formIsInvalid ar', 'e.cost fr'];
  assert.deepEqual(different, known);
});

/** Finds the sign that introduces a value at a text's end: a colon, a dash, or the language's sign for "number". */
const leadIn = (text: string) => /[:–#]$/.exec(text.trim().replace(/(n\.º|n°| رقم)$/, '#'))?.[0];

test('a text leads to its value with the same mark in all languages', () => {
  const different = faulty((text, english) => leadIn(text) !== leadIn(english));
  assert.deepEqual(different, []);
});

test('a text that continues a sentence begins without a capital in all languages', () => {
  const capitals = faulty(
    (text, english) => /^\p{Ll}/u.test(english) && /^[¿¡]?\p{Lu}/u.test(text),
  );
  assert.deepEqual(capitals, []);
});
