import { Service } from '@angular/core';

/** Maximum milliseconds for which most forms wait until typed addresses are located. */
const PATIENCE = 3000;

/** The typed addresses on the screen whose positions aren't known yet. */
@Service()
export class TypedAddresses {
  private readonly lookups = new Set<() => Promise<void>>();

  /** Registers a typed address. `locate` looks up its position and reports it. The returned function removes it. */
  add(locate: () => Promise<void>): () => void {
    this.lookups.add(locate);
    return () => this.lookups.delete(locate);
  }

  /** Locates all typed addresses before a save, which reads them afterwards. Returns undefined if none is left. */
  located(patience = PATIENCE): Promise<unknown> | undefined {
    if (!this.lookups.size) return undefined;
    const found = Promise.all([...this.lookups].map((locate) => locate()));
    return Promise.race([found, new Promise((resolve) => setTimeout(resolve, patience))]);
  }
}
