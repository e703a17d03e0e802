import { Service } from '@angular/core';

/** Milliseconds that a save waits for the places of its addresses. */
const PATIENCE = 3000;

/** The addresses on the screen that were typed, so that nobody knows yet where they lie. */
@Service()
export class TypedAddresses {
  private readonly lookups = new Set<() => Promise<void>>();

  /** `locate` looks the address up and reports it with its position. Gives what ends the entry. */
  add(locate: () => Promise<void>): () => void {
    this.lookups.add(locate);
    return () => this.lookups.delete(locate);
  }

  /** Nothing when all are known. Whoever saves waits for it, and reads the addresses afterwards. */
  located(): Promise<unknown> | undefined {
    if (!this.lookups.size) return undefined;
    const found = Promise.all([...this.lookups].map((locate) => locate()));
    return Promise.race([found, new Promise((resolve) => setTimeout(resolve, PATIENCE))]);
  }
}
