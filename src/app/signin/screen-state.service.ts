import { Service, signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { BehaviorSubject } from 'rxjs';
import { closeOnBack } from '../core/platform/close-on-back';

/** What the first screen needs of `UxService`, so that the rest of that can come later. */
@Service()
export class ScreenStateService {
  /** Whether the top bar's arrow and the edge swipe may step back. */
  readonly allow_back = signal(true);
  /** The time tracker runs. It says so here for the maps, which can't import it. */
  readonly isClockedIn = signal(false);
  /** The contact sheet is open. */
  readonly showContact = new BehaviorSubject(false);
  /** The sheet on which files are added is open. */
  readonly showUploadAlert = signal(false);

  constructor() {
    closeOnBack(toSignal(this.showContact, { requireSync: true }), () =>
      this.showContact.next(false),
    );
  }
}
