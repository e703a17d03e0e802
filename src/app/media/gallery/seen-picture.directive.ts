import {
  afterRenderEffect,
  computed,
  DestroyRef,
  Directive,
  ElementRef,
  inject,
  input,
  output,
} from '@angular/core';
import { isOnServer } from '../../core/files';
import { NetworkService } from '../../core/network.service';
import { serverPathOf } from '../../offline/queue/save-body';
import { ConfigService } from '../../company/config.service';
import { SeenPicturesService } from './seen-pictures.service';

/** Shows the copy of a server picture in the browser's cache while the server can't be reached. */
@Directive({
  selector: 'img[seenPicture]',
  host: {
    '[attr.crossorigin]': 'crossOrigin()',
    '(load)': 'seen.remember(image.src)',
    '(error)': 'recall()',
  },
})
export class SeenPictureDirective {
  /** Address to which the picture's `src` is bound. */
  readonly seenPicture = input.required<string>();
  /** Emits when neither the server nor the cache has the picture. Use it in place of `error`. */
  readonly unavailable = output();

  protected readonly seen = inject(SeenPicturesService);
  protected readonly image: HTMLImageElement = inject(ElementRef).nativeElement;
  private readonly destroyRef = inject(DestroyRef);
  private readonly config = inject(ConfigService);
  private copy = '';

  /** Value of `crossorigin`, which lets the page read the picture's pixels. */
  protected readonly crossOrigin = computed(() =>
    isOnServer(this.seenPicture(), this.config.url()) ? 'anonymous' : null,
  );

  constructor() {
    const { isOnline } = inject(NetworkService);
    afterRenderEffect(() => {
      const [address, isThere] = [this.seenPicture(), isOnline()];
      if (!serverPathOf(address) || this.isLoaded) return;
      // on a dead line the picture neither loads nor fails
      if (!isThere) void this.showCopy();
      else if (this.image.complete) this.image.src = address; // it has failed, and the network is back
    });
    this.destroyRef.onDestroy(() => URL.revokeObjectURL(this.copy));
  }

  protected async recall(): Promise<void> {
    const address = this.seenPicture();
    if (serverPathOf(this.image.src) && (await this.showCopy())) return;
    if (!this.destroyRef.destroyed && address === this.seenPicture()) this.unavailable.emit();
  }

  private get isLoaded(): boolean {
    return this.image.complete && this.image.naturalWidth > 0;
  }

  /** Shows the cached copy. Returns false when there is none. */
  private async showCopy(): Promise<boolean> {
    const { src } = this.image;
    const bytes = await this.seen.read(src).catch(() => undefined);
    if (this.destroyRef.destroyed || src !== this.image.src || this.isLoaded) return true;
    if (!bytes) return false;
    URL.revokeObjectURL(this.copy);
    this.image.src = this.copy = URL.createObjectURL(bytes);
    return true;
  }
}
