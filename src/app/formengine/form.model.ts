import type { WritableSignal } from '@angular/core';
import type { MediaFile } from '../core/media-file';
import type { KeptInput } from './kept-input.effect';

/** One setting of a component, looked up by its name. */
export interface FormFieldSetting {
  name: string;
  value: unknown;
}

/** The values of a form, by the keys of its components. To empty one, set it: a member that is deleted can't be drawn. */
export type Submission = Record<string, unknown>;

export type Flag = boolean | (() => boolean);

/** One component of a form: a field (it has a `name`), a group (it has `components`), or both. */
export interface FormComponentSpec {
  /** Field kind. */
  name?: string;
  /** Where the field keeps its value. */
  key?: string;
  class?: string;
  components?: FormComponentSpec[];
  fields?: FormFieldSetting[];
  required?: boolean;
  valid?: () => boolean;
  hidden?: Flag;
  disabled?: Flag;
  /** Written into the submission when the field is drawn. */
  set?: unknown;
  /** Takes the keyboard focus when it is drawn. */
  focused?: boolean;
  /** `false` keeps the value out of the stored copy. */
  store?: boolean;
  onFocus?: () => void;
  onBlur?: () => void;

  // added by the engine
  focus?: () => void;
  /** In place of "any value", from a kind for which an emptied list or record is none. */
  isFilled?: () => boolean;
  getField?: (name: string) => FormFieldSetting | undefined;
  setField?: (name: string, setting: Partial<FormFieldSetting>) => void;
}

/** What a screen wants to ask. */
export interface FormConfig {
  formId?: string;
  title?: string;
  class?: string;
  /** Keep the values on the device for good, and bring them back. */
  store?: boolean;
  skipStoreLoad?: boolean;
  components: FormComponentSpec[];
  submitDisabled?: Flag;
  /**
   * Id of the record that the form is about. The device keeps what the user enters until it is sent or given up (`kept`),
   * for each record by itself. Null, as for filters: it keeps nothing.
   */
  record?: string | number | null;
  /** Of a form that changes a record: the record as the user sees it. */
  seen?: unknown;

  // added by the engine
  /** From an accepted submit until `clearSubmition`: further submits are ignored. */
  isSubmitted?: boolean;
  /** The last submit wasn't accepted: the fields say what is wrong with them. */
  isRefused?: boolean;
  isValid?: boolean;
  clearSubmition?: () => void;
  /** What the user has entered: a screen ends it when that is sent. Missing in a form with `store`. */
  kept?: KeptInput;
  /** By the keys of its fields, the picked files that are still to be uploaded. The device keeps them too. */
  uploads?: WritableSignal<Record<string, MediaFile[]>>;
  get?: (key: string) => FormComponentSpec | null;
  /** Once the form is shown. */
  valid?: () => boolean;
}

/** A configuration that is ready to be shown. */
export type PreparedForm = FormConfig &
  Required<Pick<FormConfig, 'formId' | 'clearSubmition' | 'get'>>;

/** What a field kind gets to draw its field and to report back. */
export interface FieldContext {
  /** The component's settings by their names. */
  readonly field: Readonly<Record<string, unknown>>;
  readonly config: FormConfig;
  readonly component: FormComponentSpec;
  readonly submition: Submission;
  wSubmit(): void;
  wChange(): void;
  wFocus(): void;
  wBlur(): void;
}
