import type { Flag, FormComponentSpec, FormConfig, Submission } from './form.model';

export const readFlag = (flag?: Flag): boolean => (typeof flag === 'function' ? flag() : !!flag);

/** Finds the first component with this key. Components of a list are searched before those nested in them. */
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

/** All components of a form, each group before its content. */
export function allComponents(components: FormComponentSpec[]): FormComponentSpec[] {
  return components.flatMap((component) => [
    component,
    ...allComponents(component.components ?? []),
  ]);
}

/** Whether a component or its content is invalid. Hidden components are never checked. */
export function isInvalid(component: FormComponentSpec, submition: Submission): boolean {
  const { components, hidden, key, required, isFilled, valid = isFilled } = component;
  if (readFlag(hidden)) return false;
  if (components?.some((inner) => isInvalid(inner, submition))) return true;
  return !!required && !!key && !(valid ? valid() : submition[key]);
}

/** Focuses the first invalid field that can take the focus. Returns false if there is none. */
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

/** Whether a button is disabled until the form is complete. With the setting `defaultButton`, it never is. */
export function isButtonWaiting(button: FormComponentSpec, { submitDisabled }: FormConfig) {
  return settingsOf(button)['defaultButton'] !== true && readFlag(submitDisabled);
}

/** Whether Enter may submit the form: only if one of its buttons could. */
export function canSubmit(config: FormConfig): boolean {
  const buttons = shown(config.components).filter(
    (component) => component.name === 'Button' && !settingsOf(component)['onClick'],
  );
  if (!buttons.length) return !readFlag(config.submitDisabled);
  return buttons.some((button) => !readFlag(button.disabled) && !isButtonWaiting(button, config));
}

/** The form's values as JSON to be stored on the device, without those of components with `store: false`. */
export function storedValues(components: FormComponentSpec[], submition: Submission): string {
  const left = allComponents(components).filter(({ store }) => store === false);
  const keys = new Set(left.map(({ key }) => key));
  return JSON.stringify(
    Object.fromEntries(Object.entries(submition).filter(([key]) => !keys.has(key))),
  );
}

/** The settings of a component by name. If a name occurs twice, the later one counts. */
export function settingsOf({ fields = [] }: FormComponentSpec): Record<string, unknown> {
  return Object.fromEntries(fields.map(({ name, value }) => [name, value]));
}

function shown(components: FormComponentSpec[]): FormComponentSpec[] {
  return components
    .filter(({ hidden }) => !readFlag(hidden))
    .flatMap((component) => [component, ...shown(component.components ?? [])]);
}
