import { Service, signal } from '@angular/core';
import { BehaviorSubject } from 'rxjs';

/** Screen state that the frame and the screens share. */
@Service()
export class UxService {
  readonly hideTopbar = signal(false);
  readonly hideFooter = signal(false);
  readonly hideCorners = signal(false);
  /** Whether the top bar's arrow and the edge swipe may step back. */
  readonly allow_back = signal(true);
  /** The contact sheet is open. */
  readonly showContact = new BehaviorSubject(false);
  readonly timezone = signal('America/Toronto');

  setTimezone(zone: string): void {
    this.timezone.set(zone);
  }

  historyBack(): void {
    if (location.pathname !== '/') history.back();
  }
}
