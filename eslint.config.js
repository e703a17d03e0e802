/*
 * Builds the lint configuration: general rules for scripts, TypeScript, Angular code and
 * templates, and import bans for the app's source. A ban is a record with a pattern and a message.
 * One table says which bans hold in a folder, another which hold for a kind of file name, and the
 * two are multiplied into one config entry per pair. When several entries match a file, the last
 * one that sets a rule replaces the earlier ones, so both tables run from general to specific.
 */
import eslint from '@eslint/js';
import angular from 'angular-eslint';
import { defineConfig, includeIgnoreFile } from 'eslint/config';
import { join } from 'node:path';
import tseslint from 'typescript-eslint';
import { floorsRule } from './tools/floors.ts';

// What a file may not import. `lazy` holds for `import()` too; `import type` is always allowed.
const plugins = {
  regex: '^(@capacitor|@capawesome|capacitor-|mixpanel-)',
  message: 'The phone and analytics are reached through core/platform/ only.',
  lazy: true,
};
const mapLibrary = {
  regex: '^maplibre-gl',
  message: 'The map library is reached through maps/view/ only.',
  lazy: true,
};
const server = {
  regex: '/server/',
  message: 'The app takes record types from the server, by `import type`, and nothing else.',
  lazy: true,
};
/**
 * Without `lazy`, this ban covers static imports alone, which leaves import() open as the way to
 * load a screen.
 */
const screens = {
  regex: '\\.(screen|dialog)$',
  message: 'Screens and dialogs are loaded on first use: take them by import().',
};
// the sign-in screen comes with the start: a lazy one shows half a second later on a slow phone
const laterScreens = { ...screens, regex: '(?<!/sign-?in)' + screens.regex };
const components = {
  regex: '\\.component$',
  message: 'Only what has a face imports components; a service takes the one it shows by import().',
};
const services = {
  regex: '\\.service$',
  message: 'Rules are plain functions: services ask them, not the other way round.',
};

/**
 * A narrower folder replaces the bans of the wider one instead of adding to them, so it repeats
 * those that still hold: core/platform/ drops only the plugins.
 */
const folders = {
  'src/app/**/': [plugins, mapLibrary, server],
  'src/app/core/platform/': [mapLibrary, server],
  'src/app/maps/view/': [plugins, server],
};
/**
 * The last matching pattern counts. A plain text.ts gets all three bans, cards.service.ts also
 * matches the second line and may import services, and a spec keeps only the bans of its folder.
 */
const kinds = {
  '*.ts': [screens, components, services],
  '*.*.ts': [screens, components],
  '*.{component,screen,dialog,directive,config}.ts': [screens],
  '*.routes.ts': [laterScreens],
  '*.spec.ts': [],
};

/**
 * Matches a decorator's object with styleUrl or styleUrls among its own properties but no
 * encapsulation beside them.
 */
const encapsulatedSheet = {
  selector:
    'Decorator ObjectExpression:has(> Property[key.name=/^styleUrls?$/]):not(:has(> Property[key.name="encapsulation"]))',
  message: 'A component with a sheet sets ViewEncapsulation.None: see src/styles/README.md.',
};

/**
 * Static imports are caught by no-restricted-imports, and import() by a syntax selector made from
 * the lazy bans. The selector holds its pattern between slashes, so a slash inside is written as
 * \x2F: /server/ becomes \x2Fserver\x2F.
 */
const arrows = Object.entries(folders).flatMap(([folder, here]) =>
  Object.entries(kinds).map(([kind, ofKind]) => {
    // Both lists must go into one entry, since a second entry for the same rule would cancel the
    // first.
    const bans = [...here, ...ofKind];
    return {
      files: [folder + kind],
      rules: {
        'no-restricted-imports': [
          'error',
          {
            patterns: bans.map(({ regex, message }) => ({
              regex,
              message,
              allowTypeImports: true,
            })),
          },
        ],
        'no-restricted-syntax': [
          'error',
          encapsulatedSheet,
          ...bans
            .filter(({ lazy }) => lazy)
            .map(({ regex, message }) => ({
              selector: `ImportExpression[source.value=/${regex.replaceAll('/', '\\x2F')}/]`,
              message,
            })),
        ],
      },
    };
  }),
);

export default defineConfig(
  includeIgnoreFile(join(import.meta.dirname, '.gitignore')),
  { linterOptions: { reportUnusedDisableDirectives: 'error' } },
  {
    files: ['**/*.{js,mjs,ts}'],
    extends: [eslint.configs.recommended],
    languageOptions: { globals: { console: 'readonly', process: 'readonly' } },
    rules: { eqeqeq: ['error', 'always', { null: 'ignore' }] },
  },
  {
    files: ['**/*.ts'],
    extends: [tseslint.configs.recommended, tseslint.configs.stylistic],
    rules: {
      '@typescript-eslint/no-unused-vars': [
        'error',
        { argsIgnorePattern: '^_', ignoreRestSiblings: true },
      ],
    },
  },
  {
    files: ['src/**/*.ts'],
    extends: [angular.configs.tsRecommended],
    processor: angular.processInlineTemplates,
    rules: { '@angular-eslint/prefer-signals': 'error' },
  },
  {
    files: ['src/**/*.html'],
    ignores: ['src/index.html'],
    extends: [angular.configs.templateRecommended, angular.configs.templateAccessibility],
    rules: { '@angular-eslint/template/prefer-control-flow': 'error' },
  },
  {
    files: ['src/app/**/*.ts'],
    plugins: { quorvin: { rules: { floors: floorsRule } } },
    rules: { 'quorvin/floors': 'error' },
  },
  ...arrows,
);
