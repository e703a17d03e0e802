import { inject, Service } from '@angular/core';
import { AlertOptions, alertPositions, AlertType } from './alert.model';
import { AlertService } from './alert.service';

/** Id of no element: an alert whose position doesn't exist counts down unseen. */
const NOWHERE = 'nowhere';

/**
 * Shows alerts that stay longer and choose their place. `AlertService` draws them, and its `destroy` leaves them open.
 */
@Service()
export class LibAlertService {
  private readonly alerts = inject(AlertService);

  /** Shows an alert, and resolves with its element once that is on the screen. */
  show(alert: AlertOptions | string = {}): Promise<HTMLElement | undefined> {
    const options = typeof alert === 'string' ? { text: alert } : alert;
    const { text, timeout = 5000 } = options;
    const position = options.position || 'br';
    let isClosed = false;
    const onClose = () => {
      if (isClosed) return;
      isClosed = true;
      options.onClose?.();
    };
    const shown: AlertOptions = {
      ...options,
      position: text ? (alertPositions[position] ?? position) : NOWHERE,
      timeout: timeout ?? 2000,
      onClose,
    };
    options.close = () => {
      shown.close?.();
      onClose();
    };
    return this.alerts.show(shown);
  }

  open(alert?: AlertOptions | string): void {
    void this.show(alert);
  }

  info(options: AlertOptions): void {
    this.openAs('info', options);
  }

  success(options: AlertOptions): void {
    this.openAs('success', options);
  }

  warning(options: AlertOptions): void {
    this.openAs('warning', options);
  }

  error(options: AlertOptions): void {
    this.openAs('error', options);
  }

  question(options: AlertOptions): void {
    this.openAs('question', options);
  }

  destroy(): void {
    this.alerts.destroyAll();
  }

  private openAs(type: AlertType, options: AlertOptions): void {
    options.type = type;
    this.open(options);
  }
}
