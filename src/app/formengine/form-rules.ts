import type { Flag, FormComponentSpec, FormConfig, Submission } from './form.model';

export const readFlag = (flag?: Flag): boolean => (typeof flag === 'function' ? flag() : !!flag);

/** The first component with that key: those of a list before those inside them. */
export function findComponent(
  components: FormComponentSpec[],
  key: string,
): FormComponentSpec | null {
  const found = components.find((component) => component.key === key);
  if (found) return found;
  for (const { components: inner } of components) {
    const nested = inner && findComponent(inner, key);
    if (nested) return nested;
  }
  return null;
}

/** All components, groups before what they hold. */
export function allComponents(components: FormComponentSpec[]): FormComponentSpec[] {
  return components.flatMap((component) => [
    component,
    ...allComponents(component.components ?? []),
  ]);
}

/** What is shown is checked; what is hidden, or stands in something hidden, isn't. */
export function isInvalid(component: FormComponentSpec, submition: Submission): boolean {
  const { components, hidden, key, required, isFilled, valid = isFilled } = component;
  if (readFlag(hidden)) return false;
  if (components?.some((inner) => isInvalid(inner, submition))) return true;
  return !!required && !!key && !(valid ? valid() : submition[key]);
}

/** Gives the focus to the first invalid field that can take it. */
export function focusInvalid(components: FormComponentSpec[], submition: Submission): boolean {
  return components.some((component) => {
    if (readFlag(component.hidden)) return false;
    if (focusInvalid(component.components ?? [], submition)) return true;
    if (!component.focus || readFlag(component.disabled)) return false;
    if (!isInvalid(component, submition)) return false;
    component.focus();
    return true;
  });
}

/** Whether a Button waits for the form to be complete. A default button works also while the others wait. */
export function isButtonWaiting(button: FormComponentSpec, { submitDisabled }: FormConfig) {
  return settingsOf(button)['defaultButton'] !== true && readFlag(submitDisabled);
}

/** Enter submits only what a button of the form would submit. */
export function canSubmit(config: FormConfig): boolean {
  const buttons = shown(config.components).filter(
    (component) => component.name === 'Button' && !settingsOf(component)['onClick'],
  );
  if (!buttons.length) return !readFlag(config.submitDisabled);
  return buttons.some((button) => !readFlag(button.disabled) && !isButtonWaiting(button, config));
}

/** What is kept of the values on the device. */
export function storedRecord(components: FormComponentSpec[], submition: Submission): string {
  const left = allComponents(components).filter(({ store }) => store === false);
  const keys = new Set(left.map(({ key }) => key));
  return JSON.stringify(
    Object.fromEntries(Object.entries(submition).filter(([key]) => !keys.has(key))),
  );
}

/** The settings by their names; of two with one name the later counts. */
export function settingsOf({ fields = [] }: FormComponentSpec): Record<string, unknown> {
  return Object.fromEntries(fields.map(({ name, value }) => [name, value]));
}

function shown(components: FormComponentSpec[]): FormComponentSpec[] {
  return components
    .filter(({ hidden }) => !readFlag(hidden))
    .flatMap((component) => [component, ...shown(component.components ?? [])]);
}
