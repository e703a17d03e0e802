/** One setting of a component, looked up by its name. */
export interface FormFieldSetting {
  name: string;
  value: unknown;
}

/** The values of a form, by the keys of its components. */
export type Submission = Record<string, unknown>;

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
  hidden?: boolean | (() => boolean);
  disabled?: boolean | (() => boolean);
  set?: unknown;
  focused?: boolean;
  store?: boolean;
  onFocus?: () => void;
  onBlur?: () => void;

  // added by the engine
  index?: number;
  focus?: () => void;
  getField?: (name: string) => FormFieldSetting | undefined;
  setField?: (name: string, setting: Partial<FormFieldSetting>) => void;
}

/** What a screen wants to ask. */
export interface FormConfig {
  formId?: string;
  title?: string;
  class?: string;
  /** Keep the values on the device and bring them back. */
  store?: boolean;
  skipStoreLoad?: boolean;
  components: FormComponentSpec[];
  submitDisabled?: boolean | (() => boolean);

  // added by the engine
  isSubmitted?: boolean;
  isValid?: boolean;
  clearSubmition?: () => void;
  get?: (key: string) => FormComponentSpec | null;
  valid?: () => boolean;
}
