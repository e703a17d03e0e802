// Part of the app's interface, not used by its screens.

import { Service } from '@angular/core';
import { allEntries } from './wform-rules';
import type { WFormElementSpec } from './wform.model';

/** Finds the entries of a `wform` by the names of their controls, for a screen that wants to change them. */
@Service()
export class FormComponentLookupService {
  getFormComponentByName(
    entries: readonly (WFormElementSpec | WFormElementSpec[])[],
    name: string,
  ): WFormElementSpec | undefined {
    return allEntries(entries.flat()).find(({ input }) => input === name);
  }

  /** A name that isn't found is left out. */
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

  /** The fallback stands for an empty value, also for 0 and false. */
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
