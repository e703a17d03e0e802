import { inject, Service, signal } from '@angular/core';
import { fileType } from '../core/files';
import { platformName } from '../core/platform/platform';
import { convertAddress } from '../core/text';
import { Formatters } from './models/formatters.service';
import { ScreenStateService } from './screen-state.service';

/** What nearly every screen needs: the state that it shares with the frame, and the server's records as the app's. */
@Service()
export class UxService extends Formatters {
  private readonly screen = inject(ScreenStateService);

  readonly hideTopbar = signal(false);
  readonly hideFooter = signal(false);
  readonly hideCorners = signal(false);
  /** A map fills the screen, or a dialog. */
  readonly mapIsActive = signal(false);
  readonly mapInModalIsActive = signal(false);
  readonly showContact = this.screen.showContact;

  readonly allow_back = this.screen.allow_back;
  /** A swipe back or forward has gone far enough. */
  readonly back_allow = signal(false);
  readonly forth_allow = signal(false);

  readonly fileType = fileType;
  readonly convertAddress = convertAddress;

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
}
