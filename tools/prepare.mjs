// Installs what is missing before a command runs. Works with any Node from 20 on.
import { spawnSync } from 'node:child_process';
import { existsSync, statSync } from 'node:fs';

const done = 'node_modules/.package-lock.json';
if (!existsSync(done) || statSync(done).mtimeMs < statSync('package-lock.json').mtimeMs) {
  const npm = process.env.npm_execpath; // set by npm
  const { status } = spawnSync(process.execPath, [npm, 'ci', '--loglevel=error'], {
    stdio: 'inherit',
  });
  process.exit(status ?? 1);
}
