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

/** From the ground up. A folder may import from its own floor and from those below. */
const floors = [
  ['core'],
  ['signin', 'offline'],
  ['formengine', 'media', 'maps'],
  subjects,
  ['shell'],
];

const subjectService = new RegExp(`^(${subjects.join('|')})/.*\\.service$`);

/** The imports that may point upwards. Both paths are relative to src/app. */
const allowed: [from: RegExp, to: RegExp][] = [
  // A test may put together whatever it needs, except in core/.
  [/^(?!core\/).*\.(spec|testing)\.ts$/, /./],
  // The picker of a subject's records asks that subject's service.
  [
    /^formengine\/(controls\/(records|estimator)\/|filters\/|kinds\/record-pickers)/,
    subjectService,
  ],
  // The guest screens use the form engine.
  [/^signin\/(sign-in|request-id)\/.*\.screen\.ts$/, /^formengine\//],

  // The rest go against the floors. Keep the list in src/app/README.md in step, and add no more.
  [
    /^signin\/(config\.service|onboarding\/welcome\.resolver)\.ts$/,
    /^shell\/i18n\/texts\.service$/,
  ],
  [/^signin\/(session|device-registration)\.service\.ts$/, /^shell\/optional-services$/],
  [/^signin\/sign-in\/sign-in\.screen\.ts$/, /^shell\/build-info\.service$/],
  [/^signin\/config\.service\.ts$/, /^maps\/(address\.model|geocoding\.service)$/],
  [/^formengine\/kinds\/estimate-items\.component\.ts$/, /^fieldwork\/job-items\//],
];

const appRoot = join(import.meta.dirname, '../src/app');
const appPath = (path: string) => relative(appRoot, path).replaceAll(sep, '/');
const folderOf = (path: string) => path.split('/')[0];
const floorOf = (path: string) => floors.findIndex((floor) => floor.includes(folderOf(path)));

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
        const to = appPath(join(dirname(context.filename), source));
        if (floorOf(to) <= floorOf(from)) return;
        if (allowed.some(([importer, imported]) => importer.test(from) && imported.test(to)))
          return;
        const message = `${folderOf(from)}/ may not import ${to}: move what both need to a lower floor.`;
        context.report({ node, message });
      },
    };
  },
};
