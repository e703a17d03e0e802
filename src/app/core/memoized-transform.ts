import { computed, Signal } from '@angular/core';

/**
 * Memoizes the `transform` of an impure pipe. It recomputes only when an argument or a signal that it reads, such as a
 * company setting, has changed, so that a row of a long list costs only a comparison.
 */
export function memoizedTransform<A extends unknown[], T>(
  work: (...args: A) => T,
): (...args: A) => T {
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
