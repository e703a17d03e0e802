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

/** The values of all controls by their names, the hidden ones too. */
export type WFormValues = Record<string, unknown>;

export interface WFormConfig {
  title?: string;
  components: WFormElementSpec[];
  /** Which output the screen listens to; the form sends both. */
  output?: WFormOutput;
}

/**
 * A group (`components`), an element (`module`), a slot (`custom`), or only a value (`input`). What a screen assigns to
 * a member is drawn; to change a list, assign a new one.
 */
export interface WFormElementSpec {
  /** The name of its control. */
  input?: string;
  /** Its value, always the same as its control's. One that the screen assigns isn't reported as a change. */
  set?: unknown;
  required?: boolean;
  validators?: ValidatorFn[];
  /** It keeps its value, and isn't validated: its control is disabled. */
  hidden?: boolean;
  /** Classes of its box, such as `form-row`, `modal-scroll` or `modal-footer` for a group. */
  boxclass?: string;
  components?: WFormElementSpec[];
  title?: string;
  /** The name of the screen's template that draws it. */
  custom?: string;
  module?: WFormElementKind;

  label?: string;
  placeholder?: string;
  /** Classes of the control itself. */
  class?: string;
  /** A function is asked again when the form changes, or a signal in it. */
  disabled?: Flag;
  requiredIcon?: boolean;
  focused?: boolean;
  onChange?(value: unknown): void;
  /** Added by the engine. */
  focus?: () => void;
  /** Added by the engine to a select: whether it would show that value as a choice. */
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
  /** The fields of an item that give its name and its value. */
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
  /** Without it the button submits. */
  click?: () => unknown;
  /** "submit": disabled while the form is invalid. */
  buttonType?: string;
  onlyicon?: boolean;
  onlyiconText?: string;
  linkview?: boolean;

  // wtextarea
  rows?: number;
  showFontBar?: boolean;
}

/** What the template of a slot gets. */
export interface WFormSlotContext {
  component: WFormElementSpec;
  form: FormGroup;
  submit(): void;
  /** Reports a change, after the controls have taken these values. */
  change(values?: WFormValues): void;
  wChange: OutputEmitterRef<WFormValues>;
}
