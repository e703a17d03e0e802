/*
 * Splits a small script in two, then runs both halves as real modules from a temporary folder. The
 * second imports the first by its file name, so both must lie side by side, and they share one
 * instance of its variables.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { splitScript } from './split-script.ts';

const script = `
  let count = 0, cache;
  const effects = (globalThis.effects = []), unused = effects.push('declared');
  function step() { return ++count }
  function twice() { step(); return step() }
  function reset() { count = 0 }
  function remember(count) { return (cache ??= count + 1) }
  class Later { value = remember(twice()) }
  effects.push(step());
  export { Later as L, reset as r, count as c };`;

test('what a script only exports comes later, and both halves work as the whole did', async (t) => {
  const { first, rest } = splitScript(script, 'first.mjs');
  assert.doesNotMatch(first, /Later|twice|remember|cache/);

  const folder = mkdtempSync(join(tmpdir(), 'quorvin-split-'));
  t.after(() => rmSync(folder, { recursive: true }));
  writeFileSync(join(folder, 'first.mjs'), first);
  writeFileSync(join(folder, 'rest.mjs'), rest);

  await import(join(folder, 'first.mjs'));
  // The initializer of "unused" must still run in the first half, although nothing reads its
  // result.
  assert.deepEqual(Reflect.get(globalThis, 'effects'), ['declared', 1]);
  const exported = await import(join(folder, 'rest.mjs'));
  // The first half left count at 1. Creating L steps it to 2 and 3, and remember(3) caches and
  // returns 4; count is read after that, hence 3.
  assert.deepEqual([new exported.L().value, exported.c], [4, 3]);
  // An imported name can't be assigned to, so reset has to stay beside count; the export then
  // shows the new value.
  exported.r();
  assert.equal(exported.c, 0);
});
