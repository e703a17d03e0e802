import { isNative } from '../core/platform/platform';

const PREFIX = 'quorvin_first_try_';
const hasLocks = () => !isNative && 'locks' in navigator;

/**
 * Knows which held calls are on their first try, by their marks: the replay leaves those alone. In a browser a lock
 * tells the other tabs, and ends with a tab that is closed.
 */
export class FirstTries {
  private readonly own = new Map<string, Promise<unknown>>();

  /** Gives the function that ends the try. */
  begin(mark: string): Promise<() => Promise<unknown>> {
    return new Promise((begun) => {
      const run = () => new Promise<void>((end) => begun(() => (end(), ended)));
      const tried = hasLocks()
        ? navigator.locks.request(PREFIX + mark, { mode: 'shared' }, run).catch(run)
        : run();
      const ended: Promise<unknown> = tried.then(() => this.own.delete(mark));
      this.own.set(mark, ended);
    });
  }

  /** The end of a try of this tab; nothing when there is no such try. */
  endOf(mark: string): Promise<unknown> | undefined {
    return this.own.get(mark);
  }

  /** Of all tabs. */
  async marks(): Promise<string[]> {
    const { held = [] } = hasLocks() ? await navigator.locks.query() : {};
    const names = held.map(({ name = '' }) => name).filter((name) => name.startsWith(PREFIX));
    return [...this.own.keys(), ...names.map((name) => name.slice(PREFIX.length))];
  }
}
