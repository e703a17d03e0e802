/**
 * Shortens the scripts in dist/ by a twentieth. The build joins files that were shortened one by one, whose names then
 * clash and grow long again. What the first script holds only for later ones goes into a script of its own.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { minifySync } from 'rolldown/utils';
import { splitScript } from './split-script.ts';

const folder = new URL('../dist/', import.meta.url);
const names = readdirSync(folder).filter((name) => name.endsWith('.js'));
const read = (name: string) => readFileSync(new URL(name, folder), 'utf8');

function write(name: string, script: string): void {
  const { code, errors } = minifySync(name, script, { module: true });
  if (errors.length) throw new Error(`${name}: ${errors[0]?.message}`);
  writeFileSync(new URL(name, folder), code);
}

const main = names.find((name) => name.startsWith('main'))!;
const later = main.replace('main', 'later');
if (names.includes(later)) throw new Error('This build has been shortened already.');

const { first, rest } = splitScript(read(main), main);
write(main, first);
write(later, rest);
for (const name of names.filter((name) => name !== main)) {
  write(name, read(name).replaceAll(`./${main}`, `./${later}`));
}
