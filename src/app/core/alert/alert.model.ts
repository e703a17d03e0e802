import type { Observable } from 'rxjs';

export type AlertType =
  'info' | 'success' | 'warning' | 'error' | 'question' | 'loading' | 'progress';

/** The places on the screen, by their short names. */
export const alertPositions: Record<string, string> = {
  br: 'bottomRight',
  bl: 'bottomLeft',
  tr: 'topRight',
  tl: 'topLeft',
  tc: 'topCenter',
  bc: 'bottomCenter',
  c: 'center',
};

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
  /** Answers of a question. */
  buttons?: AlertButton[];
  closable?: boolean;
  /** Shows the bar that runs down with the time. */
  progress?: boolean;
  /** Per cent, for the ring of a "progress" alert. */
  progressConfig?: Observable<number>;
  /** A new alert takes the place of the one with the same key. */
  unique?: string;
  /** Id of the element that the alert is put into. */
  position?: string;
  onClose?: () => void;
  /** Set by the service: takes the alert off the screen. */
  close?: () => void;
}
