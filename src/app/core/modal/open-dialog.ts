import { InjectionToken } from '@angular/core';

/** A part of a dialog in which the user enters something. */
export interface DialogInput {
  /** Whether closing the dialog would lose something. */
  hasChanges(): boolean;
  /** Called when the user has closed the dialog and discards what they have entered. */
  discard(): void;
}

/** The dialog that contains a component. */
export interface OpenDialog {
  /** Makes the dialog ask about this input's changes before it closes, until the returned function is called. */
  watch(input: DialogInput): () => void;
}

export const OPEN_DIALOG = new InjectionToken<OpenDialog | null>('open dialog', {
  factory: () => null,
});
