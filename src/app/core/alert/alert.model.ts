import type { Observable } from 'rxjs';

export type AlertType =
  'info' | 'success' | 'warning' | 'error' | 'question' | 'loading' | 'progress';

/** Milliseconds for which a long question or message stays, such as one with names and sums. */
export const READING_TIME = 20_000;

/** The places of alerts on the screen, by their short names. */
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
  /** CSS class of the button: "_danger", "_light" or empty. */
  class?: string;
  callback?: () => void;
}

export interface AlertOptions {
  text?: string;
  type?: AlertType;
  /** Milliseconds until the alert closes itself; with 0 or null it stays open. */
  timeout?: number | null;
  /** Buttons that answer a question. */
  buttons?: AlertButton[];
  closable?: boolean;
  /** Makes the text a button, which closes the alert and opens what it is about. */
  onTap?: () => void;
  /** Whether a bar shows how much time is left until the alert closes. */
  progress?: boolean;
  /** Per cent, for the ring of an alert with the type "progress". */
  progressConfig?: Observable<number>;
  /** Key of the alert: a new alert replaces the one with the same key. */
  unique?: string;
  /** Id of the element that the alert is put into. */
  position?: string;
  onClose?: () => void;
  /** Takes the alert off the screen. `AlertService` sets this. */
  close?: () => void;
}

/** A message that stays until it can be read, as it may come while the user looks elsewhere. */
export const readable = (text: string): AlertOptions => ({
  text,
  timeout: Math.max(2500, text.length * 70),
});
