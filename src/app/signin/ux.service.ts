import { Service, signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { BehaviorSubject } from 'rxjs';
import { closeOnBack } from '../core/platform/close-on-back';
import { platformName } from '../core/platform/platform';

/** Screen state that the frame and the screens share. */
@Service()
export class UxService {
  readonly hideTopbar = signal(false);
  readonly hideFooter = signal(false);
  readonly hideCorners = signal(false);
  /** A map fills the screen, or a dialog. */
  readonly mapIsActive = signal(false);
  readonly mapInModalIsActive = signal(false);

  /** Whether the top bar's arrow and the edge swipe may step back. */
  readonly allow_back = signal(true);
  /** A swipe back or forward has gone far enough. */
  readonly back_allow = signal(false);
  readonly forth_allow = signal(false);

  /** The contact sheet is open. */
  readonly showContact = new BehaviorSubject(false);
  /** Pictures of a property scheme that go when the estimate is saved: they aren't shown any longer. */
  filesToRemoveOnEstUpdate: string[] = [];
  /** The company's. */
  readonly timezone = signal('America/Toronto');

  constructor() {
    closeOnBack(toSignal(this.showContact, { requireSync: true }), () =>
      this.showContact.next(false),
    );
  }

  setTimezone(zone: string): void {
    this.timezone.set(zone);
  }

  historyBack(): void {
    if (location.pathname !== '/') history.back();
  }

  historyForward(): void {
    history.forward();
  }

  /** Where the app itself steps back on a swipe: in browsers and on iOS. */
  setIosBack(allow: boolean): void {
    if (platformName !== 'android') this.allow_back.set(allow);
  }

  /** An address in one line. */
  convertAddress(...parts: (string | null | undefined)[]): string {
    return parts.filter(Boolean).join(', ');
  }
}
