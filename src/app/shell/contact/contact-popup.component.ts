import { Component, inject } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { TranslatePipe } from '@ngx-translate/core';
import { environment } from '../../core/environment';
import { IconComponent } from '../../core/ui/icon.component';
import { SwipeToCloseDirective } from '../../core/ui/swipe-to-close.directive';
import { ConfigService } from '../../signin/config.service';
import { ScreenStateService } from '../../signin/screen-state.service';
import { OverlayDirective } from '../overlay.directive';

/** Ways to reach somebody, on a sheet at the foot of the screen. */
@Component({
  selector: 'core-contact',
  imports: [IconComponent, OverlayDirective, SwipeToCloseDirective, TranslatePipe],
  template: `@if (isOpen()) {
    <div class="popmenu" [overlay]="true" (dismiss)="closeMenu()">
      <button
        type="button"
        class="veil"
        tabindex="-1"
        [attr.aria-label]="'c.close' | translate"
        (click)="closeMenu()"
      ></button>
      <div
        class="modal-content"
        role="dialog"
        aria-modal="true"
        tabindex="-1"
        [attr.aria-label]="'u.contactSupport' | translate"
        swipeToClose
        (makeClose)="closeMenu()"
      >
        <button
          type="button"
          class="handle"
          [attr.aria-label]="'c.close' | translate"
          (click)="closeMenu()"
        ></button>
        @switch (config.contact().name) {
          @case ('support') {
            <h2 class="modal-head">{{ 'u.contactSupport' | translate }}</h2>
            <a class="popmenu_item" href="mailto:{{ support.email }}">
              <app-icon name="mail" /><bdi>{{ support.email }}</bdi>
            </a>
            <a class="popmenu_item" href="tel:{{ support.phone }}">
              <app-icon name="phone" /><bdi class="num">{{ support.phone }}</bdi>
            </a>
          }
        }
      </div>
    </div>
  }`,
})
export class ContactPopupComponent {
  private readonly screen = inject(ScreenStateService);
  protected readonly config = inject(ConfigService);
  protected readonly isOpen = toSignal(this.screen.showContact, { requireSync: true });
  protected readonly support = environment.support;

  closeMenu(): void {
    this.screen.showContact.next(false);
    this.config.contact.set({ name: '', value: '' });
  }
}
