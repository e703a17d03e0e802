import { Components, Utils, type Webform } from '@formio/js/form';
import { deepCopy } from '../../../core/deep-copy';
import { forgetCalculation } from './calculated-fields';
import { type EditGrid, type OpenRow, openRowsIn, reopenRows } from './open-rows';

export interface Logic {
  trigger: object;
  actions: { type?: string; property?: { value?: string }; state?: boolean | string }[];
}

/** The settings of a field by which it is hidden, or gets its value. */
interface Setting {
  key: string;
  hidden?: boolean;
  calculateValue?: unknown;
  logic?: Logic[];
}

/** The parts of the renderer's fields that are used here. */
interface HideableField {
  type: string;
  key: string;
  root: Webform;
  component: Setting;
  hasDefaultValue: boolean;
  /** Whether the renderer would give the field its default value if it had none: the user hasn't touched it. */
  shouldAddDefaultValue: boolean;
  /** The record that holds the field's value: the form's, or that of a row. */
  _data: object;
  /** Whether a condition hides the field, and its value was deleted. */
  _conditionallyClear?: boolean;
  /** Set while the field's logic runs, before `component` changes. */
  _logicallyHidden?: boolean;
  conditionallyHidden(): boolean;
  isEmpty(value: unknown): boolean;
  setValue(value: unknown, flags: object): boolean;
}

interface Answer {
  /** Undefined if only an open row was filled in, and null if the user has cleared it. */
  value?: unknown;
  openRows: OpenRow[];
}

/** Answers of hidden fields by their keys. In a row, its path stands before the key: "crew.0 role". */
export type HiddenAnswers = Record<string, Answer>;

/**
 * The answers of hidden fields, by their record and key: the renderer makes the fields of a table anew when a column
 * appears.
 */
let hidden = new WeakMap<object, Map<string, Answer>>();

export const hiddenAnswersOf = ({ data }: Webform): HiddenAnswers =>
  Object.fromEntries(answersIn(data as object));

function answersIn(record: object, path = ''): [string, Answer][] {
  const own = [...(hidden.get(record) ?? [])].map(([key, answer]): [string, Answer] => [
    path ? `${path} ${key}` : key,
    answer,
  ]);
  const inner = Object.entries(record).flatMap(([key, value]: [string, unknown]) =>
    value && typeof value === 'object' ? answersIn(value, path ? `${path}.${key}` : key) : [],
  );
  return [...own, ...inner];
}

/**
 * Forgets what an empty form has hidden, before it is filled with earlier answers: these were default values, and would
 * replace the answer of each field that is shown now.
 */
export function forgetHiddenDefaults(): void {
  hidden = new WeakMap();
}

/** Takes up the answers of hidden fields from a form that was left. */
export function takeUpHiddenAnswers({ data }: Webform, answers: HiddenAnswers): void {
  hidden = new WeakMap();
  for (const [name, answer] of Object.entries(answers)) {
    const [key, path] = name.split(' ').reverse() as [string, string?];
    const record = (path ? Utils._.get(data, path) : data) as object | undefined;
    if (record)
      hidden.set(record, (hidden.get(record) ?? new Map<string, Answer>()).set(key, answer));
  }
}

/**
 * Gives a field that is shown again the answer that it had. The renderer deletes the answer of a field that a condition
 * hides. But somebody who corrects a size of 12 to 15 has typed 1 for a moment, and the photos that only a size above 10
 * asks for may exist nowhere else.
 */
export function keepHiddenAnswers(): void {
  const component = Components.components.component.prototype;
  clearWhatLogicHides(component);
  for (const type of [component, Components.components.select.prototype]) {
    const { deleteValue } = type;
    type.deleteValue = function (this: HideableField) {
      note(this);
      return deleteValue.call(this);
    };
  }
  const { clearComponentOnHide } = component;
  component.clearComponentOnHide = function (this: HideableField) {
    // the fields in a panel ask whether it is hidden, which the renderer notes for conditions, but not for logic
    if (this.component.logic?.length) this.conditionallyHidden();
    clearComponentOnHide.call(this);
    const answers = hidden.get(this._data);
    const answer = answers?.get(this.key);
    if (this._conditionallyClear || !answer) return;
    answers!.delete(this.key);
    const { value, openRows } = answer;
    const cleared = value === null && { modified: true, noDefault: true, resetValue: true };
    if (value !== undefined) this.setValue(value, { noUpdateEvent: true, ...cleared });
    if (openRows.length) void reopenRows(this.root, openRows);
  };
}

const hides = ({ actions }: Logic) => actions.some(({ property }) => property?.value === 'hidden');
const setsValue = ({ actions }: Logic) => actions.some(({ type }) => type === 'value');
const isWorkedOut = ({ calculateValue, logic = [] }: Setting) =>
  !!calculateValue || logic.some((one) => setsValue(one) && !hides(one));

/** The answers of `waitsForItself`, as the renderer asks many times at each change. */
const waiting = new WeakMap<Setting, boolean>();

/**
 * Whether the logic that shows a field may wait for a value that is worked out in it. Such a value is worked out while its
 * field is hidden, too.
 */
function waitsForItself(component: Setting): boolean {
  const known = waiting.get(component);
  if (known !== undefined) return known;
  const triggers = component.logic?.filter(hides).map(({ trigger }) => trigger);
  // without the words of the triggers themselves, as in `"value": …` and `result = …`: a field may have such a key
  const asked = new Set(JSON.stringify(triggers).match(/\b\w+\b(?!":|\s*=[^=])/g));
  let isFound = isWorkedOut(component);
  const look = (inner: Setting) => {
    isFound ||= asked.has(inner.key) && isWorkedOut(inner);
  };
  Utils.eachComponent([component], look, true);
  waiting.set(component, isFound);
  return isFound;
}

/**
 * Makes a field whose logic alone decides whether it is shown count as one with a condition. Otherwise the renderer would send
 * what was typed in a field that is hidden until its logic shows it, and that a correction has hidden again.
 */
function clearWhatLogicHides(component: object): void {
  const { fieldLogic, hasCondition } = component as Record<
    string,
    (...given: unknown[]) => unknown
  >;
  const { get } = Object.getOwnPropertyDescriptor(component, 'logicallyHidden')!;
  const isByLogic = (field: HideableField): boolean =>
    !!field.component.logic?.some(hides) &&
    !waitsForItself(field.component) &&
    !hasCondition.call(field);
  Object.assign(component, {
    hasCondition(this: HideableField) {
      return isByLogic(this) || hasCondition.call(this);
    },
    fieldLogic(this: HideableField, ...given: unknown[]) {
      const isChanged = fieldLogic.apply(this, given);
      if (isByLogic(this)) this._logicallyHidden = undefined;
      return isChanged;
    },
  });
  Object.defineProperty(component, 'logicallyHidden', {
    get(this: HideableField): boolean {
      if (!isByLogic(this)) return get!.call(this);
      return this._logicallyHidden ?? !!this.component.hidden;
    },
  });
}

/**
 * Keeps the answer of a field that is being hidden. One that the user hasn't put there is calculated anew. The renderer
 * deletes the answer again at each change while the field is hidden, and an open row is empty by then: the first time
 * counts.
 */
function note(field: HideableField): void {
  const { type, key, component, _data: record } = field;
  const isOverwritten = forgetCalculation(record, key);
  const answers = hidden.get(record) ?? new Map<string, Answer>();
  if (answers.has(key)) return;
  const current: unknown = Utils._.get(record, key);
  // the default value would come back once the form is opened again
  const isCleared =
    !!field.hasDefaultValue &&
    field.isEmpty(current) &&
    (current !== undefined || !field.shouldAddDefaultValue);
  const isKept =
    (isOverwritten || !component.calculateValue) && (isCleared || !field.isEmpty(current));
  const value = isKept ? deepCopy(current ?? null) : undefined;
  const openRows = type === 'editgrid' ? openRowsIn(field as unknown as EditGrid) : [];
  if (value === undefined && !openRows.length) return;
  hidden.set(record, answers.set(key, { value, openRows }));
}
