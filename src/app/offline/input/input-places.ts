import { isNative } from '../../core/platform/platform';

const LOCK = 'quorvin_typed_';
/** Key in the tab's session storage, which outlasts a reload. */
const KEY = 'input_place';

const hasLocks = () => !isNative && 'locks' in navigator;

/** Without locks, all tabs share one place. */
const newPlace = () => (hasLocks() ? Date.now() : 1);

/**
 * Numbered places for what is typed, so that two tabs with the same form don't overwrite each other's input. A tab locks
 * its place until it is closed. Then another tab may take over the input that was left there.
 */
export class InputPlaces {
  private release?: () => void;
  private ownPlace?: Promise<number>;
  /** This tab's own place, once it has one. */
  found?: number;

  constructor() {
    // Safari keeps a page that the user has left, with its lock, in case they come back
    addEventListener('pagehide', ({ persisted }) => persisted && this.release?.());
    addEventListener('pageshow', ({ persisted }) => {
      if (persisted) void this.ownPlace?.then((place) => this.hold(place));
    });
  }

  /** This tab's own place, which stays the same after a reload. */
  own(): Promise<number> {
    return (this.ownPlace ??= this.find());
  }

  /** Does something with a place that no open tab has. False while one has it. */
  async whileFree(place: number, work: () => Promise<boolean>): Promise<boolean> {
    if (!hasLocks()) return work();
    // shared, as several forms may be opened together
    const options = { mode: 'shared', ifAvailable: true } as const;
    return navigator.locks
      .request(LOCK + place, options, async (lock) => !!lock && work())
      .catch(work);
  }

  private async find(): Promise<number> {
    // A new tab gets a new place: a browser may end a tab in the background, and start it again when the user returns.
    let place = Number(sessionStorage.getItem(KEY)) || newPlace();
    while (!(await this.hold(place))) place = newPlace();
    try {
      sessionStorage.setItem(KEY, String(place));
    } catch (error) {
      console.error(error); // the device is full
    }
    return (this.found = place);
  }

  /** Holds a place until the tab ends. False while another tab has it. */
  private hold(place: number): Promise<boolean> {
    if (!hasLocks()) return Promise.resolve(true);
    return new Promise((resolve) => {
      const hold = (lock: Lock | null) => {
        resolve(!!lock);
        return lock && new Promise<void>((release) => (this.release = release));
      };
      navigator.locks.request(LOCK + place, { ifAvailable: true }, hold).catch(() => resolve(true));
    });
  }
}
