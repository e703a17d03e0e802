import { effect, linkedSignal, untracked } from '@angular/core';
import { areIdsEqual } from '../../../core/records';
import type { Listed } from '../../../offline/lists/pager';

interface Choice<T> {
  id?: number;
  record?: T;
  /** Whether the record was looked up, but isn't available. */
  isMissing?: boolean;
}

/**
 * The choice of a record picker: the one from the screen until the user chooses. A record is looked up if only its id
 * is known.
 */
export function chosenRecord<T extends Listed>(
  given: () => Choice<T>,
  lookUp: (id: number) => Promise<T | null | undefined>,
) {
  const choice = linkedSignal<Choice<T>, Choice<T>>({
    source: given,
    // a screen that binds the choice back, or only its id, doesn't change it
    computation: (now, before) =>
      before && !now.record && areIdsEqual(now.id, before.value.id) ? before.value : now,
  });
  effect(async () => {
    const wanted = choice();
    const { id, record, isMissing } = wanted;
    if (!id || record || isMissing) return;
    const found = (await untracked(() => lookUp(id))) ?? undefined;
    if (choice() === wanted) choice.set({ id, record: found, isMissing: !found });
  });
  return choice;
}

/** Puts the chosen record first in the list, even if its page isn't loaded. */
export function chosenFirst<T extends Listed>(rows: T[], chosen: T | undefined): T[] {
  if (!chosen) return rows;
  const listed = rows.find(({ _id }) => _id === chosen._id);
  return [listed ?? chosen, ...rows.filter((row) => row !== listed)];
}
