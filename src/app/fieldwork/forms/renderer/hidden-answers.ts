import { Components, Utils } from '@formio/js/form';
import { deepCopy } from '../../../core/deep-copy';

/** The parts of the renderer's fields that are used here. */
interface HideableField {
  key: string;
  component: { calculateValue?: unknown };
  /** The record that holds the field's value: the form's, or that of a row. */
  _data: object;
  /** Whether a condition hides the field, and its value was deleted. */
  _conditionallyClear?: boolean;
  isEmpty(value: unknown): boolean;
  setValue(value: unknown, flags: object): boolean;
}

/**
 * The answers of hidden fields, by their record and key: the renderer makes the fields of a table anew when a column
 * appears.
 */
const hidden = new WeakMap<object, Map<string, unknown>>();

/**
 * Gives a field that is shown again the answer that it had. The renderer deletes the answer of a field that a condition
 * hides. But somebody who corrects a size of 12 to 15 has typed 1 for a moment, and the photos that only a size above 10
 * asks for may exist nowhere else.
 */
export function keepHiddenAnswers(): void {
  const component = Components.components.component.prototype;
  for (const type of [component, Components.components.select.prototype]) {
    const { deleteValue } = type;
    type.deleteValue = function (this: HideableField) {
      note(this);
      return deleteValue.call(this);
    };
  }
  const { clearComponentOnHide } = component;
  component.clearComponentOnHide = function (this: HideableField) {
    clearComponentOnHide.call(this);
    const answers = hidden.get(this._data);
    if (this._conditionallyClear || !answers?.has(this.key)) return;
    const answer = answers.get(this.key);
    answers.delete(this.key);
    this.setValue(answer, { noUpdateEvent: true });
  };
}

/** Keeps the answer of a field that is being hidden. A calculated one is calculated anew. */
function note(field: HideableField): void {
  const { key, component, _data: record } = field;
  const answer: unknown = Utils._.get(record, key);
  if (component.calculateValue || answer === undefined || field.isEmpty(answer)) return;
  const answers = hidden.get(record) ?? new Map<string, unknown>();
  hidden.set(record, answers.set(key, deepCopy(answer)));
}
