/** `npm run build`: the app as it is released, in dist/. It takes the options of `ng build`. */
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { writeBuildInfo } from './build-info.ts';
import { mergeChunks } from './merge-chunks.ts';

const { values } = parseArgs({ strict: false, options: { 'output-path': { type: 'string' } } });
const path = values['output-path'];
// `ng build` puts the pages into a folder of their own there
const folder = path ? join(`${path}`, 'browser') : 'dist';

writeBuildInfo();
const ng = ['node_modules/@angular/cli/bin/ng.js', 'build', ...process.argv.slice(2)];
const { status } = spawnSync(process.execPath, ng, { stdio: 'inherit' });
if (status === 0) await mergeChunks(folder);
else process.exitCode = status ?? 1;
