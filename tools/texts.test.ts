import assert from 'node:assert/strict';
import { test } from 'node:test';
import { buildTranslations, dictionaries, languages } from './texts.ts';

test('every key has a text in each language', () => {
  const missing = Object.entries(dictionaries).flatMap(([prefix, table]) =>
    Object.entries(table).flatMap(([key, texts]) =>
      languages.filter((code) => !texts[code]?.trim()).map((code) => `${prefix}.${key} ${code}`),
    ),
  );
  assert.deepEqual(missing, []);
});

test('the prefix decides where groups share a key', () => {
  const { a, lg } = buildTranslations('en');
  assert.notEqual(a.verificationPasscode, lg.verificationPasscode);
});
