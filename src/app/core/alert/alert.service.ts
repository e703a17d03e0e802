import { Service } from '@angular/core';
import { Observable } from 'rxjs';

export type AlertType =
  'info' | 'success' | 'warning' | 'error' | 'question' | 'loading' | 'progress';

export interface AlertButton {
  text: string;
  /** "_danger", "_light" or empty. */
  class?: string;
  callback?: () => void;
}

export interface AlertOptions {
  text?: string;
  type?: AlertType;
  /** Milliseconds until it closes itself; 0 or null: never. */
  timeout?: number | null;
  buttons?: AlertButton[];
  closable?: boolean;
  progress?: boolean;
  progressConfig?: Observable<number>;
  /** A new alert takes the place of the one with the same key. */
  unique?: string;
  position?: string;
  onClose?: () => void;
  /** Set by the service: takes the alert off the screen. */
  close?: () => void;
}

/** Short messages at the foot of the screen. Texts come translated. */
@Service()
export class AlertService {
  show(_alert: AlertOptions | string): HTMLElement | undefined {
    return undefined;
  }

  open(alert: AlertOptions | string): void {
    this.show(alert);
  }

  loading(alert: AlertOptions | string): void {
    this.show(alert);
  }

  info(alert: AlertOptions | string): void {
    this.show(alert);
  }

  success(alert: AlertOptions | string): void {
    this.show(alert);
  }

  warning(alert: AlertOptions | string): void {
    this.show(alert);
  }

  error(alert: AlertOptions | string): void {
    this.show(alert);
  }

  question(alert: AlertOptions | string): void {
    this.show(alert);
  }

  destroy(): void {
    return;
  }
}
