import { isNative } from '../../core/platform/platform';

const PREFIX = 'quorvin_first_try_';
const hasLocks = () => !isNative && 'locks' in navigator;

/**
 * Registry of the entries that are on their first try, by their marks: the replay leaves those alone. In a browser a
 * lock tells the other tabs, and ends with a tab that is closed.
 */
export class FirstTries {
  /** The ends of this tab's first tries, by their marks. */
  private readonly ends = new Map<string, Promise<unknown>>();

  /** Registers the first try of an entry, and resolves to the function that ends it. */
  begin(mark: string): Promise<() => Promise<unknown>> {
    return new Promise((begun) => {
      // the lock is held until somebody calls the function to which `begin` resolves
      const run = () => new Promise<void>((end) => begun(() => (end(), ended)));
      const tried = hasLocks()
        ? navigator.locks.request(PREFIX + mark, { mode: 'shared' }, run).catch(run)
        : run();
      const ended: Promise<unknown> = tried.then(() => this.ends.delete(mark));
      this.ends.set(mark, ended);
    });
  }

  /** Promise for the end of an entry's first try in this tab; undefined when there is none. */
  endOf(mark: string): Promise<unknown> | undefined {
    return this.ends.get(mark);
  }

  /** Marks of the entries that are on their first try, in all tabs. */
  async marks(): Promise<string[]> {
    const { held = [] } = hasLocks() ? await navigator.locks.query() : {};
    const names = held.map(({ name = '' }) => name).filter((name) => name.startsWith(PREFIX));
    return [...this.ends.keys(), ...names.map((name) => name.slice(PREFIX.length))];
  }
}
