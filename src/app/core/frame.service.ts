import { Service, signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { BehaviorSubject } from 'rxjs';
import { closeOnBack } from './platform/close-on-back';

/** The part of `UxService` that the first screen needs, so that the rest can be loaded later. */
@Service()
export class FrameService {
  /** Whether the user may step back by the top bar's arrow and the edge swipe. */
  readonly allow_back = signal(true);
  /** Whether the time tracker runs. It is stored here for the maps, which can't import the tracker. */
  readonly isClockedIn = signal(false);
  /** Whether the contact sheet is open. */
  readonly showContact = new BehaviorSubject(false);
  /** Whether the sheet for adding files is open. */
  readonly showUploadAlert = signal(false);

  constructor() {
    closeOnBack(toSignal(this.showContact, { requireSync: true }), () =>
      this.showContact.next(false),
    );
  }
}
