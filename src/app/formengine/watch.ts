import { signal } from '@angular/core';
import type { FormFieldSetting } from './form.model';

/**
 * Puts signals behind the members of a record: whoever reads one in a template is drawn again when it is assigned to,
 * also when what it holds was only changed in place. A member with a getter of its own keeps it.
 */
export function watch<T extends object>(record: T, members: readonly (keyof T)[]): T {
  for (const name of members) {
    if (Object.getOwnPropertyDescriptor(record, name)?.get) continue;
    const value = signal(record[name], { equal: () => false });
    Object.defineProperty(record, name, {
      get: value,
      set: value.set,
      enumerable: true,
      configurable: false,
    });
  }
  return record;
}

/** A setting that is read again whenever a signal in it changes. */
export const follow = (name: string, read: () => unknown): FormFieldSetting => ({
  name,
  get value() {
    return read();
  },
});
