/*
 * Lints one-line scripts under made-up paths in src/app and checks whether the floor rule reports
 * them. ESLint runs with the project's own configuration, so the test also fails when the rule
 * isn't switched on there. The paths matter only as text, from which the rule works out both
 * floors.
 */
import { ESLint } from 'eslint';
import assert from 'node:assert/strict';
import { test } from 'node:test';

const eslint = new ESLint();

/**
 * The last row is refused although core is the lowest floor, because payroll itself stands on
 * none.
 */
const cases: [file: string, code: string, isAllowed: boolean][] = [
  ['leads/lead.service.ts', `import '../clients/client.service';`, true],
  ['leads/lead.service.ts', `import '../shell/build-info.service';`, false],
  ['leads/list/list.screen.ts', `export const load = () => import('../../shell/start');`, false],
  ['offline/files/held.ts', `export type { GalleryItem } from '../../media/gallery-item';`, false],
  ['formengine/controls/records/lead.component.ts', `import '../../../leads/lead.service';`, true],
  ['formengine/controls/date/date.component.ts', `import '../../../leads/lead.service';`, false],
  ['offline/queue.spec.ts', `import '../leads/lead.service';`, true],
  ['core/ui/icon.spec.ts', `import '../../signin/token';`, false],
  ['leads/lead.service.ts', `import '../../main';`, false],
  ['leads/lead.service.ts', `import '../signin/session.testing';`, false],
  ['leads/lead.ts', `import type { Lead } from '../../../server/leads/records';`, true],
  ['leads/lead.ts', `import type { leads } from '../../../server/leads/tables';`, false],
  ['payroll/wage.ts', `import '../core/money';`, false],
];

test('lint refuses imports from a higher floor', async () => {
  for (const [file, code, isAllowed] of cases) {
    const [{ messages }] = await eslint.lintText(code, { filePath: `src/app/${file}` });
    // Other rules may complain about such snippets as well, so only messages of this one count.
    const isRefused = messages.some(({ ruleId }) => ruleId === 'quorvin/floors');
    assert.equal(isRefused, !isAllowed, `${file}: ${code}`);
  }
});
