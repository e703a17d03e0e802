/**
 * Bundles the scripts of a build once more, into fewer files. `ng build` puts what several screens share into hundreds of
 * small files. A start then makes some sixty requests before it can show anything, and each of them costs a phone time.
 */
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { rolldown } from 'rolldown';

/**
 * Number of lazy parts of the app from which on the code that they share goes into one file, which comes with the first
 * screen of a signed-in user.
 */
const MANY = 20;

export async function mergeChunks(folder: string): Promise<void> {
  const page = join(folder, 'index.html');
  const html = readFileSync(page, 'utf8');
  const entry = /<script src="(main-[\w-]+\.js)"/.exec(html)?.[1];
  if (!entry) throw new Error(`${page} starts no script`);
  const scripts = new Set(readdirSync(folder).filter((name) => /^(main|chunk)-.*\.js$/.test(name)));

  const bundle = await rolldown({
    input: entry,
    // lazy files may then import from the first one
    preserveEntrySignatures: 'allow-extension',
    plugins: [
      {
        name: 'build-folder',
        resolveId(source) {
          const name = source.replace(/^\.\//, '');
          return scripts.has(name) ? name : { id: source, external: true };
        },
        load: (name) => readFileSync(join(folder, name), 'utf8'),
      },
    ],
  });
  const { output } = await bundle.generate({
    minify: { mangle: false, compress: false },
    codeSplitting: {
      groups: [
        { name: 'main', tags: ['$initial'], priority: 2 },
        { name: 'shared', minShareCount: MANY, priority: 1 },
      ],
    },
    chunkFileNames: 'chunk-[hash].js',
    entryFileNames: 'main-[hash].js',
  });
  await bundle.close();

  for (const name of scripts) rmSync(join(folder, name));
  for (const file of output) {
    writeFileSync(join(folder, file.fileName), file.type === 'chunk' ? file.code : file.source);
  }
  const main = output.find((file) => file.type === 'chunk' && file.isEntry)!.fileName;
  writeFileSync(page, html.replaceAll(entry, main));
}
