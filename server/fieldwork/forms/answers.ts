/** Evaluates filled forms: which fields count, which are missing, and how the answers read. */
import { createContext, runInContext } from 'node:vm';
import { text } from '../../core/domain.ts';
import { isOn, objectOf } from '../../core/fields.ts';
import type { Store } from '../../core/store.ts';
import type { FormComponent, FormError, FormRef } from '../records.ts';
import { filledFormOf, formOf } from './tables.ts';

type Data = Record<string, unknown>;

/** A field that is shown, with its answer. */
interface Answered {
  field: FormComponent;
  answer: unknown;
}

/**
 * Whether a field is shown. Its condition may be a script, which is allowed to run here, as the company wrote it. When
 * the script fails, the field is shown.
 */
function isShown({ conditional, customConditional }: FormComponent, data: Data, row: Data) {
  const { show, when, eq, conjunction, conditions } = objectOf(conditional);
  const asked = when ? [{ component: when, value: eq }] : [conditions ?? []].flat().map(objectOf);
  if (asked.length) {
    const isMet = ({ component, operator, value }: Data) => {
      const key = text(component).split('.').at(-1)!;
      return (text(row[key] ?? data[key]) === text(value)) !== (operator === 'isNotEqual');
    };
    return isOn(show) === (conjunction === 'any' ? asked.some(isMet) : asked.every(isMet));
  }
  if (!customConditional) return true;
  const context = createContext({ data, row, show: true });
  try {
    runInContext(text(customConditional), context, { timeout: 100 });
  } catch {
    return true;
  }
  return !!context.show;
}

/** All fields that are shown, in their order, those of a list once for each of its rows. */
function fieldsOf(components: FormComponent[], data: Data, row: Data = data): Answered[] {
  return components
    .filter((field) => isShown(field, data, row))
    .flatMap((field) => {
      const { input, key, columns = [], components: nested = [] } = field;
      if (!input || !nested.length) {
        const inside = [nested, ...columns.map((column) => column.components)];
        return [
          ...(input ? [{ field, answer: row[key] }] : []),
          ...inside.flatMap((fields) => fieldsOf(fields, data, row)),
        ];
      }
      const rows = [row[key] ?? []].flat().map(objectOf);
      return [
        { field, answer: rows.length > 0 },
        ...rows.flatMap((one) => fieldsOf(nested, data, one)),
      ];
    });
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
    .filter(({ field, answer }) => field.validate?.required && !isAnswered(answer))
    .map(({ field: { key, label = '' } }) => ({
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
      .filter(({ field, answer }) => !field.components && isAnswered(answer))
      .map(({ field, answer }) => [field.label ?? field.key, written(field, answer)]),
  };
}
