import { Utils } from '@formio/js/form';

/** Maximum number of rounds in which changes may follow from each other: a field may count its own calculations. */
const MOST_ROUNDS = 20;

/** The renderer's debounced functions that wait for the user to pause. */
const pending = new Set<{ flush(): unknown }>();

/** Whether the user is drawing a stroke, until which changes wait. */
let isHeld = false;

/** Lets changes wait until the user lifts the pen. */
export function holdChanges(): void {
  isHeld = true;
  for (const end of ['pointerup', 'pointercancel']) addEventListener(end, release, { once: true });
}
const release = () => (isHeld = false);

/** Takes note of the renderer's debounced functions, which it has no way to flush. */
export function watchPendingChanges(): void {
  const lodash = Utils._;
  const { debounce } = lodash;
  lodash.debounce = (run: (...given: unknown[]) => unknown, ...settings: unknown[]) => {
    const debounced = debounce(
      (...given: unknown[]): unknown => {
        if (isHeld) return debounced(...given);
        pending.delete(debounced);
        return run(...given);
      },
      ...settings,
    );
    const call = (...given: unknown[]) => {
      pending.add(debounced);
      return debounced(...given);
    };
    return Object.assign(call, debounced);
  };
}

/**
 * Applies all that follows from what the user has typed: calculated values, and fields that a condition shows or hides.
 * The renderer does so a fifth of a second later, and again for each value that follows from another.
 */
export function applyPendingChanges(): void {
  isHeld = false;
  for (let round = 0; pending.size && round < MOST_ROUNDS; round++) {
    for (const change of [...pending]) {
      pending.delete(change);
      change.flush();
    }
  }
}
