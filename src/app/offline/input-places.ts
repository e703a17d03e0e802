import { isNative } from '../core/platform/platform';

const LOCK = 'quorvin_typed_';
/** Key in the tab's session storage, which outlasts a reload. */
const KEY = 'input_place';

/**
 * Numbered places for what is typed, so that two tabs with the same form don't overwrite each other's input. A tab holds
 * its places with locks, which end with it: the next tab may then go on with the input that it has left there.
 */
export class InputPlaces {
  private readonly taken = new Set<number>();
  private readonly releases: (() => void)[] = [];
  private found?: Promise<number>;

  constructor() {
    // Safari keeps a page that is left for the back button, and its locks with it
    addEventListener('pagehide', ({ persisted }) => {
      if (persisted) this.releases.splice(0).forEach((release) => release());
    });
    addEventListener('pageshow', ({ persisted }) => {
      if (persisted) this.taken.forEach((place) => void this.lock(place));
    });
  }

  /** This tab's own place, which stays the same after a reload. */
  own(): Promise<number> {
    return (this.found ??= this.find());
  }

  /** Takes a place over. False while another tab holds it. */
  async take(place: number): Promise<boolean> {
    if (!this.taken.has(place) && (await this.lock(place))) this.taken.add(place);
    return this.taken.has(place);
  }

  private async find(): Promise<number> {
    let place = Number(sessionStorage.getItem(KEY)) || 1;
    if (!(await this.take(place))) for (place = 1; !(await this.take(place));) place++;
    sessionStorage.setItem(KEY, String(place));
    return place;
  }

  private lock(place: number): Promise<boolean> {
    if (isNative || !('locks' in navigator)) return Promise.resolve(true);
    return new Promise((resolve) => {
      const hold = (lock: Lock | null) => {
        resolve(!!lock);
        return lock && new Promise<void>((release) => this.releases.push(release));
      };
      navigator.locks.request(LOCK + place, { ifAvailable: true }, hold).catch(() => resolve(true));
    });
  }
}
