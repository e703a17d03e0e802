/** Milliseconds to wait for the on-screen keyboard, which never appears if a physical one is connected. */
const LONGEST_WAIT = 2000;

/** Scrolls the focused text field to the middle of the area above the on-screen keyboard. */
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
