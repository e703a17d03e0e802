import {
  Component,
  computed,
  effect,
  input,
  linkedSignal,
  output,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { fetchBytes } from '../../core/bytes';
import { IconComponent } from '../../core/ui/icon.component';
import { SafeUrlPipe } from '../../core/ui/safe-url.pipe';
import { fileIcon } from '../file-icon';
import { ZoomPinchPanDirective } from '../zoom/zoom-pinch-pan.directive';
import { GalleryItem, isSignature, kindOf } from './gallery-item';

/** One file of the viewer. */
@Component({
  selector: 'gallery-pane',
  imports: [IconComponent, SafeUrlPipe, TranslatePipe, ZoomPinchPanDirective],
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
  protected readonly isSignature = computed(() => isSignature(this.item()));
  protected readonly state = linkedSignal<'loading' | 'shown' | 'failed'>(() =>
    this.url() ? 'loading' : 'failed',
  );
  readonly isShown = computed(() => this.state() === 'shown');
  protected readonly textContent = linkedSignal({ source: this.url, computation: () => '' });
  protected readonly view = computed(() => (this.state() === 'failed' ? '' : this.kind()));

  constructor() {
    effect(() => this.kind() === 'text' && this.url() && void this.read(this.url()));
  }

  private async read(url: string): Promise<void> {
    const text = await fetchBytes(url)
      .then((bytes) => bytes.text())
      .catch(() => null);
    if (url !== this.url()) return;
    this.textContent.set(text ?? '');
    this.state.set(text === null ? 'failed' : 'shown');
  }
}
