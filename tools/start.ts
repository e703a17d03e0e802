/** `npm start`: the development server and the app, until Ctrl+C. */
import { type ChildProcess, spawn } from 'node:child_process';
import { createConnection } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { writeBuildInfo } from './build-info.ts';

const app = { name: 'The app', port: 4200, path: '/' };
const server = { name: 'The development server', port: 3000, path: '/app/settings/online' };

const running = new Set<ChildProcess>();

/** Ends the running child processes, then this program. */
function stop(code: number): void {
  process.exitCode = code;
  for (const child of running) child.kill();
}

function run(name: string, args: string[], env: NodeJS.ProcessEnv) {
  // the channel closes however this program ends, and the child goes with it
  const endTogether = `--import=data:text/javascript,process.on('disconnect',()=>process.exit())`;
  const child = spawn(process.execPath, [endTogether, ...args], {
    env: { ...process.env, ...(process.stderr.isTTY && { FORCE_COLOR: '1' }), ...env },
    // the addresses that both print are told below
    stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
  });
  running.add(child);
  // last words of what was told to end are of no use
  child.stderr?.on('data', (text) => process.exitCode === undefined && process.stderr.write(text));
  child.on('close', () => {
    running.delete(child);
    if (process.exitCode !== undefined) return;
    console.error(`${name} has ended, so everything ends.`);
    stop(1);
  });
}

function isTaken(port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = createConnection({ port, host: 'localhost' });
    socket.on('connect', () => resolve(true)).on('error', () => resolve(false));
    socket.on('connect', () => socket.destroy());
  });
}

async function answers({ port, path }: typeof app): Promise<void> {
  while (process.exitCode === undefined) {
    const reply = await fetch(`http://localhost:${port}${path}`).catch(() => undefined);
    if (reply?.ok) return;
    await wait(100);
  }
}

for (const { name, port } of [server, app]) {
  if (!(await isTaken(port))) continue;
  console.error(`${name} needs port ${port}, which another program is using: end that one first.`);
  process.exit(1);
}

writeBuildInfo();
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => stop(0));

console.log('Building the app …');
run(server.name, ['server/main.ts'], { PORT: String(server.port), DEV_AIDS: '1' });
// `ng` takes PORT for its own
run(app.name, ['node_modules/@angular/cli/bin/ng.js', 'serve'], { PORT: undefined });

await Promise.all([answers(server), answers(app)]);
if (process.exitCode === undefined) {
  console.log(`
  Quorvin runs at http://localhost:${app.port}

  Company ID     fernhollow
  Estimator      olivia.hart@example.com
  Field worker   diego.ramos@example.com
  Password       fernhollow

  Ctrl+C ends it.
`);
}
