/**
 * Turns the groups of texts, a line a key with its four languages, into what the app loads: one file for each
 * language, and one with the few texts that sign-in needs in all of them.
 *
 * `node tools/texts.ts` writes them to src/app/shell/i18n/languages.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { actionsDictionary } from '../src/app/shell/i18n/texts/actions.ts';
import { alertsDictionary } from '../src/app/shell/i18n/texts/alerts.ts';
import { clientsDictionary } from '../src/app/shell/i18n/texts/clients.ts';
import { commonDictionary } from '../src/app/shell/i18n/texts/common.ts';
import { estimatesDictionary } from '../src/app/shell/i18n/texts/estimates.ts';
import { fieldworkDictionary } from '../src/app/shell/i18n/texts/fieldwork.ts';
import { formsDictionary } from '../src/app/shell/i18n/texts/forms.ts';
import { inlineLabelsDictionary } from '../src/app/shell/i18n/texts/inline-labels.ts';
import { listFiltersDictionary } from '../src/app/shell/i18n/texts/list-filters.ts';
import { loginDictionary } from '../src/app/shell/i18n/texts/login.ts';
import { messengerDictionary } from '../src/app/shell/i18n/texts/messenger.ts';
import { modalsDictionary } from '../src/app/shell/i18n/texts/modals.ts';
import { namesDictionary } from '../src/app/shell/i18n/texts/names.ts';
import { settingsDictionary } from '../src/app/shell/i18n/texts/settings.ts';
import { startKeys } from '../src/app/shell/i18n/texts/start-keys.ts';
import { systemDictionary } from '../src/app/shell/i18n/texts/system.ts';
import { tasksDictionary } from '../src/app/shell/i18n/texts/tasks.ts';
import { userMenuDictionary } from '../src/app/shell/i18n/texts/user-menu.ts';
import { workordersDictionary } from '../src/app/shell/i18n/texts/workorders.ts';

/**
 * These codes are at once the fields of every entry, the names of the written files and the outer
 * keys of start.json.
 */
export const languages = ['en', 'sp', 'fr', 'ar'] as const;
export type LanguageCode = (typeof languages)[number];
export type Dictionary = Record<string, Record<LanguageCode, string>>;
/**
 * One language's texts, by group prefix and then by key.
 */
export type Translations = Record<string, Record<string, string>>;

/**
 * The prefix is the part before the dot in a text's path: `a.formIsInvalid` is the entry
 * `formIsInvalid` of the alerts. It can't hold a dot itself, since paths are split there.
 */
export const dictionaries: Record<string, Dictionary> = {
  a: alertsDictionary,
  b: actionsDictionary,
  c: commonDictionary,
  cl: clientsDictionary,
  e: estimatesDictionary,
  f: fieldworkDictionary,
  fo: formsDictionary,
  i: inlineLabelsDictionary,
  l: listFiltersDictionary,
  lg: loginDictionary,
  m: messengerDictionary,
  md: modalsDictionary,
  s: systemDictionary,
  st: settingsDictionary,
  t: tasksDictionary,
  u: userMenuDictionary,
  w: workordersDictionary,
  x: namesDictionary,
};

/** Picks one language of a group: a map from key to text. */
export function pickLanguage(dictionary: Dictionary, code: LanguageCode): Record<string, string> {
  return Object.fromEntries(Object.entries(dictionary).map(([key, texts]) => [key, texts[code]]));
}

/** Builds all groups in one language, by their prefixes. */
export function buildTranslations(code: LanguageCode): Translations {
  return Object.fromEntries(
    Object.entries(dictionaries).map(([prefix, table]) => [prefix, pickLanguage(table, code)]),
  );
}

/**
 * Cuts a language down to the paths in `startKeys` but keeps the nesting by prefix, so the result
 * has the same shape as a whole language.
 */
function startTranslations(code: LanguageCode): Translations {
  const all = buildTranslations(code);
  const some: Translations = {};
  for (const path of startKeys) {
    const [prefix, key] = path.split('.');
    const text = all[prefix]?.[key];
    // Stops the writing on a path without an entry. An empty text isn't undefined and passes.
    if (text === undefined) throw new Error(`start-keys names ${path}, which no group holds`);
    // The group is created by its first key, so prefixes without a start key don't appear at all.
    (some[prefix] ??= {})[key] = text;
  }
  return some;
}

export function writeLanguages(): void {
  // Resolved from this module, so the working directory doesn't matter. The slash at the end is
  // needed: without it, `new URL` would replace `languages` with the file's name instead of adding
  // to it.
  const folder = new URL('../src/app/shell/i18n/languages/', import.meta.url);
  // With `recursive`, a folder that already exists is no error.
  mkdirSync(folder, { recursive: true });
  const write = (name: string, value: unknown) =>
    writeFileSync(new URL(`${name}.json`, folder), JSON.stringify(value));
  for (const code of languages) write(code, buildTranslations(code));
  // Holds all languages in one file, with the code outermost: code, prefix, key. It comes last, so
  // a wrong start key throws when the files of the single languages are already written.
  write('start', Object.fromEntries(languages.map((code) => [code, startTranslations(code)])));
}

// True only when this module is the one that node was started with, so importing `dictionaries` or
// `languages` from it, as the tests do, writes nothing.
if (import.meta.main) writeLanguages();
