import { inject, InjectionToken } from '@angular/core';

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
  /** False from the moment when the user has closed the dialog, or left its screen. */
  isOpen(): boolean;
}

export const OPEN_DIALOG = new InjectionToken<OpenDialog | null>('open dialog', {
  factory: () => null,
});

/**
 * Gives a function that tells whether the dialog of the calling component is still open; outside of dialogs it is always
 * true. What a dialog sends after it has waited for something, such as a look at the server, goes out only if this is
 * still true right before: the user may have cancelled meanwhile. Must be called in an injection context.
 */
export function injectIsWanted(): () => boolean {
  const dialog = inject(OPEN_DIALOG);
  return () => dialog?.isOpen() ?? true;
}
