import { effect, Signal, signal, Type } from '@angular/core';

/**
 * Loads a component for `ngComponentOutlet` when it is first needed. Prefer `@defer`; this is for what lives as long as
 * the page, because a `@defer` block never retries a failed load. Must be called in an injection context.
 */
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
