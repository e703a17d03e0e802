import { inject, Injector, ProviderToken } from '@angular/core';

/**
 * Returns a function that loads a service on first use. Unlike Angular's `injectAsync` it loads again after a failure:
 * otherwise a tap without network would break the service until the app's next start.
 */
export function injectLazy<T>(load: () => Promise<ProviderToken<T>>): () => Promise<T> {
  const injector = inject(Injector);
  return async () => injector.get(await load());
}
