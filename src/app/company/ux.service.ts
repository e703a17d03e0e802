import { inject, Service, signal } from '@angular/core';
import { type Event, NavigationEnd, Router } from '@angular/router';
import { filter, firstValueFrom } from 'rxjs';
import { Coordinate, DirectionsService } from '../core/directions.service';
import { fileType } from '../core/files';
import { ModalService } from '../core/modal/modal.service';
import { PlatformService } from '../core/platform.service';
import { platformName } from '../core/platform/platform';
import { areIdsEqual } from '../core/records';
import { convertAddress } from '../core/text';
import {
  isArrayIsEmpty,
  isEmail,
  isEmpty,
  isNumeric,
  removeSpace,
  removeSpecials,
  trim,
} from '../core/value-checks';
import { Formatters } from './models/formatters.service';
import { FrameService } from '../core/frame.service';

/**
 * What nearly every screen needs: the formatters of the server's records, steps in the history, and what the screens
 * remember until the app ends. The frame's flags lead to `FrameService`, where new ones belong.
 */
@Service()
export class UxService extends Formatters {
  private readonly directions = inject(DirectionsService);
  private readonly modal = inject(ModalService);
  private readonly router = inject(Router);
  private readonly frame = inject(FrameService);

  readonly hideFooter = this.frame.hideFooter;
  readonly hideCorners = this.frame.hideCorners;
  readonly hideFrame = this.frame.hideFrame.bind(this.frame);
  readonly allow_back = this.frame.allow_back;
  readonly back_allow = this.frame.back_allow;
  readonly forth_allow = this.frame.forth_allow;

  // ── what the user has hidden on a screen, which looks the same when they return ──

  readonly hideMapAgendaEst = signal(false);
  readonly hideMapAgendaFw = signal(false);
  readonly hideMapWoSelect = signal(false);
  readonly hideMapTi = signal(false);
  readonly hideListTrees = signal(false);

  openLastEmail(): void {
    this.modal.show('lastEmail');
  }

  /** Starts driving directions. */
  ride(address: string, lat?: Coordinate, long?: Coordinate): Promise<void> {
    return this.directions.ride(address, lat, long);
  }

  /**
   * Address of the screen from which the current one was opened, also while that is still opening. Empty for the app's
   * first screen.
   */
  previousUrl(): string {
    const navigation = this.router.currentNavigation() ?? this.router.lastSuccessfulNavigation();
    return navigation?.previousNavigation?.finalUrl?.toString() ?? '';
  }

  /**
   * Steps back, or to the start of the app when it was opened at this very address and there is nothing to go back to.
   */
  historyBack(): void {
    if (location.pathname === '/') return;
    const { navigation } = window as Partial<Window>; // missing in older browsers
    if (navigation?.canGoBack === false) void this.router.navigateByUrl('/');
    else history.back();
  }

  /** Steps back in the history, and resolves when the earlier screen is open, so that the next one can replace it. */
  async stepBack(steps = 1): Promise<void> {
    const isEnd = (event: Event) => event instanceof NavigationEnd;
    const ended = firstValueFrom(this.router.events.pipe(filter(isEnd)));
    history.go(-steps);
    await ended;
  }

  historyForward(): void {
    history.forward();
  }

  /** Allows or forbids the app's own swipe back, which it has in browsers and on iOS. */
  setIosBack(allow: boolean): void {
    if (platformName !== 'android') this.allow_back.set(allow);
  }

  // Part of the service's interface, not used by the app's screens.

  readonly hideTopbar = this.frame.hideTopbar;
  readonly showUploadAlert = this.frame.showUploadAlert;
  readonly uploadAlertData = this.frame.uploadAlertData;

  /** Whether a map fills the screen. */
  readonly mapIsActive = signal(false);
  /** Whether a map fills a dialog. */
  readonly mapInModalIsActive = signal(false);

  readonly showContact = this.frame.showContact;
  readonly keyboardOpened = inject(PlatformService).isKeyboardOpened.asReadonly();
  readonly isEmail = isEmail;
  readonly isEmpty = isEmpty;
  readonly isNumeric = isNumeric;
  readonly isArrayIsEmpty = isArrayIsEmpty;
  readonly trim = trim;
  readonly removeSpecials = removeSpecials;
  readonly removeSpace = removeSpace;
  readonly areIdsEqual = areIdsEqual;
  readonly fileType = fileType;
  readonly convertAddress = convertAddress;
}
