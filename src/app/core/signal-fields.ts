import { signal, WritableSignal } from '@angular/core';

export type SignalFields<T> = {
  readonly [Name in keyof T]: WritableSignal<T[Name]>;
} & {
  /** Gives the fields new values; those that are undefined stay. */
  assign(values: Partial<T>): void;
};

/** Makes a base class with a signal for each field of the record, holding its value. */
export function signalFields<T extends object>(defaults: T): new () => SignalFields<T> {
  class Fields {
    constructor() {
      for (const [name, value] of Object.entries(defaults)) {
        Object.defineProperty(this, name, { value: signal(value), enumerable: true });
      }
    }

    assign(this: Record<string, WritableSignal<unknown>>, values: Partial<T>): void {
      for (const [name, value] of Object.entries(values)) {
        if (value !== undefined) this[name].set(value);
      }
    }
  }
  return Fields as unknown as new () => SignalFields<T>;
}
