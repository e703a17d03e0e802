/** A lint rule that keeps the imports of src/app pointing downwards. src/app/README.md describes the floors. */
import type { Rule } from 'eslint';
import { dirname, join, relative, sep } from 'node:path';

const subjects = [
  'leads',
  'estimates',
  'clients',
  'workorders',
  'fieldwork',
  'treeinventory',
  'estimatorhome',
  'messaging',
];

/** The floors of src/app, the lowest first. A folder may import from its own floor and from those below. */
const floors = [
  ['core'],
  ['signin', 'company', 'offline'],
  ['formengine', 'media', 'maps'],
  subjects,
  ['shell'],
];

const subjectService = new RegExp(`^(${subjects.join('|')})/.*\\.service$`);
const serverRecords = /^\.\.\/\.\.\/server\/.+\/records$/;
const testFile = /\.(spec|testing)\.ts$/;

/** Imports that may go upwards, besides those of tests. Both paths are relative to src/app. */
const allowed: [from: RegExp, to: RegExp][] = [
  // The picker of a subject's records asks that subject's service.
  [
    /^formengine\/(controls\/(records|estimator)\/|filters\/|kinds\/record-picker-fields)/,
    subjectService,
  ],
  // The guest screens use the form engine.
  [/^signin\/(sign-in|request-id)\/.*\.screen\.ts$/, /^formengine\//],

  // The rest go against the floors. Keep the list in src/app/README.md in step, and add no more.
  [/^signin\/(session|device-registration)\.service\.ts$/, /^shell\/optional-services$/],
  [/^signin\/sign-in\/sign-in\.screen\.ts$/, /^shell\/build-info\.service$/],
  [/^company\/config\.service\.ts$/, /^maps\/geocoding\.service$/],
  [/^formengine\/kinds\/estimate-items-field\.component\.ts$/, /^fieldwork\/job-items\//],
];

const appRoot = join(import.meta.dirname, '../src/app');
const appPath = (path: string) => relative(appRoot, path).replaceAll(sep, '/');
const folderOf = (path: string) => path.split('/')[0];
const floorOf = (path: string) => floors.findIndex((floor) => floor.includes(folderOf(path)));

/** Says why one file may not import another; undefined if it may. */
function faultOf(from: string, to: string): string | undefined {
  if (floorOf(to) < 0) {
    if (serverRecords.test(to)) return undefined;
    return "Outside src/app, only the server's records.ts files may be imported.";
  }
  if (to.endsWith('.testing') && !testFile.test(from)) return 'Only tests import test helpers.';
  if (floorOf(to) <= floorOf(from)) return undefined;
  if (testFile.test(from) && folderOf(from) !== 'core') return undefined;
  if (allowed.some(([importer, imported]) => importer.test(from) && imported.test(to)))
    return undefined;
  return `${folderOf(from)}/ may not import ${to}: move what both need to a lower floor.`;
}

export const floorsRule: Rule.RuleModule = {
  create(context): Rule.RuleListener {
    const from = appPath(context.filename);
    if (floorOf(from) < 0) {
      const message = `${folderOf(from)} stands on no floor: add it to tools/floors.ts.`;
      return { Program: (node) => context.report({ node, message }) };
    }
    return {
      // Covers `import`, `import type`, `export … from` and `import()`.
      'Literal.source'(node: Rule.Node) {
        const source = String((node as { value: unknown }).value);
        if (!source.startsWith('.')) return;
        const message = faultOf(from, appPath(join(dirname(context.filename), source)));
        if (message) context.report({ node, message });
      },
    };
  },
};
