/** Milliseconds in which a second tap belongs to the first. */
const DOUBLE_TAP = 500;

/** The second tap of a double tap would land on what has taken the place of the button that was tapped. */
export function ignoreSecondTap(): void {
  const ignore = (event: MouseEvent) => {
    if (event.detail < 2) return;
    event.stopPropagation();
    event.preventDefault();
  };
  document.addEventListener('click', ignore, true);
  setTimeout(() => document.removeEventListener('click', ignore, true), DOUBLE_TAP);
}
