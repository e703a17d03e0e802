/**
 * `npm test` runs all checks side by side, and then the browser tests against the build. It prints a line for each
 * step, the whole output of a step that failed, and the sum of all tests.
 *
 * `npm test -- leads` runs only the unit, server and browser tests in the folders of that name.
 */
import { spawn } from 'node:child_process';
import { existsSync, globSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, sep } from 'node:path';
import { findBrowser, installBrowser } from './browser.ts';
import { writeBuildInfo } from './build-info.ts';

/** Patterns of the test files in a folder, by the kind of test. */
const testsIn = (folder: string) => ({
  unit: `src/app/${folder}/**/*.spec.ts`,
  server: `server/${folder}/**/*.test.ts`,
  browser: `e2e/${folder}/**/*.spec.ts`,
});

const subjects = process.argv.slice(2);
for (const subject of subjects) {
  if (globSync(Object.values(testsIn(subject))).length) continue;
  console.error(`No folder named "${subject}" holds tests in src/app/, server/ or e2e/.`);
  process.exit(1);
}

const reports = mkdtempSync(join(tmpdir(), 'quorvin-test-'));
const sum = { passed: 0, failed: 0 };
const failures: string[] = [];

/**
 * Runs a step, prints its line and counts its failures: one for a step that fails without a failed test, such as a build.
 */
async function step(
  name: string,
  work: () => Promise<{ ok: boolean; output: string; failedTests?: number }>,
): Promise<boolean> {
  const start = performance.now();
  console.log(`… ${name}`);
  const { ok, output, failedTests } = await work();
  const seconds = ((performance.now() - start) / 1000).toFixed(1);
  console.log(`${ok ? '✓' : '✗'} ${name.padEnd(14)} ${seconds.padStart(5)} s`);
  if (!ok) {
    console.log(`\n${output.trim()}\n`);
    sum.failed += failedTests || 1;
    if (!failedTests) failures.push(name);
    process.exitCode = 1;
  }
  return ok;
}

function run(script: string, args: string[], env: NodeJS.ProcessEnv = {}) {
  return new Promise<{ ok: boolean; output: string }>((resolve) => {
    const child = spawn(process.execPath, [...(script ? [script] : []), ...args], {
      env: { ...process.env, [process.stdout.isTTY ? 'FORCE_COLOR' : 'NO_COLOR']: '1', ...env },
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    let output = '';
    child.stdout.setEncoding('utf8').on('data', (text) => (output += text));
    child.stderr.setEncoding('utf8').on('data', (text) => (output += text));
    child.on('close', (code) => resolve({ ok: code === 0, output }));
  });
}

const check = (name: string, script: string, ...args: string[]) =>
  step(name, () => run(`node_modules/${script}`, args));

/** Runs a step with tests, which writes a JUnit report. A step without a single test has failed. */
const tests = (
  name: string,
  command: (report: string) => [script: string, args: string[], env?: NodeJS.ProcessEnv],
) =>
  step(name, async () => {
    const report = join(reports, `${name}.xml`);
    const { ok, output } = await run(...command(report));
    const cases = existsSync(report)
      ? readFileSync(report, 'utf8').split('<testcase').slice(1)
      : [];
    const ran = cases.filter((text) => !text.includes('<skipped'));
    const failed = ran.filter((text) => /<(failure|error)\b/.test(text));
    const failedTests = failed.length;
    failures.push(...failed.map((text) => `${name}: ${/ name="(.*?)"/.exec(text)?.[1]}`));
    sum.passed += ran.length - failedTests;
    return ran.length
      ? { ok: ok && !failedTests, output, failedTests }
      : { ok: false, output: `${output}\nNo test ran.` };
  });

const cache = 'node_modules/.cache';
const ng = '@angular/cli/bin/ng.js';
if (!existsSync('src/assets/build-info.json')) writeBuildInfo();

const staticChecks = () =>
  Promise.all([
    check(
      'lint',
      'eslint/bin/eslint.js',
      '--max-warnings=0',
      '--cache',
      `--cache-location=${cache}/eslint/`,
    ),
    check('import circles', 'oxlint/bin/oxlint'),
    check('format', 'prettier/bin/prettier.cjs', '--check', '--cache', '.'),
    check('types', 'typescript/bin/tsc', '--project', 'tsconfig.node.json'),
  ]);

// Without files, each of these three runs all tests of its kind.

const unitTests = (files: string[] = []) =>
  tests('unit tests', (report) => [
    `node_modules/${ng}`,
    [
      'test',
      '--watch=false',
      '--reporters=default',
      '--reporters=junit',
      `--output-file=${report}`,
      ...files.map((file) => `--include=${file}`),
    ],
  ]);

const serverTests = (files = ['{server,tools}/**/*.test.ts']) =>
  tests('server tests', (report) => [
    '',
    [
      ...['--test', '--test-reporter=spec', '--test-reporter-destination=stdout'],
      ...['--test-reporter=junit', `--test-reporter-destination=${report}`],
      ...files,
    ],
  ]);

async function browserTests(files: string[] = []): Promise<boolean> {
  const isChaosMeant = !files.length || files.some((file) => file.endsWith('chaos.spec.ts'));
  const ready = await Promise.all([
    !!findBrowser() || step('browser', installBrowser),
    step('build', () => run('tools/build.ts', [])),
    !isChaosMeant || check('chaos build', ng, 'build', '-c', 'production,chaos'),
  ]);
  if (ready.includes(false)) return false;
  return tests('browser tests', (report) => [
    'node_modules/@playwright/test/cli.js',
    ['test', '--reporter=list,junit', ...files],
    { PLAYWRIGHT_JUNIT_OUTPUT_FILE: report },
  ]);
}

const runners = { browser: browserTests, unit: unitTests, server: serverTests };

/** Runs one kind of test for the named subjects, if they have any. */
async function subjectTests(kind: keyof typeof runners): Promise<void> {
  const files = globSync(subjects.map((subject) => testsIn(subject)[kind]));
  if (files.length) await runners[kind](files.map((file) => file.replaceAll(sep, '/')));
}

await Promise.all(
  subjects.length
    ? [subjectTests('browser'), subjectTests('unit'), subjectTests('server')]
    : [browserTests(), staticChecks(), unitTests(), serverTests()],
);

rmSync(reports, { recursive: true });
// a log that is cut off keeps its end
if (failures.length) console.log(`\nFailed:\n${failures.join('\n')}`);
console.log(`\n${sum.passed} passed, ${sum.failed} failed`);
