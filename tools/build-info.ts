/**
 * Writes assets/build-info.json: which source this build was made of, and when. Without git only the version and the
 * date are known.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';

const file = new URL('../src/assets/build-info.json', import.meta.url);

function git(...args: string[]): string {
  try {
    return execFileSync('git', args, {
      cwd: import.meta.dirname,
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'ignore'],
    }).trim();
  } catch {
    return '';
  }
}

/** Formats day and month, hour and minute, and time zone: "21.03 17:52 UTC". */
function stamp(date: Date): string {
  const parts = new Intl.DateTimeFormat('en', {
    day: '2-digit',
    month: '2-digit',
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
    timeZoneName: 'short',
  }).formatToParts(date);
  const { day, month, hour, minute, timeZoneName } = Object.fromEntries(
    parts.map(({ type, value }) => [type, value]),
  );
  return `${day}.${month} ${hour}:${minute} ${timeZoneName}`;
}

export function writeBuildInfo(): void {
  const { version } = JSON.parse(
    readFileSync(new URL('../package.json', import.meta.url), 'utf8'),
  ) as { version: string };
  const last = (format: string) => git('log', '-1', `--format=${format}`);
  const info = {
    buildDate: stamp(new Date()),
    version,
    shortSHA: last('%h'),
    branch: git('branch', '--show-current'),
    lastCommitAuthor: last('%an'),
    lastCommitTime: last('%ci'),
    lastCommitTitle: last('%s'),
  };
  mkdirSync(new URL('.', file), { recursive: true });
  writeFileSync(file, JSON.stringify(info, null, 2) + '\n');
}

if (import.meta.main) writeBuildInfo();
