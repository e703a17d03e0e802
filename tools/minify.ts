/**
 * Shortens the scripts in dist/ by a twentieth. The build joins files that were shortened one by one, whose names then
 * clash and grow long again.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { minifySync } from 'rolldown/utils';

const folder = new URL('../dist/', import.meta.url);

for (const name of readdirSync(folder).filter((name) => name.endsWith('.js'))) {
  const file = new URL(name, folder);
  const { code, errors } = minifySync(name, readFileSync(file, 'utf8'), { module: true });
  if (errors.length) throw new Error(`${name}: ${errors[0]?.message}`);
  writeFileSync(file, code);
}
