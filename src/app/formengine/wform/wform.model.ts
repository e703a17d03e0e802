import type { OutputEmitterRef, TemplateRef } from '@angular/core';
import type { FormGroup, ValidatorFn } from '@angular/forms';
import type { WButtonType } from '../controls/button/button-type';
import type { WInputType } from '../controls/input/input-rules';
import type { Flag } from '../form.model';

export const WFormElementKind = {
  INPUT: 'winput',
  BUTTON: 'wbutton',
  TEXTAREA: 'wtextarea',
  SELECT: 'wselect',
} as const;
export type WFormElementKind = (typeof WFormElementKind)[keyof typeof WFormElementKind];

export const WFormOutput = { SUBMIT: 'submit', CHANGE: 'change' } as const;
export type WFormOutput = (typeof WFormOutput)[keyof typeof WFormOutput];

/** The values of all controls by name, including hidden ones. */
export type WFormValues = Record<string, unknown>;

export interface WFormConfig {
  title?: string;
  components: WFormElementSpec[];
  /** The output that the screen uses; the form emits both. */
  output?: WFormOutput;
}

/**
 * An entry of a form: a group (`components`), an element (`module`), a slot (`custom`), or only a value (`input`).
 * Assigning a member updates the form; to change a list, assign a new one.
 */
export interface WFormElementSpec {
  /** Name of the entry's control. */
  input?: string;
  /**
   * The entry's value, which is always equal to its control's. A value that the screen assigns isn't reported as a
   * change.
   */
  set?: unknown;
  required?: boolean;
  validators?: ValidatorFn[];
  /** Whether the entry is hidden. It keeps its value, but its control is disabled, so it isn't validated. */
  hidden?: boolean;
  /** CSS classes of the entry's box; for a group such as `form-row`, `modal-scroll` or `modal-footer`. */
  boxclass?: string;
  components?: WFormElementSpec[];
  title?: string;
  /** Name of the screen's template that renders the entry. */
  custom?: string;
  module?: WFormElementKind;

  label?: string;
  placeholder?: string;
  /** CSS classes of the control itself. */
  class?: string;
  /** Whether the entry is disabled. A function is called again when the form or a signal in it changes. */
  disabled?: Flag;
  requiredIcon?: boolean;
  focused?: boolean;
  onChange?(value: unknown): void;
  /** Focuses the entry. Added by the form. */
  focus?: () => void;
  /** Whether a select can show this value as a choice. Added by the form. */
  canShow?: (value: unknown) => boolean;
  type?: WInputType | WButtonType;

  // winput and wselect
  items?: readonly unknown[];
  disabledItems?: readonly unknown[];
  returnType?: string;
  clearable?: boolean;

  // winput
  labels?: Record<string, string>;
  readonly?: boolean;
  min?: number;
  max?: number;
  isCapitalize?: boolean;
  onBlur?: () => void;

  // wselect
  /** The field of an item that contains its name. */
  name?: string;
  id?: string;
  multiple?: boolean;
  searchable?: boolean;
  searchBy?: string[];
  filtersClearBtn?: boolean;
  allowNotSelected?: boolean;
  disableSearchPipe?: boolean;
  placeholderName?: string;
  templateDom?: string;
  t_item?: TemplateRef<unknown>;
  v_item?: TemplateRef<unknown>;
  onSearchChange?: (text: string) => void;

  // wbutton
  /** Called when the button is clicked. Without it, the button submits the form. */
  click?: () => unknown;
  /** With "submit", the button is disabled while the form is invalid. */
  buttonType?: string;
  onlyicon?: boolean;
  onlyiconText?: string;
  linkview?: boolean;

  // wtextarea
  rows?: number;
  showFontBar?: boolean;
}

/** What the template of a slot gets as its context. */
export interface WFormSlotContext {
  component: WFormElementSpec;
  form: FormGroup;
  submit(): void;
  /** Writes the given values into their controls, and then reports a change. */
  change(values?: WFormValues): void;
  wChange: OutputEmitterRef<WFormValues>;
}
