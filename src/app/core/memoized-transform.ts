import { computed, Signal } from '@angular/core';

/**
 * The transformation of a pipe that isn't pure: it follows the signals that it reads, the company's settings, and still
 * works only when one of them or an argument has changed. A row of a long list costs a comparison.
 */
export function follow<A extends unknown[], T>(work: (...args: A) => T): (...args: A) => T {
  let last: A | undefined;
  let result: Signal<T>;
  return (...args) => {
    if (args.length !== last?.length || args.some((arg, index) => !Object.is(arg, last![index]))) {
      last = args;
      result = computed(() => work(...args));
    }
    return result();
  };
}
