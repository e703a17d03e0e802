/** Evaluates filled forms: which fields count, which are missing, and how the answers read. */
import { createContext, runInContext } from 'node:vm';
import { companyTime } from '../../core/clock.ts';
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

/** A value as conditions and choices write it: yes and no are "true" and "false". */
const wordOf = (value: unknown): string =>
  typeof value === 'boolean' ? String(value) : text(value);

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
      const answer = row[key] ?? data[key];
      const isTicked = objectOf(answer)[text(value)] === true; // one of several boxes
      return (isTicked || wordOf(answer) === wordOf(value)) !== (operator === 'isNotEqual');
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

/** All fields that count, in their order, those of a list once for each of its rows. */
function fieldsOf(
  components: FormComponent[],
  data: Data,
  counts: typeof isShown,
  row: Data = data,
): Answered[] {
  return components
    .filter((field) => counts(field, data, row))
    .flatMap((field) => {
      const { input, key, columns = [], components: nested = [] } = field;
      if (!input || !nested.length) {
        const inside = [nested, ...columns.map((column) => column.components)];
        return [
          ...(input ? [{ field, answer: row[key] }] : []),
          ...inside.flatMap((fields) => fieldsOf(fields, data, counts, row)),
        ];
      }
      const rows = [row[key] ?? []].flat().map(objectOf);
      const partsOf = (one: Data) => (field.type === 'address' ? objectOf(one.address) : one);
      return [
        { field, answer: rows.length > 0 },
        ...rows.flatMap((one) => fieldsOf(nested, data, counts, partsOf(one))),
      ];
    });
}

const hasContent = (value: unknown): boolean =>
  value && typeof value === 'object'
    ? Object.values(value).some(hasContent)
    : value != null && value !== '' && value !== false;

/** Whether a field has an answer. "No" is one, but not a check box that isn't ticked. */
const isAnswered = ({ field, answer }: Answered): boolean =>
  hasContent(answer) || (answer === false && field.type !== 'checkbox');

export const missingIn = (
  components: FormComponent[],
  data: Data,
): NonNullable<FormError['details']> =>
  fieldsOf(components, data, isShown)
    .filter((one) => one.field.validate?.required && !isAnswered(one))
    .map(({ field: { key, label = '' } }) => ({
      message: `${label} is required`,
      path: [key],
      context: { label, key },
    }));

function written(component: FormComponent, value: unknown): string {
  if (Array.isArray(value))
    return value
      .filter(hasContent)
      .map((one) => written(component, one))
      .join(', ');
  const { type, enableTime, values, data, questions } = component;
  if (type === 'signature') return 'Signed';
  if (type === 'datetime')
    return enableTime === false
      ? text(value).slice(0, 10)
      : companyTime(Date.parse(text(value))).slice(0, 16);
  if (type === 'file') return text(objectOf(value).originalName);
  const choices = [values, objectOf(data).values].find(Array.isArray) ?? [];
  const labelOf = (one: unknown, among = choices) =>
    text(among.map(objectOf).find((choice) => wordOf(choice.value) === wordOf(one))?.label ?? one);
  if (type === 'survey')
    return Object.entries(objectOf(value))
      .map(([key, one]) => `${labelOf(key, [questions].flat())}: ${labelOf(one)}`)
      .join('\n');
  if (typeof value === 'boolean' && !choices.length) return value ? 'Yes' : 'No';
  return value && typeof value === 'object'
    ? Object.entries(value)
        .filter(([, on]) => on)
        .map(([name]) => labelOf(name))
        .join(', ')
    : labelOf(value);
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
    // the form has left out the answers of the fields that it hid
    answers: fieldsOf(form.definition.components, filled.data, () => true)
      .filter((one) => !one.field.components && isAnswered(one))
      .map(({ field, answer }) => [field.label ?? field.key, written(field, answer)]),
  };
}
