/** Evaluates filled forms: which fields count, which are missing, and how the answers read. */
import { createContext, runInContext } from 'node:vm';
import { text } from '../../core/domain.ts';
import { isOn, objectOf } from '../../core/fields.ts';
import type { Store } from '../../core/store.ts';
import type { FormComponent, FormError, FormRef } from '../records.ts';
import { filledFormOf, formOf } from './tables.ts';

type Data = Record<string, unknown>;

/** Whether a field is shown. Its condition may be a script, which is allowed to run here, as the company wrote it. */
function isShown({ conditional, customConditional }: FormComponent, data: Data): boolean {
  const { show, when, eq } = objectOf(conditional);
  if (when) return isOn(show) === (text(data[text(when)]) === text(eq));
  if (!customConditional) return true;
  const context = createContext({ data, show: true });
  runInContext(text(customConditional), context, { timeout: 100 });
  return !!context.show;
}

/** All fields that are shown, including nested ones, in their order. */
function fieldsOf(components: FormComponent[], data: Data): FormComponent[] {
  return components
    .filter((component) => isShown(component, data))
    .flatMap((component) => [
      ...(component.input ? [component] : []),
      ...fieldsOf(component.components ?? [], data),
      ...(component.columns ?? []).flatMap((column) => fieldsOf(column.components, data)),
    ]);
}

/** Whether a value counts as an answer. Check boxes that aren't ticked don't. */
const isAnswered = (value: unknown): boolean =>
  value && typeof value === 'object'
    ? Object.values(value).some(isAnswered)
    : value != null && value !== '' && value !== false;

export const missingIn = (
  components: FormComponent[],
  data: Data,
): NonNullable<FormError['details']> =>
  fieldsOf(components, data)
    .filter(({ key, validate }) => validate?.required && !isAnswered(data[key]))
    .map(({ key, label = '' }) => ({
      message: `${label} is required`,
      path: [key],
      context: { label, key },
    }));

function written(component: FormComponent, value: unknown): string {
  if (component.type === 'signature') return 'Signed';
  if (value === true) return 'Yes';
  if (component.type === 'datetime') return text(value).slice(0, 10);
  const values = [component.values, objectOf(component.data).values].find(Array.isArray) ?? [];
  const labelOf = (one: unknown) =>
    values.map(objectOf).find((choice) => text(choice.value) === text(one))?.label ?? one;
  return value && typeof value === 'object'
    ? Object.entries(value)
        .filter(([, on]) => on)
        .map(([name]) => text(labelOf(name)))
        .join(', ')
    : text(labelOf(value));
}

/** A filled form for a document, with its title, and its questions and answers. */
export function formPaper(
  store: Store,
  ref: FormRef,
): { title: string; answers: [label: string, answer: string][] } | undefined {
  const [form, filled] = [formOf(store, ref.form_id), filledFormOf(store, ref)];
  if (!form || !filled) return undefined;
  return {
    title: form.definition.title,
    answers: fieldsOf(form.definition.components, filled.data)
      .filter(({ key }) => isAnswered(filled.data[key]))
      .map((field) => [field.label ?? field.key, written(field, filled.data[field.key])]),
  };
}
