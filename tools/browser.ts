/** Finds or installs the Chromium in which the browser tests run. */
import { chromium } from '@playwright/test';
import { spawn } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/** Path of a Chromium on this machine. */
export function findBrowser(): string | undefined {
  const { CHROME_BIN, PATH = '' } = process.env;
  // A path in CHROME_BIN wins over the search and isn't checked here, so a wrong one shows only
  // when something tries to start it.
  if (CHROME_BIN) return CHROME_BIN;
  // the shell is the quickest: it draws no toolbar for each window
  const names = ['chromium-headless-shell', 'chromium', 'google-chrome', 'google-chrome-stable'];
  // The name counts before the folder: with a PATH of /a:/b the shell is looked for in /a and /b
  // before chromium is looked for in /a.
  const onPath = names.flatMap((name) => PATH.split(delimiter).map((folder) => join(folder, name)));
  return [...onPath, chromium.executablePath()].find((path) => existsSync(path));
}

interface Outcome {
  ok: boolean;
  output: string;
}

/**
 * Failure is a result here and not a rejection, which lets installBrowser go on to its next way.
 * Only the first resolve counts, so a close that follows an error changes nothing.
 */
function run(command: string, args: string[], seconds: number): Promise<Outcome> {
  return new Promise((resolve) => {
    const child = spawn(command, args, {
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
      stdio: ['ignore', 'pipe', 'pipe'],
      timeout: seconds * 1000,
    });
    let output = `${command} ${args.join(' ')}\n`;
    const keep = (text: Buffer) => (output += text);
    child.stdout.on('data', keep);
    child.stderr.on('data', keep);
    child.on('error', (error) => resolve({ ok: false, output: output + error.message }));
    // The code is null when a signal ended the child, as on a timeout, and that counts as failure
    // too.
    child.on('close', (code) => resolve({ ok: code === 0, output }));
  });
}

/**
 * Installs Debian's Chromium, which includes the libraries that it needs; Ubuntu's package of that name is an empty
 * shell.
 */
async function fromDebian(): Promise<Outcome> {
  const update = await run('apt-get', ['update'], 120);
  if (!update.ok) return update;
  return run(
    'apt-get',
    ['install', '--yes', '--no-install-recommends', 'chromium-headless-shell'],
    600,
  );
}

function fromPlaywright(asRoot: boolean): Promise<Outcome> {
  const cli = join('node_modules', '@playwright', 'test', 'cli.js');
  // With this option Playwright also installs system packages, which needs root.
  const libraries = asRoot && process.platform === 'linux' ? ['--with-deps'] : [];
  return run(process.execPath, [cli, 'install', ...libraries, 'chromium'], 600);
}

export async function installBrowser(): Promise<Outcome> {
  const asRoot = process.getuid?.() === 0;
  const system = existsSync('/etc/os-release') ? readFileSync('/etc/os-release', 'utf8') : '';
  const ways = [() => fromPlaywright(asRoot)];
  // The pattern must match a whole line, so a derivative with ID=ubuntu and ID_LIKE=debian doesn't
  // qualify. On Debian, Playwright's download remains as the second way.
  if (asRoot && /^ID=debian$/m.test(system)) ways.unshift(fromDebian);

  let output = '';
  for (const way of ways) {
    const outcome = await way();
    // Success of the command isn't enough: the browser must also be where findBrowser looks, or
    // the next way is tried.
    if (outcome.ok && findBrowser()) return outcome;
    output += outcome.output + '\n';
  }
  return { ok: false, output: output + 'Install Chromium, or name one in CHROME_BIN.\n' };
}
