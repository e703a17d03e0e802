import assert from 'node:assert/strict';
import { globSync, readFileSync } from 'node:fs';
import { test } from 'node:test';
import { buildTranslations, dictionaries, languages } from './texts.ts';

const root = new URL('..', import.meta.url);
const texts = Object.entries(dictionaries).flatMap(([prefix, table]) =>
  Object.entries(table).map(([key, entry]) => ({ key: `${prefix}.${key}`, entry })),
);

test('every key has a text in each language', () => {
  const missing = texts.flatMap(({ key, entry }) =>
    languages.filter((code) => !entry[code]?.trim()).map((code) => `${key} ${code}`),
  );
  assert.deepEqual(missing, []);
});

test('the prefix decides where groups share a key', () => {
  const { a, lg } = buildTranslations('en');
  assert.notEqual(a.verificationPasscode, lg.verificationPasscode);
});

test('every key that the app names has its texts', () => {
  const known = new Set(texts.map(({ key }) => key));
  const key = `((?:${Object.keys(dictionaries).join('|')})\\.[a-zA-Z]\\w*)`;
  // in quotes, or as all that an element of a template holds
  const named = new RegExp(`(['"\`])${key}\\1|>\\s*${key}\\s*</`, 'g');
  const unknown = globSync('src/app/**/*.{ts,html}', { cwd: root })
    .filter((file) => !file.endsWith('.spec.ts'))
    .flatMap((file) =>
      [...readFileSync(new URL(file, root), 'utf8').matchAll(named)]
        .map(([, , quoted, held]) => quoted ?? held)
        .filter((name) => !known.has(name))
        .map((name) => `${name} in ${file}`),
    );
  assert.deepEqual(unknown, []);
});

/** What a value is joined to: blanks at the ends, and a colon or a number sign before the value. */
function joints(text: string): string {
  const sign = /\s?:\s*$/.test(text) ? ':' : /(#|n\.º|n°)\s*$/i.test(text) ? '#' : '';
  return `${/^\s/.test(text) ? '_' : ''}…${sign}${/\s$/.test(text) ? '_' : ''}`;
}

test('a text begins and ends alike in all languages, for a value joined to it', () => {
  const blankInOneLanguage = ['a.formIsInvalid', 'e.cost'];
  const different = texts
    .filter(({ key }) => !blankInOneLanguage.includes(key))
    .filter(({ entry }) => new Set(languages.map((code) => joints(entry[code]))).size > 1)
    .map(({ key }) => key);
  assert.deepEqual(different, []);
});
