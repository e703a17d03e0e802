// Installs what is missing before a command runs. Works with any Node from 20 on.
import { spawnSync } from 'node:child_process';
import { readFileSync } from 'node:fs';

/** Packages by folder, as a lock file lists them; none when there is no such file. */
function packages(lockFile) {
  try {
    return JSON.parse(readFileSync(lockFile, 'utf8')).packages;
  } catch {
    return {};
  }
}

const installed = packages('node_modules/.package-lock.json');
const missing = Object.entries(packages('package-lock.json')).some(
  ([folder, { version, optional }]) =>
    folder && (installed[folder] ? installed[folder].version !== version : !optional),
);

function run(command, args) {
  const { status } = spawnSync(command, args, { stdio: ['ignore', 'inherit', 'inherit'] });
  if (status !== 0) process.exit(status ?? 1);
}

if (missing) {
  console.log('Installing the packages that are missing, which needs the network …');
  const npm = process.env.npm_execpath; // set by npm
  const quiet = ['--loglevel=error', '--no-audit', '--no-fund'];
  // by default npm waits for more than a minute before it says that it reaches no registry
  run(process.execPath, [npm, 'ci', ...quiet, '--fetch-retry-maxtimeout=10000']);
}

// the app loads its texts by language, and the flags in one file; both are kept one by one
for (const tool of ['tools/texts.ts', 'tools/flags.ts']) run('node_modules/node/bin/node', [tool]);
