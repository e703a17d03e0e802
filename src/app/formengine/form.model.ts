import type { WritableSignal } from '@angular/core';
import type { MediaFile } from '../core/media-file';
import type { KeptInput } from './kept-input.effect';

/** A setting of a form component. */
export interface FormFieldSetting {
  name: string;
  value: unknown;
}

/**
 * The values of a form, by the keys of its components. Clear a value by assigning, as deleting the member doesn't
 * update the form.
 */
export type Submission = Record<string, unknown>;

export type Flag = boolean | (() => boolean);

/** A component of a form: a field (with `name`), a group (with `components`), or both. */
export interface FormComponentSpec {
  /** Kind of the field, such as "Text". */
  name?: string;
  /** Key of the field's value in the submission. */
  key?: string;
  class?: string;
  components?: FormComponentSpec[];
  fields?: FormFieldSetting[];
  required?: boolean;
  valid?: () => boolean;
  hidden?: Flag;
  disabled?: Flag;
  /** Initial value, which is written into the submission when the field is rendered. */
  set?: unknown;
  /** Whether the field takes the focus when it is rendered. */
  focused?: boolean;
  /** With `false`, the value isn't stored on the device. */
  store?: boolean;
  /**
   * Whether an initial value that the user hasn't changed comes back with their input, such as the date of a report that
   * they began yesterday. Otherwise the form shows the initial value of the day on which it opens again.
   */
  keepsInitial?: boolean;
  onFocus?: () => void;
  onBlur?: () => void;

  // added by the engine
  focus?: () => void;
  /** Whether the field has a value. Added by kinds for which an empty list or record doesn't count as one. */
  isFilled?: () => boolean;
  getField?: (name: string) => FormFieldSetting | undefined;
  setField?: (name: string, setting: Partial<FormFieldSetting>) => void;
}

/** The configuration of a form. */
export interface FormConfig {
  formId?: string;
  title?: string;
  class?: string;
  /** Whether the values are stored on the device permanently, and restored when the form opens. */
  store?: boolean;
  skipStoreLoad?: boolean;
  components: FormComponentSpec[];
  submitDisabled?: Flag;
  /**
   * Id of the record that the form edits. For each record, the device stores the user's input until it is sent or
   * discarded (see `kept`). With null, as for filters, nothing is stored.
   */
  record?: string | number | null;
  /** The record as the user sees it, in a form that changes one. */
  seen?: unknown;

  // added by the engine
  /** Whether a submit was accepted. Further ones are ignored until `clearSubmition` is called. */
  isSubmitted?: boolean;
  /** Whether the last submit was refused, so that invalid fields show what is wrong. */
  isRefused?: boolean;
  isValid?: boolean;
  clearSubmition?: () => void;
  /**
   * The stored input of the user. The screen calls its `end` once the form is sent. It is missing in a form with
   * `store`.
   */
  kept?: KeptInput;
  /** Files that are still to be uploaded, by the keys of their fields. They are stored on the device, too. */
  uploads?: WritableSignal<Record<string, MediaFile[]>>;
  /**
   * Holds files whose upload hangs, so that the queue sends them. Undefined when nothing is being uploaded. Added by
   * fields that upload.
   */
  holdUploads?: () => Promise<void> | undefined;
  get?: (key: string) => FormComponentSpec | null;
  /** Whether all values are valid. Added when the form is shown. */
  valid?: () => boolean;
}

/** A configuration that `getForm` has prepared for rendering. */
export type PreparedForm = FormConfig &
  Required<Pick<FormConfig, 'formId' | 'clearSubmition' | 'get'>>;

/** What a form passes to a field, to render itself and to report changes. */
export interface FieldContext {
  /** The component's settings by name. */
  readonly field: Readonly<Record<string, unknown>>;
  readonly config: FormConfig;
  readonly component: FormComponentSpec;
  readonly submition: Submission;
  wSubmit(): void;
  wChange(): void;
  wFocus(): void;
  wBlur(): void;
}
