import { effect, Signal, signal, Type } from '@angular/core';

/** A component that is fetched once it is needed, and stays; for `ngComponentOutlet`. Runs in an injection context. */
export function loadWhen<T>(
  needed: () => unknown,
  load: () => Promise<Type<T>>,
): Signal<Type<T> | null> {
  const component = signal<Type<T> | null>(null);
  effect(() => {
    if (needed()) load().then(component.set, console.error);
  });
  return component.asReadonly();
}
