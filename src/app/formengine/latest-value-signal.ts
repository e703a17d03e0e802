import { computed, effect, Signal, signal, untracked } from '@angular/core';
import { from, isObservable, Observable } from 'rxjs';

/** A value, or an observable or a promise of it. */
export type MaybeAsync<T> = T | Observable<T> | Promise<T>;

const isComing = <T>(source: MaybeAsync<T>): source is Observable<T> | Promise<T> =>
  isObservable(source) || source instanceof Promise;

/**
 * The latest value of a setting that may be an observable or a promise; undefined until the first one arrives. Call it
 * in an injection context.
 */
export function latestValueSignal<T>(read: () => MaybeAsync<T> | undefined): Signal<T | undefined> {
  const source = computed(read);
  // a stream may bring the same list again, changed in place
  const brought = signal<{ by: unknown; value: T } | undefined>(undefined);

  effect((onCleanup) => {
    const by = source();
    if (!isComing(by)) return;
    const subscription = untracked(() =>
      from(by).subscribe({
        next: (value) => brought.set({ by, value: value as T }),
        error: console.error,
      }),
    );
    onCleanup(() => subscription.unsubscribe());
  });

  return computed(() => {
    const [given, last] = [read(), brought()];
    const value = isComing(given) ? (last?.by === source() ? last?.value : undefined) : given;
    return (Array.isArray(value) ? [...value] : value) as T | undefined;
  });
}
