/** `npm run build`: the app as it is released, in dist/. It takes the options of `ng build`. */
import { spawnSync } from 'node:child_process';
import { writeBuildInfo } from './build-info.ts';
import { mergeChunks } from './merge-chunks.ts';

writeBuildInfo();
const ng = ['node_modules/@angular/cli/bin/ng.js', 'build', ...process.argv.slice(2)];
const { status } = spawnSync(process.execPath, ng, { stdio: 'inherit' });
if (status === 0) await mergeChunks('dist');
else process.exitCode = status ?? 1;
