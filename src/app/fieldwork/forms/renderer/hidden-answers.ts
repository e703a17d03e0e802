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
  clearOnHide?: boolean;
  defaultValue?: unknown;
  calculateValue?: unknown;
  logic?: Logic[];
}

/** The parts of the renderer's fields that are used here. */
interface HideableField {
  type: string;
  key: string;
  path: string;
  root: Webform;
  parent?: HideableField;
  component: Setting;
  /** Whether it has a value of its own, unlike a panel. */
  allowData: boolean;
  dataValue: unknown;
  defaultValue: unknown;
  hasDefaultValue: boolean;
  /** Whether the renderer would give the field its default value if it had none: the user hasn't touched it. */
  shouldAddDefaultValue: boolean;
  /** The record that holds the field's value: the form's, or that of a row. */
  _data: object;
  /** Whether a condition hides the field, and its value was deleted. */
  _conditionallyClear?: boolean;
  /** Set while the field's logic runs, before `component` changes. */
  _logicallyHidden?: boolean;
  logicallyHidden?: boolean;
  hasCondition(): boolean;
  conditionallyVisible(): boolean;
  conditionallyHidden(): boolean;
  isEmpty(value: unknown): boolean;
  setValue(value: unknown, flags: object): boolean;
  triggerChange(flags: object): void;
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

/**
 * How often an answer is given back without an input of the user. One that hides its own question would come and go for
 * ever.
 */
const MOST_RETURNS = 2;

/** How often each answer was given back since the user's last input, by its record and key. */
let returns = new WeakMap<object, Map<string, number>>();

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

/** Lets answers be given back again, as the user has changed something. */
export function noteInput(): void {
  returns = new WeakMap();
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
      const isChanged = !this.isEmpty(this.dataValue);
      note(this);
      deleteValue.call(this);
      if (hasPlainDefault(this) && panelsHiding(this).length)
        this.setValue(this.defaultValue, { noUpdateEvent: true });
      if (isChanged) recount(this);
    };
  }
  const { clearComponentOnHide } = component;
  component.clearComponentOnHide = function (this: HideableField) {
    // the fields in a panel ask whether it is hidden, which the renderer notes for conditions, but not for logic
    if (this.component.logic?.length) this.conditionallyHidden();
    clearComponentOnHide.call(this);
    const answers = hidden.get(this._data);
    const answer = answers?.get(this.key);
    if (this._conditionallyClear || !answer || panelsHiding(this).length) return;
    answers!.delete(this.key);
    const { value, openRows } = answer;
    const known = returns.get(this._data) ?? new Map<string, number>();
    returns.set(this._data, known.set(this.key, (known.get(this.key) ?? 0) + 1));
    const cleared = value === null && { modified: true, noDefault: true, resetValue: true };
    if (value !== undefined) this.setValue(value, { noUpdateEvent: true, ...cleared });
    recount(this);
    if (openRows.length) void reopenRows(this.root, openRows);
  };
}

/**
 * Works out again what counts an answer that has come or gone, such as a total above it. Without a flag, the renderer would
 * take those of its last change, and skip the field that this was about.
 */
const recount = (field: HideableField): void => field.triggerChange({ isRecount: true });

const hides = ({ actions }: Logic) => actions.some(({ property }) => property?.value === 'hidden');
const setsValue = ({ actions }: Logic) => actions.some(({ type }) => type === 'value');
const isWorkedOut = ({ calculateValue, logic = [] }: Setting) =>
  !!calculateValue || logic.some((one) => setsValue(one) && !hides(one));

/** Whether only logic decides if a field is shown. One that is worked out may be shown by its own result. */
const isByLogic = ({ component }: HideableField): boolean =>
  !!component.logic?.some(hides) && !isWorkedOut(component) && !Utils.hasCondition(component);

/** The words of scripts and rules, without their own, as in `"value": …` and `result = …`: a field may have such a key. */
const wordsIn = (source: unknown): string[] =>
  JSON.stringify(source).match(/\b\w+\b(?!":|\s*=[^=])/g) ?? [];

/** The answers of `awaitedBy`, as the renderer asks many times at each change. */
const awaited = new WeakMap<Setting, Set<string>>();

/** The keys of the values in a panel for which its own logic waits: what is worked out there, and from which answers. */
function awaitedBy(panel: Setting): Set<string> {
  const known = awaited.get(panel);
  if (known) return known;
  const fields = new Map<string, Setting>();
  Utils.eachComponent([panel], (field: Setting) => void fields.set(field.key, field), true);
  const inPanel = (source: unknown) => wordsIn(source).filter((word) => fields.has(word));
  const triggers = panel.logic!.filter(hides).map(({ trigger }) => trigger);
  const keys = new Set(inPanel(triggers).filter((key) => isWorkedOut(fields.get(key)!)));
  // the loop also reaches the keys that it adds
  for (const key of keys) {
    const { calculateValue, logic } = fields.get(key)!;
    inPanel([calculateValue, logic]).forEach((word) => keys.add(word));
  }
  awaited.set(panel, keys);
  return keys;
}

/** The panels that hide a field by their logic. There are none if it is hidden, or cleared, for another reason as well. */
function panelsHiding(field: HideableField): HideableField[] {
  const panels: HideableField[] = [];
  for (let holder: HideableField | undefined = field; holder; holder = holder.parent) {
    const isHidden =
      holder.logicallyHidden || (holder.hasCondition() && !holder.conditionallyVisible());
    const isCleared = holder !== field && holder.allowData && holder._conditionallyClear;
    if (isCleared || (isHidden && (holder.allowData || !isByLogic(holder)))) return [];
    if (isHidden) panels.push(holder);
  }
  return panels;
}

const isAwaited = ({ key }: HideableField, panels: HideableField[]): boolean =>
  panels.every(({ component }) => awaitedBy(component).has(key));

const hasPlainDefault = ({ component: { defaultValue } }: HideableField): boolean =>
  !!defaultValue && typeof defaultValue !== 'object';

/**
 * Whether a field keeps its value in a panel that logic hides: a total outside may count what is worked out there. Only
 * what the user has entered goes.
 */
function isStillCounted(field: HideableField): boolean {
  const panels = panelsHiding(field);
  if (!panels.length) return false;
  const isDefault = hasPlainDefault(field) && Utils._.isEqual(field.dataValue, field.defaultValue);
  return isDefault || isWorkedOut(field.component) || isAwaited(field, panels);
}

/** Removes from a submission what the form has only kept to work out other values. */
export function removeHidden(form: Webform, data: object): void {
  form.everyComponent((field: HideableField) => {
    if (!field.allowData || field.component.clearOnHide === false) return;
    const panels = panelsHiding(field);
    if (panels.length && !isAwaited(field, panels)) Utils._.unset(data, field.path);
  });
}

/**
 * Makes a field whose logic alone decides whether it is shown count as one with a condition. Otherwise the renderer would send
 * what was typed in a field that is hidden until its logic shows it, and that a correction has hidden again.
 */
function clearWhatLogicHides(component: object): void {
  const { fieldLogic, hasCondition, shouldConditionallyClear } = component as Record<
    string,
    (...given: unknown[]) => unknown
  >;
  const { get } = Object.getOwnPropertyDescriptor(component, 'logicallyHidden')!;
  Object.assign(component, {
    hasCondition(this: HideableField) {
      return isByLogic(this) || hasCondition.call(this);
    },
    fieldLogic(this: HideableField, ...given: unknown[]) {
      const isChanged = fieldLogic.apply(this, given);
      if (isByLogic(this)) this._logicallyHidden = undefined;
      return isChanged;
    },
    shouldConditionallyClear(this: HideableField) {
      if (!shouldConditionallyClear.call(this)) return false;
      this._conditionallyClear = !isStillCounted(this);
      return this._conditionallyClear;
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
  if (answers.has(key) || (returns.get(record)?.get(key) ?? 0) >= MOST_RETURNS) return;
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
