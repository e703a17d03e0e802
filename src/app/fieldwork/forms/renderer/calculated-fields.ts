import { Components, Utils } from '@formio/js/form';

/** The parts of the renderer's fields that are used here. */
interface CalculatedField {
  id: string;
  key: string;
  component: { allowCalculateOverride?: boolean; calculateValue?: unknown };
  /** The record that holds the field's value: the form's, or that of a row. */
  _data: object;
  dataValue: unknown;
  emptyValue: unknown;
  isEmpty(value: unknown): boolean;
  normalizeValue(value: unknown): unknown;
  getValueAsString(value: unknown): string;
  shouldConditionallyClear(): boolean;
  doValueCalculation(value: unknown, data?: object, row?: object): unknown;
  setValue(value: unknown, flags: object): boolean;
}

interface FieldHolder {
  everyComponent(visit: (field: CalculatedField) => void, row?: number): void;
}

interface EditGrid extends FieldHolder {
  root: { data: object };
  editRows: object[];
}

interface Calculation {
  result: unknown;
  /** Whether the user has put a value of their own in place of the result. */
  isOverwritten: boolean;
}

/**
 * The last calculation of each field that the user may overwrite, by its record and key: the renderer makes the fields of
 * a table anew when a column appears.
 */
const calculations = new WeakMap<object, Map<string, Calculation>>();

/**
 * Lets a calculated field that the user may overwrite follow its calculation until they do so. The renderer takes every
 * value of a form that is opened again for the user's own.
 */
export function prepareCalculations(): void {
  const component = Components.components.component.prototype;
  const { calculateComponentValue } = component;
  component.calculateComponentValue = function (
    this: CalculatedField,
    data: object,
    flags: object,
    row?: object,
  ) {
    if (!mayOverwrite(this)) return calculateComponentValue.call(this, data, flags, row);
    if (this.shouldConditionallyClear()) return false;
    const { dataValue } = this;
    const last = calculations.get(this._data)?.get(this.key);
    const { result, isOverwritten } = calculate(this, last, data, row);
    // a field that the user has just cleared waits for what they type
    const isCleared = last && this.isEmpty(dataValue) && isSame(this, result, last.result);
    if (isOverwritten || isCleared || isSame(this, dataValue, result)) return false;
    return this.setValue(result, { ...flags, triggeredComponentId: this.id });
  };
  const grid = Components.components.editgrid.prototype;
  const { restoreRowContext } = grid;
  grid.restoreRowContext = function (this: EditGrid, row: object, flags?: object) {
    restoreRowContext.call(this, row, flags);
    // A row that is opened, or no longer changed, has a new record. With flags, the whole form is being filled.
    if (!flags) recogniseOverwritten(this, this.root.data, this.editRows.indexOf(row));
  };
}

/** Recognises which calculated values the user has overwritten in a form or a row that was just filled with earlier answers. */
export function recogniseOverwritten(holder: FieldHolder, data: object, row?: number): void {
  holder.everyComponent((field) => {
    if (mayOverwrite(field)) calculate(field, undefined, data);
  }, row);
}

/**
 * Forgets the calculation of a field that is being hidden, as it is calculated anew once it is shown. Returns whether the
 * user had overwritten it.
 */
export function forgetCalculation(record: object, key: string): boolean {
  const known = calculations.get(record);
  const isOverwritten = !!known?.get(key)?.isOverwritten;
  known?.delete(key);
  return isOverwritten;
}

const mayOverwrite = ({ component }: CalculatedField): boolean =>
  !!component.allowCalculateOverride && !!component.calculateValue;

function calculate(
  field: CalculatedField,
  last: Calculation | undefined,
  data: object,
  row?: object,
): Calculation {
  const { dataValue, _data: record } = field;
  const result = field.normalizeValue(
    field.doValueCalculation(dataValue, data, row) ?? field.emptyValue,
  );
  const isOverwritten =
    !field.isEmpty(dataValue) &&
    (!!last?.isOverwritten || !isSame(field, dataValue, last ? last.result : result));
  const calculation = { result, isOverwritten };
  const known = calculations.get(record) ?? new Map<string, Calculation>();
  calculations.set(record, known.set(field.key, calculation));
  return calculation;
}

/** Whether two values look the same in their field, which may round them. */
function isSame(field: CalculatedField, one: unknown, other: unknown): boolean {
  const [first, second] = [one, other].map((value) =>
    typeof value === 'number' ? field.getValueAsString(value) : value,
  );
  return Utils._.isEqual(first, second);
}
