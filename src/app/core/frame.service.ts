import { computed, inject, linkedSignal, Service, signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { BehaviorSubject } from 'rxjs';
import { CoreService } from './core.service';
import type { Coordinate } from './directions.service';
import { closeOnBack } from './platform/close-on-back';
import { convertAddress, type RecordNames } from './text';
import type { MenuItem } from './ui/menu-actions';

export interface ContactSheet {
  name: '' | 'phone' | 'link' | 'email' | 'address' | 'support';
  value: string;
  title?: string;
  lat?: Coordinate;
  long?: Coordinate;
  description?: string;
  addressInfo?: { address: string; city: string; state: string; zip: string };
  isCopied?: boolean;
}

/**
 * The state that screens share with the frame around them: its bars, the way back, and what opens above every screen.
 * The sign-in page loads this service too, so code that it can do without belongs elsewhere.
 */
@Service()
export class FrameService {
  // ── screens ──

  private screen = {};

  // ── bars ──

  /** Title in the top bar. */
  readonly pageTitle = signal('');
  readonly hideTopbar = signal(false);
  readonly hideFooter = signal(false);
  readonly hideCorners = signal(false);

  // ── way back ──

  /** Whether the user may step back by the top bar's arrow and the edge swipe. */
  readonly allow_back = signal(true);
  /** Whether a swipe back has gone far enough to step back; `forth_allow` is for a swipe forward. */
  readonly back_allow = signal(false);
  readonly forth_allow = signal(false);

  // ── action menu ──

  /** Items of the action menu, which is open while there are any. */
  readonly menu = signal<MenuItem[]>([]);
  /** Names of the record that the menu is about. */
  readonly menuRecord = linkedSignal<MenuItem[], RecordNames>({
    source: this.menu,
    computation: () => [],
  });

  // ── contact sheet ──

  readonly contact = signal<ContactSheet>({ name: '', value: '' });
  /** Whether the contact sheet is open. */
  readonly showContact = new BehaviorSubject(false);

  // ── sheet for adding files ──

  /** Whether the sheet for adding files is open; `uploadAlertData` is what the picker that opened it asks for. */
  readonly showUploadAlert = signal(false);
  readonly uploadAlertData = signal<object>({});

  // ── spinners ──

  /** Whether a spinner covers everything, dialogs too. Unlike the page's, it never closes by itself. */
  readonly modalSpinner = signal(false);
  /** Whether the open list of a select says that more is being loaded. */
  readonly selectLoadMore = signal(false);
  /** What the signal "spinner" of `CoreService` has last said. */
  readonly spinner = signal(false);
  private readonly _spins = signal(new Set<number>());
  private lastSpin = 0;
  /** Whether somebody wants the page's spinner. */
  readonly showSpinner = computed(() => this.spinner() || this._spins().size > 0);

  constructor() {
    const core = inject(CoreService);
    closeOnBack(toSignal(this.showContact, { requireSync: true }), () =>
      this.showContact.next(false),
    );
    closeOnBack(
      () => this.menu().length > 0,
      () => this.menu.set([]),
    );
    core.on('spinner').subscribe((on) => this.spinner.set(on));
    core.on('logout').subscribe(() => this.closeAll());
  }

  /** Hides the bars and the rounded corners, for a screen that fills the whole window. */
  hideFrame(isHidden: boolean): void {
    [this.hideTopbar, this.hideFooter, this.hideCorners].forEach((flag) => flag.set(isHidden));
  }

  /** Opens the action menu of a record, and shows the record's names in it. */
  openMenu(items: MenuItem[], ...record: RecordNames): void {
    this.menu.set(items);
    this.menuRecord.set(record);
  }

  contactPhone(phone?: string): void {
    this.openContact({ name: 'phone', value: phone || '' });
  }

  contactEmail(email?: string): void {
    this.openContact({ name: 'email', value: email || '' });
  }

  contactLink(link?: string, title = ''): void {
    this.openContact({ name: 'link', value: link || '', title });
  }

  contactAddress(
    address?: string | null,
    city?: string | null,
    state?: string | null,
    zip?: string | null,
    lat?: Coordinate,
    long?: Coordinate,
    title = '',
    description = '',
  ): void {
    const value = convertAddress(address, city, state, zip);
    const addressInfo = {
      address: address ?? '',
      city: city ?? '',
      state: state ?? '',
      zip: zip ?? '',
    };
    this.openContact({ name: 'address', value, lat, long, title, description, addressInfo });
  }

  openContact(contact: ContactSheet): void {
    this.contact.set(contact);
    this.showContact.next(true);
  }

  closeContact(): void {
    this.showContact.next(false);
    this.contact.set({ name: '', value: '' });
  }

  /**
   * Gives a function that tells whether the user is still on the screen that is shown now. What a service opens or asks after
   * it has waited for the server would otherwise lie above the next screen.
   */
  whileHere(): () => boolean {
    const { screen } = this;
    return () => screen === this.screen;
  }

  /**
   * Call it when a navigation is about to create another screen, and the returned function when it has: that ends the
   * spinners of the old screen, and leaves alone those that the new one has started.
   */
  leaveScreen(): () => void {
    const left = this._spins();
    this.screen = {};
    return () =>
      this._spins.update((spins) => new Set([...spins].filter((spin) => !left.has(spin))));
  }

  /** Shows the page's spinner until the returned function is called, or the user goes to another screen. */
  addSpinner(): () => void {
    const spin = ++this.lastSpin;
    this._spins.update((spins) => new Set(spins).add(spin));
    return () =>
      this._spins.update((spins) => new Set([...spins].filter((other) => other !== spin)));
  }

  resetSpins(): void {
    this._spins.set(new Set());
    this.spinner.set(false);
  }

  private closeAll(): void {
    this.menu.set([]);
    this.closeContact();
    this.resetSpins();
  }
}
