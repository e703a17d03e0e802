/**
 * Bundles the scripts of a build once more, into fewer files. `ng build` puts what several screens share into hundreds of
 * small files. A start then makes some sixty requests before it can show anything, and each of them costs a phone time.
 */
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type OutputChunk, rolldown } from 'rolldown';

/**
 * Number of lazy parts of the app from which on the code that they share goes into one file, which comes with the first
 * screen of a signed-in user.
 */
const MANY = 20;

/**
 * What the first screen of a signed-in user is made of, by the names that its files export: the routes and the dashboard
 * of each role, and for both the reader of the company's configuration and the frame. The texts come on top. The browser
 * then loads it all beside the main script. Otherwise it would find each part only in the one before, and a slow network
 * would delay them one after another.
 */
const FIRST_SCREENS = {
  estimator: ['estimatorRoutes', 'EstimatorDashboardComponent'],
  worker: ['fieldworkerRoutes', 'FwDashboardComponent'],
};
const EVERY_FIRST_SCREEN = ['readConfiguration', 'UserLayoutComponent'];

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
  const chunks = output.filter((file) => file.type === 'chunk');
  const main = chunks.find(({ isEntry }) => isEntry)!.fileName;
  const whole = html.replaceAll(entry, main).replace('</head>', `${preloads(chunks)}</head>`);
  writeFileSync(page, whole);
}

/** A script that has the browser load the first screen of whoever is signed in. The sign-in page needs none of it. */
function preloads(chunks: OutputChunk[]): string {
  const filesOf = (names: string[]) => {
    const files = new Set<string>();
    const add = (chunk: OutputChunk) => {
      if (chunk.isEntry || files.has(chunk.fileName)) return;
      files.add(chunk.fileName);
      for (const file of chunk.imports) add(chunks.find(({ fileName }) => fileName === file)!);
    };
    for (const name of names) {
      const chunk = chunks.find(({ exports }) => exports.includes(name));
      if (!chunk) throw new Error(`No script of the build exports ${name}`);
      add(chunk);
    }
    return [...files];
  };
  const { en: english, ...others } = textsIn(chunks.find(({ isEntry }) => isEntry)!);
  const files = Object.entries(FIRST_SCREENS).map(([role, names]) => [
    role,
    [...filesOf([...EVERY_FIRST_SCREEN, ...names]), english],
  ]);
  return `<script>
      // the first screen of a signed-in user, beside the main script
      if (localStorage.getItem('quorv_user_id')) {
        var role = JSON.parse(localStorage.getItem('quorv_http_headers') || '{}').role;
        var texts = ${JSON.stringify(others)}[localStorage.getItem('quorvin_lang')] || [];
        (${JSON.stringify(Object.fromEntries(files))}[role] || []).concat(texts).forEach(function (file) {
          var link = document.createElement('link');
          link.rel = 'modulepreload';
          link.href = file;
          document.head.append(link);
        });
      }
    </script>`;
}

/** The files of the app's texts, by language. English fills the gaps of the others. */
function textsIn({ code }: OutputChunk): Record<string, string> {
  const files = code.matchAll(/\b(en|sp|fr|ar): ?\(\) ?=> ?import\([`'"]\.\/([\w-]+\.js)/g);
  const texts = Object.fromEntries([...files].map(([, language, file]) => [language, file]));
  if (!texts.en) throw new Error('The main script names no file of texts');
  return texts;
}
