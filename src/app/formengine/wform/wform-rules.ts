import { readFlag } from '../form-rules';
import type { WFormElementSpec } from './wform.model';

/** All entries of a form, the content of a group before the group itself. */
export function allEntries(entries: readonly WFormElementSpec[] = []): WFormElementSpec[] {
  return entries.flatMap((entry) => [...allEntries(entry.components), entry]);
}

/** The entries that are neither hidden nor inside a hidden group. */
export function shownEntries(entries: readonly WFormElementSpec[] = []): WFormElementSpec[] {
  return entries.flatMap((entry) =>
    entry.hidden ? [] : [...shownEntries(entry.components), entry],
  );
}

export function isButtonDisabled(button: WFormElementSpec, isFormInvalid: boolean): boolean {
  return readFlag(button.disabled) || (button.buttonType === 'submit' && isFormInvalid);
}

/** Whether Enter may submit the form: if it has submit buttons, one of them must be enabled. */
export function canSubmit(entries: readonly WFormElementSpec[], isFormInvalid: boolean): boolean {
  const submits = (entry: WFormElementSpec) => entry.module === 'wbutton' && !entry.click;
  if (!allEntries(entries).some(submits)) return true;
  return shownEntries(entries).some(
    (entry) => submits(entry) && !isButtonDisabled(entry, isFormInvalid),
  );
}
