import { Components, Utils, type Webform } from '@formio/js/form';
import { Maskito, maskitoTransform } from '@maskito/core';
import {
  type MoneyFormat,
  moneyMask,
  readAmount,
  writeAmount,
} from '../../../formengine/controls/money/money-mask';
import type { Logic } from './hidden-answers';

/** The parts of the renderer's fields for numbers and amounts that are used here. */
interface NumberField {
  id: string;
  key: string;
  /** The record that holds the field's value: the form's, or that of a row. */
  _data: object;
  dataValue: unknown;
  visible: boolean;
  isEmpty(): boolean;
  hasValue(): boolean;
  setValue(value: unknown, flags: object): boolean;
  component: {
    type: string;
    currency?: string;
    /** Whether the thousands are parted. */
    delimiter?: boolean;
    decimalLimit?: number;
    requireDecimal?: boolean;
    validate?: { integer?: boolean };
  };
  options: { language: string };
  format: MoneyFormat;
}

interface NumberInput extends HTMLInputElement {
  mask?: { destroy(): void; textMaskInputElement: { update(value: unknown): void } };
}

/** Maximum number of decimals that a number keeps exactly. */
const MOST_DECIMALS = 8;

/**
 * The keys of the numbers that the user has cleared, by the record that lacks them. The renderer gives a number without a
 * value its default value again, at the latest when it makes the fields of a table anew.
 */
const cleared = new WeakMap<object, Set<string>>();

const isCleared = ({ _data, key }: NumberField): boolean => !!cleared.get(_data)?.has(key);

function noteCleared(record: object, key: string): void {
  cleared.set(record, (cleared.get(record) ?? new Set()).add(key));
}

type Trigger = Parameters<typeof Utils.checkTrigger>;

interface Part {
  component: Trigger[0];
  parent?: Part;
  root: { _form: Trigger[4] };
  data: Trigger[2];
  rootValue: Trigger[3];
  logic: Logic[];
  logicallyHidden?: boolean;
  hasCondition(): boolean;
  conditionallyVisible(): boolean;
}

/**
 * Whether the conditions of a field and of all that it lies in are met. The renderer shows the field only a moment later.
 * Its own `conditionallyHidden` would note the answer, and later delete what is typed in a table that it took for hidden.
 */
function isBeingShown(part: Part): boolean {
  const { component, parent, logicallyHidden } = part;
  if (isHiddenBy(part) ?? (component.hidden || logicallyHidden)) return false;
  if (part.hasCondition() && !part.conditionallyVisible()) return false;
  return !parent || isBeingShown(parent);
}

/** Whether the logic of a field hides it now; undefined if it says nothing about that. */
function isHiddenBy(part: Part): boolean | undefined {
  const { component, root, data, rootValue, logic } = part;
  const states = logic
    .filter(({ trigger }) =>
      Utils.checkTrigger(component, trigger, data, rootValue, root._form, part),
    )
    .flatMap(({ actions }) => actions.filter(({ property }) => property?.value === 'hidden'));
  return states.length ? String(states.at(-1)!.state) === 'true' : undefined;
}

/** Empties the numbers that an earlier input lacks, as the user has cleared them. */
export function clearNumbers(form: Webform, isMissing: (path: string) => boolean): void {
  form.everyComponent((field: NumberField & Part & { path: string; parent?: { type: string } }) => {
    const isNumber = ['number', 'currency'].includes(field.component.type);
    // the user names the values of a data map, and their paths lack these names
    const isNamedByUser = field.parent?.type === 'datamap';
    if (!isNumber || isNamedByUser || !isMissing(field.path)) return;
    if (!field.visible && !isBeingShown(field)) return;
    noteCleared(field._data, field.key);
    if (field.hasValue()) field.setValue(null, { noDefault: true, resetValue: true });
  });
}

interface EditRow {
  data: object;
  components: (NumberField & { everyComponent?(visit: (field: NumberField) => void): void })[];
}

/** Notes which numbers in the row of an edit grid were cleared, as the renderer opens a row with a copy of its values. */
function noteClearedIn({ data, components }: EditRow): void {
  const note = (field: NumberField, record: object) => {
    const isNumber = ['number', 'currency'].includes(field.component.type);
    const isOfRow = field._data === record && field.visible;
    if (isNumber && isOfRow && !(field.key in data)) noteCleared(data, field.key);
  };
  for (const field of components) {
    const { _data: record } = field;
    note(field, record);
    field.everyComponent?.((nested) => note(nested, record));
  }
}

/** The format of a field's numbers, with the signs that the user's language has around and within an amount. */
function formatOf({ component, options }: NumberField): MoneyFormat {
  const { type, delimiter, requireDecimal, validate } = component;
  const currency = component.currency || 'USD';
  const isMoney = type === 'currency';
  const parts = new Intl.NumberFormat(`${options.language}-u-nu-latn`, {
    ...(isMoney && { style: 'currency', currency, currencyDisplay: 'narrowSymbol' }),
  }).formatToParts(12345);
  const isSign = ({ type }: Intl.NumberFormatPart) => /currency|literal/.test(type);
  // without the marks of direction, by which an Arabic form would show the minus behind the amount
  const signs = (own: Intl.NumberFormatPart[]) =>
    own.filter(isSign).map(({ value }) => value.replace(/\p{Cf}/gu, ''));
  const digits = parts.findIndex((part) => part.type === 'integer');
  const thousands = parts.find((part) => part.type === 'group')?.value ?? '';
  const decimals = component.decimalLimit ?? (isMoney || requireDecimal ? 2 : MOST_DECIMALS);
  return {
    prefix: signs(parts.slice(0, digits)).join(''),
    suffix: signs(parts.slice(digits)).join(''),
    thousands: delimiter ? thousands : '',
    // a single point starts the decimals, as nothing in the field says that it parts the thousands
    ...(!delimiter && thousands !== '.' && { typedThousands: thousands }),
    decimals: validate?.integer ? 0 : Math.min(decimals, MOST_DECIMALS),
    isQuantity: !isMoney && !requireDecimal,
    isSigned: true,
    max: Number.MAX_SAFE_INTEGER,
  };
}

/**
 * Makes the renderer's fields for numbers and amounts read what is typed as the app's own fields do: with a comma or a
 * point, whatever the language. The renderer's would make 125 of "12.5" in French.
 */
export function prepareNumbers(): void {
  const write = ({ format }: NumberField, value: unknown) => {
    const number = typeof value === 'string' ? readAmount(value, format) : value;
    return typeof number === 'number' && Number.isFinite(number)
      ? writeAmount(number, format, format.decimals)
      : '';
  };
  const component = Components.components.component.prototype;
  const { updateOnChange } = component;
  const defaults = Object.getOwnPropertyDescriptor(component, 'shouldAddDefaultValue')!;
  const shouldAddDefaultValue = {
    get(this: NumberField): boolean {
      return !isCleared(this) && defaults.get!.call(this);
    },
  };
  const own = {
    updateOnChange(this: NumberField, flags: { modified?: boolean } = {}, isChanged = false) {
      if (flags.modified && this.isEmpty()) noteCleared(this._data, this.key);
      else if (flags.modified) cleared.get(this._data)?.delete(this.key);
      return updateOnChange.call(this, flags, isChanged);
    },
    createNumberMask(this: NumberField) {
      this.format = formatOf(this);
    },
    setInputMask(this: NumberField, input: NumberInput) {
      const options = moneyMask(this.format);
      input.mask?.destroy();
      const mask = new Maskito(input, options);
      input.mask = {
        destroy: () => mask.destroy(),
        textMaskInputElement: {
          update: (value) => {
            const text = maskitoTransform(String(value ?? ''), options);
            // while the user types "12.5", the renderer writes 12 again
            const isSame = readAmount(text, this.format) === readAmount(input.value, this.format);
            if (!isSame) input.value = text;
          },
        },
      };
    },
    parseNumber(this: NumberField, text: string) {
      return readAmount(text, this.format) ?? NaN;
    },
    parseValue: (value: unknown) => value,
    formatValue(this: NumberField, value: unknown) {
      return write(this, value) || null; // null lets the renderer take the default value
    },
    getValueAsString(this: NumberField, value: unknown) {
      return [value]
        .flat()
        .map((one) => write(this, one))
        .join(', ');
    },
    addZerosAndFormatValue: (value: unknown) => value,
  };
  const editGrid = Components.components.editgrid.prototype;
  const { restoreRowContext } = editGrid;
  editGrid.restoreRowContext = function (this: unknown, row: EditRow, flags?: object) {
    noteClearedIn(row);
    return restoreRowContext.call(this, row, flags);
  };
  // a record that lacks a cleared number doesn't change the field, which may show its default value
  const holder = Components.components.nested.prototype;
  const { setNestedValue } = holder;
  holder.setNestedValue = function (
    this: unknown,
    field: NumberField,
    record?: object,
    ...given: unknown[]
  ) {
    const isChanged = setNestedValue.call(this, field, record, ...given);
    if (!isCleared(field) || field.hasValue()) return isChanged;
    return field.setValue(null, { noDefault: true, resetValue: true, noUpdateEvent: true });
  };
  for (const type of ['number', 'currency'] as const) {
    const field = Components.components[type].prototype;
    const { setValue, setValueAt } = field;
    Object.assign(field, own, {
      // for a calculation without a result, the renderer would keep the earlier one
      setValue(this: NumberField, value: unknown, flags: { triggeredComponentId?: string } = {}) {
        const isGone = value === null && flags.triggeredComponentId === this.id;
        const more = isGone && { noDefault: true, resetValue: true };
        return setValue.call(this, value, more ? { ...flags, ...more } : flags);
      },
      setValueAt(this: NumberField, index: number, value: unknown, flags: object = {}) {
        const more = isCleared(this) && { noDefault: true };
        return setValueAt.call(this, index, value, { ...flags, ...more });
      },
    });
    Object.defineProperty(field, 'shouldAddDefaultValue', shouldAddDefaultValue);
  }
}
