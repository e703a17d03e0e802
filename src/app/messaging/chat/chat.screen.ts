/*
 * Shows the chat with the colleague named by the route's `user_id` and keeps a copy of that
 * partner in the data store while the screen is open. The id drives the rest: when it changes, the
 * partner, the online mark and the talk follow. The stored copy stands in until the user service
 * knows the partner's name.
 */
import {
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  signal,
  ViewEncapsulation,
} from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute } from '@angular/router';
import { TranslatePipe } from '@ngx-translate/core';
import { map } from 'rxjs';
import { DataStoreService } from '../../core/data-store.service';
import { keepAboveKeyboard } from '../../core/ui/above-keyboard';
import { AvatarComponent } from '../../core/ui/avatar.component';
import { IconComponent } from '../../core/ui/icon.component';
import { PhonePipe } from '../../formengine/controls/phone/phone.pipe';
import { ConfigService } from '../../company/config.service';
import type { UserModel } from '../../signin/user.model';
import { UserService } from '../../signin/user.service';
import { UxService } from '../../company/ux.service';
import { ChatSocketService } from '../chat-socket.service';
import { TalkComponent } from './talk.component';

const STORE_KEY = 'chat_user';

/** The chat with the colleague whose id is in the address. */
@Component({
  selector: 'app-chat',
  imports: [AvatarComponent, IconComponent, PhonePipe, TalkComponent, TranslatePipe],
  templateUrl: './chat.screen.html',
  host: { class: 'chat-screen' },
  styleUrls: ['../composer.css', './chat.screen.css'],
  encapsulation: ViewEncapsulation.None,
})
export class ChatComponent {
  protected readonly config = inject(ConfigService);
  protected readonly ux = inject(UxService);
  private readonly users = inject(UserService);
  private readonly store = inject(DataStoreService);

  /**
   * `requireSync` holds because `paramMap` emits on subscription, so the id is never undefined. A
   * missing parameter gives 0, as `Number(null)` is 0.
   */
  protected readonly id = toSignal(
    inject(ActivatedRoute).paramMap.pipe(map((params) => Number(params.get('user_id')))),
    { requireSync: true },
  );
  /**
   * The chat's id in a list, so that `@for` creates a new component for each chat, and late answers for the previous
   * one are dropped.
   */
  protected readonly chats = computed(() => [this.id()]);

  /** The partner of the chat that was open when the app was closed. */
  private readonly stored = signal<UserModel | null>(null);
  /**
   * The user service's record wins once it has a name. Until then the stored partner is used, but
   * only for the same id: with 7 stored and chat 8 open, the nameless record of 8 is returned.
   */
  protected readonly companion = computed(() => {
    const user = this.users.getUser(this.id());
    const stored = this.stored();
    return user.name || stored?.id !== user.id ? user : stored!;
  });
  /**
   * Undefined until the first list arrives; the partner counts as offline until then.
   */
  private readonly online = toSignal(inject(ChatSocketService).responseChatOnline);
  protected readonly isOnline = computed(() => !!this.online()?.includes(String(this.id())));

  constructor() {
    this.ux.hideFrame(true);
    const { store } = this;
    // The read starts before the effect below can write, since effects run after the constructor.
    // The effect skips nameless partners, so a bare record doesn't replace the stored one.
    void store.getJson<UserModel>(STORE_KEY).then((user) => this.stored.set(user));
    effect(() => {
      const user = this.companion();
      if (user.name) void store.setJson(STORE_KEY, user);
    });
    const release = keepAboveKeyboard(inject(ElementRef).nativeElement);
    // Undoes what the constructor set up. Removing the entry means that a chat which was left
    // leaves no partner behind.
    inject(DestroyRef).onDestroy(() => {
      this.ux.hideFrame(false);
      release();
      void store.remove(STORE_KEY);
    });
  }
}
