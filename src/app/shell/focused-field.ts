/** The keyboard may never come: one of its own may be connected. */
const LONGEST_WAIT = 2000;

/** Moves the field that is being typed into to the middle of what the keyboard leaves free. */
export function keepFocusedFieldVisible(
  onKeyboard: (listener: (isOpened: boolean) => void) => void,
): void {
  let isOpened = false;
  let focusedAt = 0;
  const show = () => {
    const field = document.activeElement;
    if (!isOpened || Date.now() - focusedAt > LONGEST_WAIT) return;
    if (field?.matches('input, textarea')) {
      field.scrollIntoView({ behavior: 'smooth', block: 'center' });
    }
  };
  onKeyboard((opened) => {
    isOpened = opened;
    show();
  });
  document.addEventListener('focusin', () => {
    focusedAt = Date.now();
    show();
  });
}
