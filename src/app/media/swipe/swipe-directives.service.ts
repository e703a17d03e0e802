import { Service } from '@angular/core';

/** A swipe gesture that others can suspend. */
export interface Swipe {
  preventSwipe: boolean;
}

export const SwipeDirectiveKeys = Object.freeze({ gallery: 'gallery' });

/** The swipe gestures on the screen, so that a screen or another gesture can suspend one. */
@Service()
export class SwipeDirectivesService {
  /** The edge swipe of the signed-in frame. A screen that suspends it must allow it again when it is left. */
  globalSwipeDirective?: Swipe;
  private readonly named = new Map<string, Swipe>();

  setDirective(directive: Swipe): void {
    this.globalSwipeDirective = directive;
  }

  /** Registers a swipe. The first one with a key stays. */
  addDirective(key: string, directive: Swipe): void {
    if (!this.instanceAlreadyStored(key)) this.named.set(key, directive);
  }

  getDirective(key: string): Swipe | undefined {
    return this.named.get(key);
  }

  instanceAlreadyStored(key: string): boolean {
    return this.named.has(key);
  }

  removeSwipe(key: string): void {
    this.named.delete(key);
  }

  toggleGlobalSwipe(allow = true): void {
    if (this.globalSwipeDirective) this.globalSwipeDirective.preventSwipe = !allow;
  }

  toggleGallerySwipe(allow = true): void {
    const gallery = this.getDirective(SwipeDirectiveKeys.gallery);
    if (gallery) gallery.preventSwipe = !allow;
  }

  // Part of the service's interface, not used by the app's screens.

  clearAllStored(): void {
    this.named.clear();
  }
}
