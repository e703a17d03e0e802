import { readFlag } from '../form-rules';
import type { WFormElementSpec } from './wform.model';

/** All entries, what a group holds before the group. */
export function allEntries(entries: readonly WFormElementSpec[] = []): WFormElementSpec[] {
  return entries.flatMap((entry) => [...allEntries(entry.components), entry]);
}

/** Those that neither are hidden nor stand in something hidden. */
export function shownEntries(entries: readonly WFormElementSpec[] = []): WFormElementSpec[] {
  return entries.flatMap((entry) =>
    entry.hidden ? [] : [...shownEntries(entry.components), entry],
  );
}

export function isButtonDisabled(button: WFormElementSpec, isFormInvalid: boolean): boolean {
  return readFlag(button.disabled) || (button.buttonType === 'submit' && isFormInvalid);
}

/** Enter submits only what a button of the form would submit, if it has one for that. */
export function canSubmit(entries: readonly WFormElementSpec[], isFormInvalid: boolean): boolean {
  const submits = (entry: WFormElementSpec) => entry.module === 'wbutton' && !entry.click;
  if (!allEntries(entries).some(submits)) return true;
  return shownEntries(entries).some(
    (entry) => submits(entry) && !isButtonDisabled(entry, isFormInvalid),
  );
}
