import {
  afterNextRender,
  afterRenderEffect,
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  input,
  linkedSignal,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed, toSignal } from '@angular/core/rxjs-interop';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { DateTz } from '../../core/dates';
import { fileNameOf, fileType } from '../../core/files';
import { ModalService } from '../../core/modal/modal.service';
import { NetworkService } from '../../core/network.service';
import { PlatformService } from '../../core/platform.service';
import { IconComponent } from '../../core/ui/icon.component';
import { LoadFailureComponent } from '../../core/ui/load-failure.component';
import { FileService } from '../../offline/files/file.service';
import { AskService } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import { ChatCacheService, latestOf } from '../chat-cache.service';
import { ChatSocketService } from '../chat-socket.service';
import type { ChatMessage } from '../chat.model';
import { ImageCacheService } from '../image-cache.service';
import { joinMessages, withLatestPage } from '../talk';
import { ComposerComponent } from './composer.component';
import { EndHold } from './end-hold';
import { TalkPageComponent } from './talk-page.component';
import { galleryOf, pagesOf, TalkPage } from './talk-rows';

const hasSame = (one: ChatMessage[], other: ChatMessage[]) =>
  one.length === other.length && one.every((message, index) => message === other[index]);

/** The messages of the chat with one colleague, and the composer. */
@Component({
  selector: 'app-talk',
  imports: [
    ComposerComponent,
    IconComponent,
    LoadFailureComponent,
    TalkPageComponent,
    TranslatePipe,
  ],
  templateUrl: './talk.component.html',
})
export class TalkComponent {
  readonly partner = input.required<number>();

  private readonly server = inject(AskService);
  private readonly socket = inject(ChatSocketService);
  private readonly cache = inject(ChatCacheService);
  private readonly config = inject(ConfigService);
  private readonly modal = inject(ModalService);
  private readonly files = inject(FileService);
  private readonly images = inject(ImageCacheService);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  protected readonly online = inject(NetworkService).isOnline;
  /**
   * Whether the user can see the chat. Only then are messages loaded, as the server counts them as read with its
   * answer.
   */
  private readonly isVisible = toSignal(inject(PlatformService).isAppActive$, {
    requireSync: true,
  });
  private readonly destroyRef = inject(DestroyRef);
  private readonly box = viewChild.required<ElementRef<HTMLElement>>('box');

  protected readonly messages = signal<ChatMessage[]>([]);
  protected readonly pages = linkedSignal<ChatMessage[], TalkPage[]>({
    source: this.messages,
    computation: (messages, before) => pagesOf(messages, before?.value),
  });
  protected readonly today = computed(() => {
    this.messages(); // the day may have ended since the last one
    return DateTz.getDateInTz(this.config.timezone());
  });
  /** The cached chat; undefined until it has been read. */
  private readonly copy = signal<ChatMessage[] | undefined>(undefined);
  /** Whether the server has sent the messages; until then they are those of the device. */
  protected readonly isLive = signal(false);
  private readonly isRefreshing = signal(false);
  protected readonly isCurrent = computed(
    () => this.isLive() && !this.isRefreshing() && this.socket.isConnected(),
  );
  protected readonly isLoading = computed(
    () => !this.isLive() && (!this.copy() || this.isRefreshing()),
  );

  /**
   * Id of the latest message that a request for messages has brought. A sent message comes with the answer to its
   * sending, perhaps before those that the partner has written just then.
   */
  private latestHeard?: number;
  /** Whether something has happened since the last request for newer messages was sent. */
  private isOutdated = false;
  private isLoadingOlder = false;
  private hasAll = false;
  private hold?: EndHold;
  /** State of the chat when it was last drawn. */
  private drawn: { last?: number; isLive?: boolean } = {};

  constructor() {
    const left = new AbortController();
    this.destroyRef.onDestroy(() => left.abort());

    afterNextRender(async () => {
      const copy = await this.cache.read(this.partner());
      this.messages.update((messages) => joinMessages(messages, copy));
      this.copy.set(copy);
    });
    // also when the live connection comes back, as messages may have been missed
    effect(() => {
      this.socket.connections();
      if (this.copy() && this.online() && this.isVisible()) untracked(() => void this.refresh());
    });
    this.socket.newIncomeMessageEvent
      .pipe(takeUntilDestroyed())
      .subscribe(({ socketData, apiData }) => {
        const chats = [socketData.chat_id, ...apiData.unreadMessages.map(({ from }) => from)];
        if (chats.some((id) => Number(id) === this.partner())) void this.refresh();
      });
    const latest = computed(() => latestOf(this.messages()), { equal: hasSame });
    effect(() => {
      if (this.isLive()) void this.cache.keep(this.partner(), latest());
    });

    afterRenderEffect(() => {
      const [last, isLive] = [this.messages().at(-1)?.id, this.isLive()];
      this.hold ??= new EndHold(this.box().nativeElement, () => void this.loadOlder(), left.signal);
      if (last === this.drawn.last) this.hold.restore();
      else this.hold.toEnd(this.drawn.isLive ? 'smooth' : 'instant');
      this.drawn = { last, isLive };
      requestAnimationFrame(() => setTimeout(() => this.numberMessages()));
    });
  }

  protected add(messages: ChatMessage[]): void {
    this.messages.update((known) => joinMessages(known, messages));
  }

  protected toEnd(): void {
    this.hold?.toEnd();
  }

  protected open({ message: address }: ChatMessage): void {
    if (['image', 'video', 'audio', 'pdf'].includes(fileType(address))) {
      let files = galleryOf(this.messages());
      const currentIndex = files.findIndex(({ url }) => url === address);
      if (!this.online()) {
        // the browser has never loaded a picture that was sent from here
        files = files.map((file) => ({ ...file, url: this.images.getImage(file.url) }));
      }
      const actions = { allowDelete: false, allowDownload: true, allowEditing: false };
      this.modal.open({ component: 'gallery', files, currentIndex, actions });
    } else if (this.online()) {
      void this.files.downloadFile(address, fileNameOf(address));
    } else {
      this.alert.error(this.translate.instant('a.alertDownloadInOffline'));
    }
  }

  /**
   * Numbers the messages' ids on the page. Older messages change all numbers, which takes time in a long chat, so this
   * runs only when they are shown.
   */
  private numberMessages(): void {
    const messages = this.box().nativeElement.querySelectorAll('.msg');
    for (const [place, message] of messages.entries()) {
      message.id = `chatMsg${place}`;
      message.lastElementChild!.id = `chatMsgTime${place}`;
    }
  }

  /** Loads newer messages: one request at a time, and another one if something happens meanwhile. */
  protected async refresh(): Promise<void> {
    this.isOutdated = true;
    if (this.isRefreshing()) return;
    this.isRefreshing.set(true);
    while (this.isOutdated && this.isVisible() && !this.destroyRef.destroyed) {
      this.isOutdated = false;
      await this.loadNewer();
    }
    this.isRefreshing.set(false);
  }

  private async loadNewer(): Promise<void> {
    const isLive = this.isLive();
    const history = await this.ask({ message_id: this.latestHeard });
    if (!history) return;
    this.latestHeard = joinMessages([], history).at(-1)?.id ?? this.latestHeard;
    const copy = this.copy() ?? [];
    this.messages.update((known) =>
      isLive
        ? joinMessages(known, history)
        : joinMessages(
            withLatestPage(copy, history),
            known.filter((message) => !copy.includes(message)),
          ),
    );
    this.isLive.set(true);
    void this.socket.getUnreadMessagesCount(); // they have been read now
  }

  private async loadOlder(): Promise<void> {
    const first = this.messages().at(0)?.id;
    if (!first || !this.isLive() || this.hasAll || this.isLoadingOlder) return;
    this.isLoadingOlder = true;
    const history = await this.ask({ to_id: first });
    this.isLoadingOlder = false;
    if (!history) return;
    this.add(history);
    this.hasAll = this.messages()[0].id === first;
  }

  /**
   * Requests messages. Returns undefined after a failure: what is on the screen stays, and the next refresh tries
   * again.
   */
  private async ask(range: { message_id?: number; to_id?: number }) {
    const answer = await this.server.post('/chat/getHistoryRoom', { to: this.partner(), ...range });
    const history = (answer.reply as { history?: ChatMessage[] } | undefined)?.history;
    return answer.failure || !Array.isArray(history) ? undefined : history;
  }
}
