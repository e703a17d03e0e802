import {
  afterNextRender,
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  input,
  linkedSignal,
  output,
  signal,
} from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { EMPTY, startWith, switchMap } from 'rxjs';
import { FileUploadProgressService } from '../../core/file-upload-progress.service';
import { NetworkService } from '../../core/network.service';
import { FileUploadProgressComponent } from '../../core/ui/file-upload-progress.component';
import { IconComponent } from '../../core/ui/icon.component';
import { SafeUrlPipe } from '../../core/ui/safe-url.pipe';
import { FileService } from '../../offline/files/file.service';
import { fileIcon } from '../file-icon';
import { GalleryItem, isSignature, kindOf } from '../gallery/gallery-item';
import { SeenPictureDirective } from '../gallery/seen-picture.directive';

export interface Tile {
  item: GalleryItem & { uuid: string };
  /** Addresses of the picture; when one can't be loaded, the next is tried. */
  addresses: string[];
  stage?: string;
  canHide: boolean;
  isUploading: boolean;
  /** Whether the upload waits for those before it. */
  isQueued?: boolean;
  /** Whether the file is held on the device until there is network. */
  isHeld: boolean;
}

/** Milliseconds after which a press is a long one. */
const LONG_PRESS = 1000;
/** Distance from the strip's view within which a tile keeps its picture. */
const NEAR = '0px 1000px';

/** The tile of one file in a photo strip. */
@Component({
  selector: 'photo-tile',
  imports: [FileUploadProgressComponent, IconComponent, SafeUrlPipe, SeenPictureDirective],
  templateUrl: './photo-tile.component.html',
  host: { class: 'photo-tile' },
})
export class PhotoTileComponent {
  readonly tile = input.required<Tile>();
  readonly index = input.required<number>();

  readonly opened = output();
  /** Emits after a long press on a file that can be hidden from the client. */
  readonly flipped = output();

  private readonly translate = inject(TranslateService);
  private pressedAt?: number;
  private wasLong = false;

  /** Addresses that couldn't be loaded. They are tried again when the network comes or goes. */
  protected readonly failed = linkedSignal<boolean, string[]>({
    source: inject(NetworkService).isOnline,
    computation: () => [],
  });
  protected readonly isNear = signal(true);
  protected readonly percent = signal(0);
  private readonly kind = computed(() => kindOf(this.tile().item));
  protected readonly icon = computed(() => fileIcon(this.kind()));
  protected readonly isSignature = computed(() => isSignature(this.tile().item));
  protected readonly shortName = computed(() => this.tile().item.name.replace(/\.[^.]*$/, ''));
  protected readonly picture = computed(
    () =>
      this.kind() === 'image' && this.tile().addresses.find((it) => !this.failed().includes(it)),
  );

  constructor() {
    this.followView();
    const progress = inject(FileUploadProgressService);
    const starts$ = inject(FileService).uploadProgress$;
    const travelling = computed(() => this.tile().isUploading && this.tile().item.uuid);
    effect((onCleanup) => {
      const uuid = travelling();
      if (!uuid) return;
      // its progress exists only from the moment that its request sets out
      const following = starts$
        .pipe(
          startWith(null),
          switchMap(() => progress.getFileUploadState(uuid) ?? EMPTY),
        )
        .subscribe((percent) => this.percent.set(percent));
      onCleanup(() => following.unsubscribe());
    });
  }

  /** Removes the picture while the tile is far out of view, as it is the whole photo of about 1 MB. */
  private followView(): void {
    const host: HTMLElement = inject(ElementRef).nativeElement;
    const [network, destroyRef] = [inject(NetworkService), inject(DestroyRef)];
    const follow = (entries: IntersectionObserverEntry[]) => {
      const { isIntersecting, boundingClientRect } = entries.at(-1)!;
      if (isIntersecting) this.isNear.set(true);
      // A hidden strip keeps its pictures. So does one without network, which may not get them again.
      else if (boundingClientRect.width && network.isOnline()) this.isNear.set(false);
    };
    afterNextRender(() => {
      if (typeof IntersectionObserver === 'undefined') return;
      const view = new IntersectionObserver(follow, { root: host.parentElement, rootMargin: NEAR });
      view.observe(host);
      destroyRef.onDestroy(() => view.disconnect());
    });
  }

  /** Label for a screen reader, with the meaning of the tile's marks. */
  protected readonly label = computed(() => {
    const { item, stage, canHide, isHeld } = this.tile();
    const marks = [
      stage && `c.${stage}`,
      canHide && !item.show_client && 'x.hiddenFromClient',
      isHeld && 'x.notUploadedYet',
    ];
    const words = marks.flatMap((key) => (key ? this.translate.instant(key) : []));
    return [item.name, ...words].join(', ');
  });

  protected fail(address: string): void {
    this.failed.update((others) => [...others, address]);
  }

  protected press({ button, timeStamp }: PointerEvent): void {
    this.wasLong = false;
    this.pressedAt = button ? undefined : timeStamp;
  }

  protected release({ timeStamp }: PointerEvent): void {
    const { canHide, isUploading } = this.tile();
    this.wasLong = canHide && timeStamp - (this.pressedAt ?? timeStamp) > LONG_PRESS;
    this.pressedAt = undefined;
    if (this.wasLong && !isUploading) this.flipped.emit();
  }

  protected leave(): void {
    this.pressedAt = undefined;
  }

  /** Prevents the phone's context menu, which would end a long press. */
  protected keepPress(event: Event): void {
    if (this.pressedAt !== undefined) event.preventDefault();
  }

  /** Opens the file, unless the click ends a long press. `detail` is 0 for a click by keyboard. */
  protected tap({ detail }: MouseEvent): void {
    if (!(this.wasLong && detail)) this.opened.emit();
  }
}
