import { signal } from '@angular/core';
import type { FormFieldSetting } from './form.model';

/**
 * Backs the members of a record with signals, so that a template that reads one is rendered again after every
 * assignment, even of the same object. Members that already have a getter aren't changed.
 */
export function makeReactive<T extends object>(record: T, members: readonly (keyof T)[]): T {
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

/** A field setting whose value is read again whenever a signal in it changes. */
export const reactiveSetting = (name: string, read: () => unknown): FormFieldSetting => ({
  name,
  get value() {
    return read();
  },
});

/** A field's settings: fixed values, and functions that are called again whenever a signal in them changes. */
export const settings = (
  fixed: Record<string, unknown>,
  live: Record<string, () => unknown> = {},
): FormFieldSetting[] => [
  ...Object.entries(fixed).map(([name, value]) => ({ name, value })),
  ...Object.entries(live).map(([name, read]) => reactiveSetting(name, read)),
];
