import { effect, linkedSignal, untracked } from '@angular/core';
import { areIdsEqual } from '../../../core/records';
import type { Listed } from '../../../offline/lists/pager';

interface Choice<T> {
  id?: number;
  record?: T;
  /** The record has been looked for, and isn't to be had. */
  isMissing?: boolean;
}

/** A picker's choice: what the screen gives, until the user chooses. A record known by its id alone is looked up. */
export function chosenRecord<T extends Listed>(
  given: () => Choice<T>,
  lookUp: (id: number) => Promise<T | null | undefined>,
) {
  const choice = linkedSignal<Choice<T>, Choice<T>>({
    source: given,
    // a screen that writes the choice back, or only its id, has nothing new to tell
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

/** The chosen record leads the list, wherever its page is. */
export function chosenFirst<T extends Listed>(rows: T[], chosen: T | undefined): T[] {
  if (!chosen) return rows;
  const listed = rows.find(({ _id }) => _id === chosen._id);
  return [listed ?? chosen, ...rows.filter((row) => row !== listed)];
}
