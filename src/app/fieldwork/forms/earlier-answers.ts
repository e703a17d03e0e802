import type { FormComponent, FormDefinition } from '../../../../server/fieldwork/records';
import { isRecord } from '../../core/records';
import type { Payload } from '../../offline/queue/offline-request';

/** Labels of a form's fields by their keys, and of the choices in a field by its key and theirs, such as "cause:rain". */
export type FormWords = Record<string, string>;

/** An answer to a question that its form doesn't have any more. */
export interface EarlierAnswer {
  label: string;
  text: string;
  /** Data URLs of signatures and photos. */
  pictures: string[];
}

/** All fields in a part of a definition, however deep they are. */
function fieldsIn(part: unknown): FormComponent[] {
  if (Array.isArray(part)) return part.flatMap(fieldsIn);
  if (!isRecord(part)) return [];
  const isField = !!part.key && !!part.input && part.type !== 'button';
  const nested = [part.components, part.columns, part.rows].flatMap(fieldsIn);
  return isField ? [part as FormComponent, ...nested] : nested;
}

export function wordsOf({ components }: Pick<FormDefinition, 'components'>): FormWords {
  const choicesOf = ({ values, questions, data }: FormComponent) =>
    [values, questions, isRecord(data) && data.values].flat().filter((choice) => isRecord(choice));
  return Object.fromEntries(
    fieldsIn(components).flatMap((field) => [
      [field.key, field.label || field.key],
      ...choicesOf(field).map(({ value, label }) => [`${field.key}:${value}`, `${label}`]),
    ]),
  );
}

/**
 * The answers that the form as it is now has no field for, with the words of the form as it was filled in. These are all
 * of them when the form is gone.
 */
export function earlierAnswers(
  answers: Payload,
  words: FormWords,
  now?: Pick<FormDefinition, 'components'>,
): EarlierAnswer[] {
  const known = new Set(fieldsIn(now?.components).map(({ key }) => key));
  const isRow = (value: unknown): value is Payload =>
    isRecord(value) && Object.keys(value).some((key) => key in words);

  const answersIn = (row: Payload): EarlierAnswer[] =>
    Object.entries(row).flatMap(([key, value]) => {
      const rows = [value].flat().filter(isRow);
      if (rows.length) return rows.flatMap(answersIn);
      if (known.has(key) || !(key in words)) return [];
      const pictures = picturesIn(value);
      const text = pictures.length ? '' : textOf(value, (choice) => words[`${key}:${choice}`]);
      return text || pictures.length ? { label: words[key], text, pictures } : [];
    });
  return answersIn(answers);
}

function textOf(value: unknown, labelOf: (choice: unknown) => string | undefined): string {
  if (value === true) return '✓';
  if (!value) return value === 0 ? '0' : '';
  if (Array.isArray(value)) return value.map((one) => textOf(one, labelOf)).join(', ');
  if (!isRecord(value)) return labelOf(value) ?? String(value);
  if (value.originalName) return String(value.originalName);
  return Object.entries(value)
    .filter(([, answer]) => answer)
    .map(([choice, answer]) => {
      const label = labelOf(choice) ?? choice;
      return answer === true ? label : `${label}: ${textOf(answer, labelOf)}`;
    })
    .join(', ');
}

const picturesIn = (value: unknown): string[] =>
  [value]
    .flat()
    .map((one) => (isRecord(one) ? one.url : one))
    .filter((url) => typeof url === 'string' && url.startsWith('data:image/')) as string[];
