// Installs what is missing before a command runs. Works with any Node from 20 on.
import { spawnSync } from 'node:child_process';
import { existsSync, statSync } from 'node:fs';

const done = 'node_modules/.package-lock.json';
if (!existsSync(done) || statSync(done).mtimeMs < statSync('package-lock.json').mtimeMs) {
  const npm = process.env.npm_execpath; // set by npm
  const { status } = spawnSync(process.execPath, [npm, 'ci', '--loglevel=error'], {
    stdio: 'inherit',
  });
  if (status !== 0) process.exit(status ?? 1);
}

// the app loads its texts by language; they are kept by subject
const { status } = spawnSync('node_modules/.bin/node', ['tools/texts.ts'], { stdio: 'inherit' });
process.exit(status ?? 1);
