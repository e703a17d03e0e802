import {
  type EvaluatorOptions,
  jsonLogic,
  registerEvaluator as registerCoreEvaluator,
} from '@formio/core';
import { Components, DefaultEvaluator, Formio, Utils, Webform } from '@formio/js/form';
import {
  Maskito,
  type MaskitoOptions,
  type MaskitoPreprocessor,
  maskitoTransform,
} from '@maskito/core';
import { deepCopy } from '../../../core/deep-copy';
import { whenUserPauses } from '../../../core/idle';
import { latinDigits } from '../../../core/text';
import { ignoreSecondTap } from '../../../core/ui/second-tap';
import { prepareCalculations, recogniseOverwritten } from './calculated-fields';
import { Calendar, prepareDates } from './date-fields';
import { prepareFiles } from './file-fields';
import { cleanFormHtml } from './form-html';
import {
  forgetHiddenDefaults,
  type HiddenAnswers,
  hiddenAnswersOf,
  keepHiddenAnswers,
  takeUpHiddenAnswers,
} from './hidden-answers';
import { prepareLists, reloadLists } from './list-fields';
import { clearNumbers, prepareNumbers } from './number-fields';
import { openEmptyRows, type OpenRow, openRowsOf, reopenRows } from './open-rows';
import { applyPendingChanges, watchPendingChanges } from './pending-changes';
import { type ScriptSandbox, type Visible, VISIBLE } from './script-sandbox';
import { showWholeRows } from './saved-rows';
import { prepareSignatures } from './signature-fields';
import { keepTypedText, takeLatinDigits } from './typed-text';

export interface FormSettings {
  definition: object;
  /** The initial values. */
  data: Loose;
  openRows?: OpenRow[];
  hidden?: HiddenAnswers;
  sandbox: Pick<ScriptSandbox, 'run' | 'dispose'>;
  texts: Record<string, string>;
  language: string;
  /** Answers the form's HTTP requests, which are only GETs. The error's message is for the user. */
  request(address: string): Promise<unknown>;
  submitted(submission: { data: Loose }): void;
  changed(data: Loose): void;
  /** The user has tapped the form's own button that clears it. */
  resetAsked(): void;
}

export interface ShownForm {
  /** Resolves when the form is drawn with its initial values. */
  ready: Promise<void>;
  submitDone(isTaken: boolean): void;
  /** Fills the form with these answers and submits it, unless something in it is wrong then. */
  submitAnswers(data: Loose): Promise<void>;
  /** Applies what follows from the latest input, and reports the change, without waiting for the user to pause. */
  settle(): void;
  /** Loads the lists from the company's server that couldn't be loaded before. */
  reloadLists(): void;
  openRows(): OpenRow[];
  hiddenAnswers(): HiddenAnswers;
  destroy(): void;
}

/** Types of fields that most forms have, drawn in advance by `warmUp`. */
const WARMED_UP = [
  'textfield',
  'number',
  'select',
  'radio',
  'selectboxes',
  'datetime',
  'signature',
];

/** The parts of a field of the renderer that are used here. */
interface FormField extends FieldHolder {
  element?: HTMLElement;
  /** The field's own errors, without those of the fields in it. */
  _errors: unknown[];
  visible: boolean;
  parent: { beforeFocus?(field: FormField): void };
}
interface FieldHolder {
  getComponents?(): FormField[];
}

/** The form that is shown. There is only one at a time, as the renderer has one evaluator for all forms. */
let current: FormSettings | undefined;

type Loose = Record<string, unknown>;

/** Replaces placeholders such as `{{ data.name }}` with their values. */
function fillIn(template: unknown, values: unknown, write = (text: string) => text): string {
  return String(template ?? '').replace(/{{\s*(.*?)\s*}}/g, (_, names: string) =>
    write(names.split('||').reduce((found, path) => found || plainValue(values, path), '')),
  );
}

/**
 * Reads a value by its path, from plain records only: a component or an element would lead to the page and its storage.
 */
function plainValue(values: unknown, path: string): string {
  let found = values;
  for (const name of path.match(/[^\s.?'"[\]]+/g) ?? []) {
    const kind: unknown = found && typeof found === 'object' && Object.getPrototypeOf(found);
    const isPlain = kind === Object.prototype || kind === Array.prototype;
    if (!isPlain || !Object.hasOwn(found as object, name)) return '';
    found = (found as Loose)[name];
  }
  const isText =
    Array.isArray(found) || !['object', 'function', 'undefined'].includes(typeof found);
  return isText ? String(found) : '';
}

/** What a script may read of the renderer's values. Of the form's definition, these are its `properties`. */
function visibleOf(values: Loose): Visible {
  const { properties } = (values['form'] ?? {}) as Loose;
  const visible: Loose = { ...values, form: { properties } };
  return Object.fromEntries(
    VISIBLE.filter((name) => visible[name] !== undefined).map((name) => [name, visible[name]]),
  );
}

/** Runs a JSON logic rule in the sandbox, as it could call the page's functions here. Returns null when it fails. */
function runLogic(rule: unknown, values: Loose): { returned: unknown } | null | undefined {
  const text = JSON.stringify(rule);
  const named = VISIBLE.filter((name) => text.includes(name));
  const script = `return applyLogic(${text}, { ${named.join(', ')} });`;
  return current?.sandbox.run(script, visibleOf(values));
}

function runScript(script: string, values: Loose, result: string, isFilledIn: boolean) {
  const visible = visibleOf(values);
  const text = isFilledIn ? fillIn(script, visible) : script;
  const body = result ? `var ${result}; ${text}\n; return ${result};` : text;
  return current?.sandbox.run(body, visible);
}

/** Evaluates a form's scripts and rules in the sandbox, without access to the page. */
class SandboxEvaluator extends DefaultEvaluator {
  override evaluate(
    expression: unknown,
    values: Loose = {},
    result = '',
    isFilledIn = false,
    context?: unknown,
    options?: EvaluatorOptions,
  ): unknown {
    if (!expression || !['string', 'object'].includes(typeof expression))
      return super.evaluate(expression, values, result, isFilledIn, context, options);
    const run =
      typeof expression === 'string'
        ? runScript(expression, values, result, isFilledIn)
        : runLogic(expression, values);
    // For the renderer, null is a condition that has failed, and its field is shown. `show = data.size && data.size > 10` is
    // undefined as long as the size is missing: then the field stays hidden.
    if (run) return result ? (run.returned ?? null) : run.returned;
    // after a failed script, a value stays as it is; for all else the renderer takes null for a failure
    return result === 'value' ? values['value'] : null;
  }

  /** Fills placeholders with values as text, never as markup. */
  override interpolateString(template: unknown, values: unknown): string {
    return fillIn(template, values, (text) => text.replaceAll('<', '&lt;'));
  }
}

interface MaskedInput extends HTMLInputElement {
  mask?: { destroy(): void; textMaskInputElement: { update(value: unknown): void } };
}
interface MaskedField {
  component: { type: string };
  placeholderChar: string;
  defaultMask: unknown;
  maskPlaceholder(mask: unknown): string;
}

/** The mask of a North American phone number, such as "(999) 999-9999". */
const PHONE_MASK = /^\D*999\D+999\D+9999/;

/**
 * Takes the country code from a phone number: a phone's contacts and its list of calls write "+1 (705) 555-0117". No area
 * code begins with a 1.
 */
const dropCountryCode: MaskitoPreprocessor = ({ elementState, data }) => {
  const { value, selection } = elementState;
  // without data, as after an autofill, the value has the whole number
  const [from, to] = data ? selection : [0, 0];
  const digits = (value.slice(0, from) + data + value.slice(to)).replace(/\D/g, '');
  if (!/^1\d{10}/.test(digits)) return { elementState, data };
  const number = digits.slice(1);
  return data
    ? { elementState: { value: '', selection: [0, 0] }, data: number }
    : { elementState: { value: number, selection: [number.length, number.length] }, data };
};

/**
 * Replaces the renderer's own input masks: on a phone they move the cursor one frame late, and characters typed before
 * that are lost.
 */
function setInputMask(
  this: MaskedField,
  input: MaskedInput | undefined,
  pattern: string | undefined,
  hasPlaceholder: boolean,
): void {
  if (!input || !pattern) return;
  const characters = Utils.getInputMask(pattern, this.placeholderChar);
  this.defaultMask = characters;
  // dates and times are read as people type them; a mask would make "23/20/27" of "2/3/2027"
  if (['datetime', 'time'].includes(this.component.type)) return;
  const options: MaskitoOptions = {
    mask: [...characters],
    preprocessors: [
      ({ elementState, data }) => ({ elementState, data: latinDigits(data) }),
      ...(PHONE_MASK.test(pattern) ? [dropCountryCode] : []),
    ],
  };
  input.mask?.destroy();
  const mask = new Maskito(input, options);
  input.mask = {
    destroy: () => mask.destroy(),
    textMaskInputElement: {
      update: (value) => (input.value = maskitoTransform(String(value ?? ''), options)),
    },
  };
  if (/^9+$/.test(pattern)) input.inputMode = 'numeric';
  if (hasPlaceholder) input.placeholder = this.maskPlaceholder(characters);
}

/** The buttons that remove a row, a file or one of several values. */
const BINS = '[ref*="remove" i], .removeRow, .choices__button';

/** Ignores the second tap of a double tap on a bin: the next row has moved up to its place. */
function guardBin({ target }: Event): void {
  if (target instanceof Element && target.closest(BINS)) ignoreSecondTap();
}

/** Keeps a tap on the mark of a hint from going on to its field or panel, which would close the hint before anybody has read it. */
function keepHint(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

/** Gives each choice of a survey its name, which otherwise only the head of its column has. */
function nameChoices(survey: HTMLElement): void {
  const textOf = (cell?: Element) => cell?.textContent.trim() ?? '';
  const heads = [...survey.querySelectorAll('th')].map(textOf);
  for (const choice of survey.querySelectorAll('input')) {
    const cell = choice.closest('td')!;
    cell.dataset['choice'] = heads[cell.cellIndex];
    choice.ariaLabel = `${textOf(cell.parentElement!.children[0])}: ${heads[cell.cellIndex]}`;
  }
}

interface RadioField {
  component: { validate?: { required?: boolean } };
  previousValue?: unknown;
}
interface EditGrid {
  visible: boolean;
  t(key: string): string;
}

/** Gives each value in the saved rows the name of its column, and the rows' buttons theirs. */
function nameValues(grid: EditGrid, host: HTMLElement): void {
  const [head, ...rows] = host.querySelector('.list-group')?.children ?? [];
  const names = [...(head?.querySelector('.row')?.children ?? [])].map((cell) => cell.textContent);
  for (const row of rows) {
    const cells = row.querySelector(':scope > .row')?.children ?? [];
    for (const [at, name] of names.entries()) {
      const cell = cells[at] as HTMLElement | undefined;
      if (cell?.textContent.trim()) cell.dataset['name'] = name;
    }
    for (const [button, text] of [
      ['.editRow', 'edit'],
      ['.removeRow', 'remove'],
    ]) {
      row.querySelector(`:scope > .row ${button}`)?.setAttribute('aria-label', grid.t(text));
    }
  }
}

let isReady = false;

function prepare(): void {
  if (isReady) return;
  isReady = true;
  watchPendingChanges();
  const evaluator = new SandboxEvaluator({ noeval: true });
  Formio.use({ evaluator });
  registerCoreEvaluator(evaluator);
  // simple conditions call it without the evaluator, and take a failure for "shown"
  jsonLogic.apply = (rule: unknown, values: unknown) => {
    const run = runLogic(rule, values as Loose);
    if (!run) throw new Error('A rule in a form has failed');
    return run.returned;
  };

  // nothing is loaded from another server: the date picker is here, and no other library is offered
  Formio.requireLibrary = (name: string) =>
    name.startsWith('flatpickr')
      ? Promise.resolve(Calendar)
      : Promise.reject(new Error(`${name} is not available`));
  const request = (address: string, method = 'GET') =>
    current && method.toUpperCase() === 'GET'
      ? current.request(address)
      : Promise.reject(new Error('Not available'));
  Formio.makeRequest = (_: unknown, _type: string, address: string, method?: string) =>
    request(address, method);
  Formio.makeStaticRequest = request;
  Formio.request = request;
  Formio.fetch = () => Promise.reject(new Error('Not available'));
  // times are shown as the device's clock has them, which needs no table of time zones
  Object.assign(Utils.moment, { zonesLoaded: true });
  // no token of the renderer's own, neither kept nor given to a form
  Formio.getToken = () => '';
  Formio.getUser = () => null;

  const element = Object.getPrototypeOf(Components.components.component.prototype) as object;
  Object.assign(element, { setInputMask });
  Components.components.component.prototype.sanitize = (html: unknown) => cleanFormHtml(html);
  // beside its mark, where the renderer puts it, a hint would be outside a phone's screen
  const { createTooltip } = Components.components.component.prototype;
  Components.components.component.prototype.createTooltip = function (
    this: unknown,
    mark: HTMLElement,
  ) {
    mark.addEventListener('click', keepHint);
    return createTooltip.call(this, mark, { placement: 'bottom' });
  };
  const survey = Components.components.survey.prototype;
  const attachSurvey = survey.attach;
  survey.attach = function (this: unknown, target: HTMLElement) {
    nameChoices(target);
    return attachSurvey.call(this, target);
  };
  const editGrid = Components.components.editgrid.prototype;
  const attachEditGrid = editGrid.attach;
  editGrid.attach = function (this: EditGrid, target: HTMLElement) {
    nameValues(this, target);
    return attachEditGrid.call(this, target);
  };
  const { saveRow } = editGrid;
  editGrid.saveRow = function (this: unknown, ...given: unknown[]) {
    applyPendingChanges(); // a saved row is calculated no more
    return saveRow.apply(this, given);
  };
  // The renderer also asks to save an open row that a condition has hidden with its grid, where nobody can save it.
  const checkGrid = editGrid.checkComponentValidity;
  editGrid.checkComponentValidity = function (this: EditGrid, ...given: unknown[]) {
    return !this.visible || checkGrid.apply(this, given);
  };
  // A second tap on a chosen answer takes it back. With a glove that is often a mistake, so a required answer stays. A tap
  // gives no value; with one, a table sets the answers of its rows again, as when one of them is deleted.
  const radio = Components.components.radio.prototype;
  const updateRadio = radio.updateValue;
  radio.updateValue = function (this: RadioField, value: unknown, flags?: object) {
    if (this.component.validate?.required || value !== null) this.previousValue = undefined;
    return updateRadio.call(this, value, flags);
  };
  // When too few or too many boxes are ticked, the renderer says so, but sends the form: its list of faults lacks this one.
  const boxes = Components.components.selectboxes.prototype;
  const { checkComponentValidity: checkAny } = Components.components.component.prototype;
  const checkBoxes = boxes.checkComponentValidity;
  boxes.checkComponentValidity = function (this: unknown, ...given: unknown[]) {
    const faults = (given[4] ??= []) as unknown[];
    const { length } = faults;
    const isValid = checkBoxes.apply(this, given);
    return isValid || faults.length > length ? isValid : checkAny.apply(this, given);
  };
  // A check that can't run, as its setting doesn't fit the field, would end all checks, and the form would be sent.
  const holder = Components.components.nested.prototype;
  const checkField = holder.validationProcessor;
  holder.validationProcessor = function (this: unknown, ...given: unknown[]) {
    try {
      checkField.apply(this, given);
    } catch (error) {
      console.error(error);
    }
  };
  Utils.translateHTMLTemplate = (html) => html;
  keepTypedText();
  takeLatinDigits();
  showWholeRows();
  keepHiddenAnswers();
  prepareDates();
  prepareFiles();
  prepareLists();
  prepareNumbers();
  prepareSignatures();
  prepareCalculations();
}

/**
 * Draws small invisible forms, so that the browser has compiled the renderer before the first real one. They are drawn
 * one by one, because all at once would block a phone for a second.
 */
export async function warmUp(): Promise<void> {
  const values = [{ label: '1', value: '1' }];
  const nothing = () => undefined;
  const sandbox = { run: () => null, dispose: nothing };
  for (const type of WARMED_UP) {
    await whenUserPauses();
    if (current) return;
    const field = { type, key: type, label: type, input: true, values, data: { values } };
    const components = [{ ...field, ...(type === 'select' && { widget: 'html5' }) }];
    const form = showForm(document.createElement('div'), {
      definition: { display: 'form', components },
      data: {},
      sandbox,
      texts: {},
      language: 'en',
      submitted: nothing,
      changed: nothing,
      resetAsked: nothing,
      request: () => Promise.resolve(),
    });
    await form.ready.finally(() => form.destroy());
  }
}

/** Scrolls to the first field that is wrong, and opens the tab that it is in. */
function showFirstError(form: FieldHolder): void {
  const first = firstWrong(form);
  first?.parent.beforeFocus?.(first);
  first?.element?.scrollIntoView({ block: 'center' });
}

/** Whether a field or one in it is wrong. A hidden one isn't checked any more, and keeps the errors that it had. */
const isWrong = (field: FormField): boolean =>
  field.visible && (!!field._errors.length || !!field.getComponents?.().some(isWrong));

function firstWrong(holder: FieldHolder): FormField | undefined {
  const wrong = holder.getComponents?.().find(isWrong);
  return wrong && (firstWrong(wrong) ?? wrong);
}

const isMissingIn = (data: Loose) => (path: string) => !plainValue(data, path);

/** Draws a form into an element. */
export function showForm(host: HTMLElement, settings: FormSettings): ShownForm {
  prepare();
  current = settings;
  const { definition, data, language, texts } = settings;
  const form = new Webform(host, {
    noAlerts: true,
    iconset: 'bi',
    language,
    i18n: { [language]: texts },
  });
  // The renderer would clear the form without a question, and leave the photos on the screen.
  form.resetValue = () => settings.resetAsked();
  form.on('submit', (submission: { data: Loose }) => {
    // The renderer's own message, which the page gives itself, lies far to the left. In Arabic the page could scroll there.
    document.getElementById('formio-announcements')?.remove();
    // the form goes on with copies of its rows
    clearNumbers(form, isMissingIn(submission.data));
    settings.submitted(submission);
  });
  // The renderer joins changes that come soon after each other, and then says of the user's that it is its own.
  let isTouched = false;
  const left = new AbortController();
  for (const event of ['input', 'change', 'click'])
    host.addEventListener(event, () => (isTouched = true), { capture: true, signal: left.signal });
  host.addEventListener('click', guardBin, { capture: true, signal: left.signal });
  form.on('change', (value: { data: Loose }, _: unknown, isByUser: boolean) => {
    if (isByUser || isTouched) settings.changed(deepCopy(value.data));
  });
  // what was typed in the row goes without a change of the values
  form.on('editGridCancelRow', () => {
    const { data } = form.submission as { data: Loose };
    settings.changed(deepCopy(data));
  });
  form.on('submitError', () => showFirstError(form));
  const { submit } = form;
  form.submit = async (...given: Parameters<typeof submit>) => {
    // a field with a mask takes over what was typed in a timer of its own
    await new Promise((resolve) => setTimeout(resolve, 1));
    applyPendingChanges();
    // a total above a question that this has just hidden still counts its answer
    form.triggerChange({ isRecount: true });
    applyPendingChanges();
    return submit.apply(form, given);
  };

  const draw = async () => {
    await form.setForm(definition);
    if (Object.keys(data).length) {
      forgetHiddenDefaults();
      // the renderer completes the rows that it is given
      await form.setSubmission({ data: deepCopy(data) });
      clearNumbers(form, isMissingIn(data));
      recogniseOverwritten(form, form.data);
    } else await openEmptyRows(form);
    if (settings.hidden) takeUpHiddenAnswers(form, settings.hidden);
    await reopenRows(form, settings.openRows ?? []);
  };
  return {
    ready: draw(),
    submitDone: (isTaken) => form.emit(isTaken ? 'submitDone' : 'submitError', ' '),
    async submitAnswers(answers) {
      await form.setSubmission({ data: deepCopy(answers) });
      clearNumbers(form, isMissingIn(answers));
      await form.submit().catch(() => undefined); // the form shows what is wrong
    },
    settle: applyPendingChanges,
    reloadLists: () => reloadLists(form),
    openRows: () => openRowsOf(form),
    hiddenAnswers: () => hiddenAnswersOf(form),
    destroy() {
      if (current === settings) applyPendingChanges();
      left.abort();
      form.destroy(true);
      host.replaceChildren();
      delete Formio.forms[form.id];
      if (current === settings) current = undefined;
      settings.sandbox.dispose();
    },
  };
}
