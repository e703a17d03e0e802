import { Component, computed, DestroyRef, inject, input, output, signal } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { extensionOfName, fileNameOf, fileType } from '../../core/files';
import { CLIPBOARD } from '../../core/platform/clipboard';
import { IconComponent } from '../../core/ui/icon.component';
import { afterLongPress } from '../../core/ui/long-press';
import { fileIcon } from '../../media/file-icon';
import { SeenPictureDirective } from '../../media/gallery/seen-picture.directive';
import { CacheUrlPipe } from '../cache-url.pipe';
import type { ChatMessage } from '../chat.model';
import { MessagePipe } from '../message.pipe';
import { toPlainText } from './chat-text';
import { RecordLinksService } from './record-links.service';

/** Milliseconds after which a press is no tap any more; after `HOLD` it copies the message. */
const TAP = 300;
const HOLD = 500;
/** Pixels by which a finger may move in a press. Beyond that the user scrolls, or selects text. */
const STILL = 10;

/** One message of a chat, before its time, which is the element's content. A long press copies the message. */
@Component({
  selector: 'chat-message',
  imports: [CacheUrlPipe, IconComponent, MessagePipe, SeenPictureDirective, TranslatePipe],
  template: `
    @let address = message().message;
    @switch (kind()) {
      @case ('') {
        <span dir="auto" [innerHTML]="message() | message"></span>
      }
      @case ('image') {
        <button type="button" [attr.aria-label]="'m.picture' | translate" (click)="open($event)">
          <img
            alt=""
            [src]="address | cacheUrl"
            [seenPicture]="address"
            (unavailable)="isUnavailable.set(true)"
          />
        </button>
      }
      @default {
        <button type="button" class="msg-file" (click)="open($event)">
          <app-icon [name]="icon()" /><bdi>{{ name() }}</bdi>
        </button>
      }
    }
    <ng-content />
  `,
  host: {
    class: 'msg',
    '(pointerdown)': 'press($event)',
    '(pointermove)': 'move($event)',
    '(pointerup)': 'release()',
    '(pointercancel)': 'release()',
    '(contextmenu)': 'keepPress($event)',
    '(click)': 'click($event)',
    // on a link without an address the browser makes no click of it
    '(keydown.enter)': 'follow($event)',
  },
})
export class ChatMessageComponent {
  readonly message = input.required<ChatMessage>();
  /** Emits when the user taps the message's file. */
  readonly opened = output();

  private readonly clipboard = inject(CLIPBOARD);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly links = inject(RecordLinksService);
  private readonly destroyRef = inject(DestroyRef);

  protected readonly isUnavailable = signal(false);
  /** Kind of the message's file; "" for a text. */
  protected readonly kind = computed(() => {
    const { type, message } = this.message();
    // few browsers can show such a photo
    if (this.isUnavailable() && extensionOfName(message) === 'heic') return 'file';
    return type === 'text' ? '' : fileType(message) || 'file';
  });
  protected readonly icon = computed(() => fileIcon(this.kind()));
  protected readonly name = computed(() => fileNameOf(this.message().message));

  private pressed?: PointerEvent;
  private endHold?: () => void;
  /**
   * Whether the message is copied only when the finger is lifted, as iOS requires it for a page to write to the
   * clipboard.
   */
  private copiesOnRelease = false;

  constructor() {
    this.destroyRef.onDestroy(() => this.endHold?.());
  }

  protected press(event: PointerEvent): void {
    this.endHold?.();
    this.copiesOnRelease = false;
    this.pressed = event.button ? undefined : event;
    if (this.pressed) {
      this.endHold = afterLongPress(() => {
        this.copy().catch(() => (this.copiesOnRelease = true));
      }, HOLD);
    }
  }

  protected move({ clientX, clientY }: PointerEvent): void {
    const { clientX: x = 0, clientY: y = 0 } = this.pressed ?? {};
    if (Math.hypot(clientX - x, clientY - y) > STILL) this.endHold?.();
  }

  protected release(): void {
    this.endHold?.();
    if (!this.copiesOnRelease) return;
    this.copiesOnRelease = false;
    this.copy().catch(() => this.alert.error(this.translate.instant('x.notCopied')));
  }

  /** Prevents the phone's context menu, which would end a long press. */
  protected keepPress(event: Event): void {
    if (this.pressed?.pointerType === 'touch') event.preventDefault();
  }

  protected open(event: MouseEvent): void {
    if (!this.isLong(event)) this.opened.emit();
  }

  protected click(event: MouseEvent): void {
    if (!this.isLong(event)) this.follow(event);
    else if ((event.target as Element).closest('a')) event.preventDefault();
  }

  protected follow({ target }: Event): void {
    const link = (target as Element).closest('a[fakehref]');
    if (link) void this.links.follow(link, () => !this.destroyRef.destroyed);
  }

  /** Whether a click ends a long press. `detail` is 0 for a click by keyboard. */
  private isLong({ timeStamp, detail }: MouseEvent): boolean {
    return !!detail && timeStamp - (this.pressed?.timeStamp ?? timeStamp) >= TAP;
  }

  private async copy(): Promise<void> {
    await this.clipboard.write(toPlainText(this.message().message));
    this.alert.info(this.translate.instant('a.copiedToClipboard'));
  }
}
