import { InjectionToken } from '@angular/core';

/** What the user enters in a part of a dialog. */
export interface DialogInput {
  /** Closing the dialog would lose something. */
  hasChanges(): boolean;
  /** The user has closed the dialog, and wants nothing of it back. */
  discard(): void;
}

/** The dialog in which a component stands. */
export interface OpenDialog {
  /** The dialog asks before it is closed over changes, until the returned function is called. */
  watch(input: DialogInput): () => void;
}

export const OPEN_DIALOG = new InjectionToken<OpenDialog | null>('open dialog', {
  factory: () => null,
});
