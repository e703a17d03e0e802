/*
 * Holds the state of one file's display: loading, shown or failed. A new address starts it over,
 * and a file without one has failed from the start. Text is fetched here and kept for the
 * template. When the network comes back, a failed file returns to loading, which also makes the
 * effect read a text again.
 */
import {
  Component,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  output,
  untracked,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { fetchBytes } from '../../core/bytes';
import { NetworkService } from '../../core/network.service';
import { IconComponent } from '../../core/ui/icon.component';
import { SafeUrlPipe } from '../../core/ui/safe-url.pipe';
import { fileIcon } from '../file-icon';
import { ZoomPinchPanDirective } from '../zoom/zoom-pinch-pan.directive';
import { GalleryItem, isSignature, kindOf } from './gallery-item';
import { SeenPictureDirective } from './seen-picture.directive';

/** The viewer's pane for one file. */
@Component({
  selector: 'gallery-pane',
  imports: [IconComponent, SafeUrlPipe, SeenPictureDirective, TranslatePipe, ZoomPinchPanDirective],
  templateUrl: './gallery-pane.component.html',
  host: { class: 'gallery-pane' },
  styleUrl: './gallery-pane.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class GalleryPaneComponent {
  readonly item = input.required<GalleryItem>();
  readonly url = input.required<string>();
  readonly canDownload = input(false);

  readonly download = output();
  readonly viewPdf = output();

  protected readonly kind = computed(() => kindOf(this.item()));
  protected readonly icon = computed(() => fileIcon(this.kind()));
  protected readonly playerId = computed(() => this.item().uuid ?? 'singleVideo');
  protected readonly isSignature = computed(() => isSignature(this.item()));
  protected readonly state = linkedSignal<'loading' | 'shown' | 'failed'>(() =>
    this.url() ? 'loading' : 'failed',
  );
  readonly isShown = computed(() => this.state() === 'shown');
  protected readonly textContent = linkedSignal({ source: this.url, computation: () => '' });
  protected readonly view = computed(() => (this.state() === 'failed' ? '' : this.kind()));

  constructor() {
    effect(() => {
      if (this.kind() === 'text' && this.state() === 'loading') void this.read(this.url());
    });
    const { isOnline } = inject(NetworkService);
    // Without `untracked` the effect would depend on `state` too: a failure while online would set
    // it to loading at once, and a broken file would be tried without end.
    effect(() => isOnline() && untracked(() => this.tryAgain()));
  }

  private tryAgain(): void {
    if (this.url() && this.state() === 'failed') this.state.set('loading');
  }

  private async read(url: string): Promise<void> {
    // Null stands for a failed fetch, since '' is the valid content of an empty file.
    const text = await fetchBytes(url)
      .then((bytes) => bytes.text())
      .catch(() => null);
    // The address may have changed during the fetch, and a late answer must not replace the text
    // or state of the new one.
    if (url !== this.url()) return;
    this.textContent.set(text ?? '');
    this.state.set(text === null ? 'failed' : 'shown');
  }
}
