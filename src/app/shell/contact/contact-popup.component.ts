/*
 * Shows the contact that `FrameService` holds and offers the actions that suit its kind. The
 * contact and the open state live in that service, so other code opens the sheet and this
 * component reads, marks and closes it. Actions that leave the app go through `leave`, which
 * closes the sheet first; copying keeps it open and reports the result in the shared contact.
 */
import { Component, computed, inject, ViewEncapsulation } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { DirectionsService } from '../../core/directions.service';
import { environment } from '../../core/environment';
import { FrameService } from '../../core/frame.service';
import { BROWSER } from '../../core/platform/browser';
import { CLIPBOARD } from '../../core/platform/clipboard';
import { isWebAddress } from '../../core/text';
import { IconComponent } from '../../core/ui/icon.component';
import { ViewAddressComponent } from '../../formengine/controls/address/view-address.component';
import { phoneLinks } from '../../formengine/controls/phone/phone-text';
import { PhoneViewService } from '../../formengine/controls/phone/phone-view.service';
import { PhoneComponent } from '../../formengine/controls/phone/phone.component';
import { PopmenuComponent } from '../../core/ui/popmenu.component';

/**
 * Keyed by the contact's `name`. The empty key covers the state in which no kind is set, so the
 * lookup in `kind` still finds an entry.
 */
const kinds = {
  '': { icon: '', label: 'x.menu' },
  phone: { icon: 'phone', label: 'c.phone' },
  address: { icon: 'pin', label: 'c.address' },
  email: { icon: 'mail', label: 'c.email' },
  link: { icon: 'link', label: 'c.open' },
  support: { icon: '', label: 'u.contactSupport' },
};

/** A sheet at the bottom of the screen with ways to contact somebody. */
@Component({
  selector: 'core-contact',
  imports: [IconComponent, PhoneComponent, PopmenuComponent, TranslatePipe, ViewAddressComponent],
  templateUrl: './contact-popup.component.html',
  styleUrl: './contact-popup.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class ContactPopupComponent {
  private readonly alert = inject(AlertService);
  private readonly browser = inject(BROWSER);
  private readonly clipboard = inject(CLIPBOARD);
  private readonly directions = inject(DirectionsService);
  private readonly phones = inject(PhoneViewService);
  private readonly frame = inject(FrameService);
  private readonly translate = inject(TranslateService);

  /**
   * The service's own signal, not a copy: `copy` writes `isCopied` back into it.
   */
  protected readonly contact = this.frame.contact;
  /**
   * With `requireSync` the signal has a value from the start and is never `undefined`; it throws
   * if the source doesn't emit at once on subscription.
   */
  protected readonly isOpen = toSignal(this.frame.showContact, { requireSync: true });
  /**
   * Worked out once, at creation. Fields from `phoneLinks` win over fields of the same name in the
   * environment.
   */
  protected readonly support = { ...environment.support, ...phoneLinks(environment.support.phone) };

  protected readonly kind = computed(() => kinds[this.contact().name]);
  /**
   * Email and link count as having actions even when the value is empty; the other kinds need a
   * value.
   */
  protected readonly hasActions = computed(() => {
    const { name, value } = this.contact();
    return name === 'email' || name === 'link' || !!value;
  });
  /**
   * Goes through the service rather than `phoneLinks`, so the links gain the country code once the
   * numbering plans are loaded.
   */
  protected readonly phoneLinks = computed(() => this.phones.links(this.contact().value));
  /**
   * Escapes the characters that have a meaning in the link: `a?b` becomes `a%3Fb`. The pass runs
   * once over the text, so a `%` that it inserts isn't escaped again.
   */
  protected readonly mailLink = computed(
    () => `mailto:${this.contact().value.trim().replace(/[%?#]/g, encodeURIComponent)}`,
  );
  /** Whether the link leads to a web page. Others aren't opened, as links come from outside the app. */
  protected readonly isWebPage = computed(() => isWebAddress(this.contact().value));

  closeMenu(): void {
    this.frame.closeContact();
  }

  protected async copy(): Promise<void> {
    const { value } = this.contact();
    // The contact may change while the clipboard works. The mark is set only if the same value is
    // still shown; otherwise the same object is returned and nothing is updated.
    const mark = (isCopied: boolean) =>
      this.contact.update((shown) => (shown.value === value ? { ...shown, isCopied } : shown));
    try {
      await this.clipboard.write(value);
      mark(true);
    } catch {
      // Takes back the mark of an earlier copy that succeeded.
      mark(false);
      this.alert.error(this.translate.instant('x.notCopied'));
    }
  }

  protected ride(): void {
    const { value, lat, long } = this.contact();
    this.leave(() => this.directions.ride(value, lat, long));
  }

  protected open(): void {
    const { value } = this.contact();
    this.leave(() => this.browser.openPage(value));
  }

  private leave(go: () => Promise<void>): void {
    // Holds because the sheet is closed before `go` runs, so a second tap already finds it closed.
    if (!this.isOpen()) return; // the second tap of a double tap
    this.closeMenu();
    // The sheet is gone by now, so a failure is told in an alert.
    go().catch(() => this.alert.error(this.translate.instant('a.somethingWrong')));
  }
}
