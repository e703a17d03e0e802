import { Component, computed, inject, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { DateFormatPipe } from '../../company/format/date-format.pipe';
import { UserService } from '../../signin/user.service';
import type { ChatMessage } from '../chat.model';
import { ChatMessageComponent } from './chat-message.component';
import { rowsOf } from './talk-rows';

/**
 * A part of a chat's messages. The browser lays out each page separately, so that adding older ones to a long chat is
 * quick.
 */
@Component({
  selector: 'talk-page',
  imports: [ChatMessageComponent, DateFormatPipe, TranslatePipe],
  host: { class: 'chat-page' },
  template: `
    @for (row of rows(); track row.message.id) {
      @if (row.newDay) {
        <p class="chat-day">
          @if (row.newDay === today()) {
            {{ 'c.today' | translate }}
          } @else {
            {{ row.message.sent | dateFormat: 'dayMonth' }}
          }
        </p>
      }
      <chat-message
        [class._own]="row.isOwn"
        [class._last]="row.isLast"
        [message]="row.message"
        (opened)="opened.emit(row.message)"
      >
        <time class="num">
          <bdi>{{ row.message.sent | dateFormat: 'time' }}</bdi>
        </time>
      </chat-message>
    }
  `,
})
export class TalkPageComponent {
  readonly messages = input.required<ChatMessage[]>();
  readonly before = input<ChatMessage>();
  readonly after = input<ChatMessage>();
  /** Today's date, such as "2026-03-18". */
  readonly today = input.required<string>();
  /** Emits a message when the user taps its file. */
  readonly opened = output<ChatMessage>();

  private readonly me = inject(UserService).UserId;
  protected readonly rows = computed(() =>
    rowsOf(this.messages(), this.me(), this.before(), this.after()),
  );
}
