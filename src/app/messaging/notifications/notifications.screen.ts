/*
 * Sets the page title and asks for the notifications once, when the component is created; the
 * answer fills the `notifications` signal.
 */
import { Component, inject, signal } from '@angular/core';
import type { Notification } from '../../../../server/messaging/records';
import { IconComponent } from '../../core/ui/icon.component';
import { FrameService } from '../../core/frame.service';
import { AskService } from '../../offline/ask.service';

/** The screen for the user's notifications. It doesn't show them yet, and no menu leads here. */
@Component({
  selector: 'app-notifications',
  imports: [IconComponent],
  template: `<div class="scroll-box">
    <p class="empty" dir="auto"><app-icon name="bell" />No notifications found...</p>
  </div>`,
})
export class NotificationsComponent {
  readonly notifications = signal<Notification[]>([]);

  constructor() {
    inject(FrameService).pageTitle.set('Notifications');
    // `inject` works only while the constructor runs, so it comes before the wait for the answer.
    // An answer without data leaves the list empty.
    void inject(AskService)
      .get<Notification[]>('/notifications')
      .then(({ data }) => data && this.notifications.set(data));
  }
}
