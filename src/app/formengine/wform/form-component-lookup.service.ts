// Part of the app's interface, not used by its screens.

import { Service } from '@angular/core';
import { allEntries } from './wform-rules';
import type { WFormElementSpec } from './wform.model';

/** Finds entries of a `wform` by the names of their controls, for screens that change them. */
@Service()
export class FormComponentLookupService {
  getFormComponentByName(
    entries: readonly (WFormElementSpec | WFormElementSpec[])[],
    name: string,
  ): WFormElementSpec | undefined {
    return allEntries(entries.flat()).find(({ input }) => input === name);
  }

  /** The entries by the names of their controls. Names that aren't found are left out. */
  getComponentsMap(
    names: readonly string[],
    entries: readonly WFormElementSpec[],
  ): Map<string, WFormElementSpec> {
    return new Map(
      names.flatMap((name) => {
        const entry = this.getFormComponentByName(entries, name);
        return entry ? [[name, entry] as const] : [];
      }),
    );
  }

  /** Sets an entry's value. `fallback` replaces any falsy value, even 0 and false. */
  setComponent(
    entries: ReadonlyMap<string, WFormElementSpec>,
    name: string,
    value: unknown,
    fallback?: unknown,
  ): void {
    const entry = entries.get(name);
    if (entry) entry.set = value || fallback;
  }
}
