/** Pixels from the end of a chat in which the user counts as being there. */
const AT_END = 2;

/**
 * Keeps the visible messages in place when the box changes its height, for a keyboard, or when older messages are added
 * above. It holds the scroll position by its distance from the end.
 */
export class EndHold {
  /** Pixels of content below the visible part. */
  private below = 0;
  /** Whether the box is scrolling smoothly to its end. */
  private isGliding = false;
  private width?: number;

  constructor(
    private readonly box: HTMLElement,
    /** Called when less than a screen of messages is left above. */
    private readonly onNearStart: () => void,
    ended: AbortSignal,
  ) {
    const options = { passive: true, signal: ended };
    box.addEventListener('scroll', () => this.note(), options);
    for (const type of ['wheel', 'touchmove', 'pointerdown'])
      box.addEventListener(type, () => (this.isGliding = false), options);
    const resizes = new ResizeObserver(() => this.restore());
    resizes.observe(box);
    ended.addEventListener('abort', () => resizes.disconnect());
  }

  restore(): void {
    const { box } = this;
    this.width = box.clientWidth;
    if (this.isGliding) return this.toEnd();
    box.scrollTop = box.scrollHeight - box.clientHeight - this.below;
    this.askNearStart();
  }

  toEnd(behavior: ScrollBehavior = 'smooth'): void {
    this.below = 0;
    this.isGliding = behavior === 'smooth';
    this.box.scrollTo({ top: this.box.scrollHeight, behavior });
    this.askNearStart();
  }

  private note(): void {
    const { scrollHeight, clientHeight, clientWidth, scrollTop } = this.box;
    // the browser scrolls by itself when the phone is turned; `restore` follows
    if (clientWidth !== this.width) return;
    const below = scrollHeight - clientHeight - scrollTop;
    if (below < AT_END) this.isGliding = false;
    if (!this.isGliding) this.below = below;
    this.askNearStart();
  }

  private askNearStart(): void {
    const { scrollTop, clientHeight } = this.box;
    if (!this.isGliding && scrollTop < clientHeight) this.onNearStart();
  }
}
