import {
  type EvaluatorOptions,
  jsonLogic,
  registerEvaluator as registerCoreEvaluator,
} from '@formio/core';
import { Components, DefaultEvaluator, Formio, Utils, Webform } from '@formio/js/form';
import { Maskito, type MaskitoOptions, maskitoTransform } from '@maskito/core';
import flatpickr from 'flatpickr';
import { Arabic } from 'flatpickr/dist/l10n/ar.js';
import { French } from 'flatpickr/dist/l10n/fr.js';
import { Spanish } from 'flatpickr/dist/l10n/es.js';
import { whenUserPauses } from '../../../core/idle';
import { cleanFormHtml } from './form-html';
import { type ScriptSandbox, type Visible, VISIBLE } from './script-sandbox';

export interface FormSettings {
  definition: object;
  /** The first values. */
  data: Loose;
  sandbox: Pick<ScriptSandbox, 'run' | 'dispose'>;
  texts: Record<string, string>;
  language: string;
  /** Answers the form's requests, of which there are only those that read. */
  request(address: string): Promise<unknown>;
  submitted(submission: { data: Loose }): void;
  changed(data: Loose): void;
}

export interface ShownForm {
  /** Over when the form is drawn, with its first values. */
  ready: Promise<void>;
  submitDone(isTaken: boolean): void;
  destroy(): void;
}

/** Kinds of fields that most forms have. */
const WARMED_UP = [
  'textfield',
  'number',
  'select',
  'radio',
  'selectboxes',
  'datetime',
  'signature',
];

/** The form on show. The renderer has one evaluator for all forms, so there is one at a time. */
let current: FormSettings | undefined;

type Loose = Record<string, unknown>;

/** Puts values where a text names them, such as `{{ data.name }}`. */
function fillIn(template: unknown, values: unknown, write = (text: string) => text): string {
  return String(template ?? '').replace(/{{\s*(.*?)\s*}}/g, (_, names: string) =>
    write(names.split('||').reduce((found, path) => found || plainValue(values, path), '')),
  );
}

/** Looks only into plain records: a path through a component or an element would lead to the page and its storage. */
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

const visibleOf = (values: Loose): Visible =>
  Object.fromEntries(
    VISIBLE.filter((name) => values[name] !== undefined).map((name) => [name, values[name]]),
  );

/** Runs a rule of JSON logic, which could call functions of the page there. Nothing when it fails. */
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

/** Nothing of the page is run or read for a form: its scripts and rules go to the sandbox. */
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
    if (run) return run.returned;
    // a value whose script fails stays as it is; to the renderer, null says that anything else has failed
    return result === 'value' ? values['value'] : null;
  }

  /** What stands for a value is text, not markup. */
  override interpolateString(template: unknown, values: unknown): string {
    return fillIn(template, values, (text) => text.replaceAll('<', '&lt;'));
  }
}

interface MaskedInput extends HTMLInputElement {
  mask?: { destroy(): void; textMaskInputElement: { update(value: unknown): void } };
}
interface MaskedField {
  placeholderChar: string;
  defaultMask: unknown;
  maskPlaceholder(mask: unknown): string;
}

/**
 * Takes the place of the renderer's own masks: on a phone they put the cursor right only in the next frame, and what is
 * typed before that is lost.
 */
function setInputMask(
  this: MaskedField,
  input: MaskedInput | undefined,
  pattern: string | undefined,
  hasPlaceholder: boolean,
): void {
  if (!input || !pattern) return;
  const characters = Utils.getInputMask(pattern, this.placeholderChar);
  const options: MaskitoOptions = { mask: [...characters] };
  input.mask?.destroy();
  const mask = new Maskito(input, options);
  input.mask = {
    destroy: () => mask.destroy(),
    textMaskInputElement: {
      update: (value) => (input.value = maskitoTransform(String(value ?? ''), options)),
    },
  };
  this.defaultMask = characters;
  if (/^9+$/.test(pattern)) input.inputMode = 'numeric';
  if (hasPlaceholder) input.placeholder = this.maskPlaceholder(characters);
}

/** An open calendar lies above the page, and would stay behind when its field is scrolled away. */
function followScroll(calendar: flatpickr.Instance): void {
  const follow = () => {
    if (calendar.isOpen) calendar._positionCalendar();
    else removeEventListener('scroll', follow, { capture: true });
  };
  addEventListener('scroll', follow, { capture: true, passive: true });
}

let isReady = false;

function prepare(): void {
  if (isReady) return;
  isReady = true;
  const evaluator = new SandboxEvaluator({ noeval: true });
  Formio.use({ evaluator });
  registerCoreEvaluator(evaluator);
  // simple conditions call it without the evaluator, and take a failure for "shown"
  jsonLogic.apply = (rule: unknown, values: unknown) => {
    const run = runLogic(rule, values as Loose);
    if (!run) throw new Error('A rule in a form has failed');
    return run.returned;
  };

  Object.assign(flatpickr.l10ns, { es: Spanish, fr: French, ar: Arabic });
  // the calendar of a field that isn't in the page, as in the warm-up, stays out of it too
  const calendars = new Proxy(flatpickr, {
    construct: (_, [input, options]: [HTMLElement, object]) => {
      const place = input.isConnected ? {} : { appendTo: input.parentElement! };
      const calendar = flatpickr(input, { ...options, ...place });
      calendar.config.onOpen.push(() => followScroll(calendar));
      return calendar;
    },
  });
  // nothing is loaded from another server: the date picker is here, and no other library is offered
  Formio.requireLibrary = (name: string) =>
    name.startsWith('flatpickr')
      ? Promise.resolve(calendars)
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
  const signature = Components.components.signature.prototype;
  const { attach, detach } = signature;
  // The pad adds up the two widths of its pen. As texts, which they are by default, they cost each stroke its beginning,
  // and a dot leaves nothing at all.
  signature.attach = function (this: Loose, target: HTMLElement) {
    const pen = this['component'] as Loose;
    for (const width of ['minWidth', 'maxWidth']) pen[width] = Number(pen[width]) || undefined;
    return attach.call(this, target);
  };
  // A signature's width is asked for every 20 ms until it has one: for ever, when its form has closed without showing it.
  signature.detach = function (this: Loose) {
    detach.call(this);
    Object.assign(this, { refs: { padBody: { offsetWidth: 1 } }, currentWidth: 1 });
  };
  Utils.translateHTMLTemplate = (html) => html;
}

/**
 * Draws small forms that nobody sees, so that the browser has compiled the renderer before the first real one. They come
 * one by one, because all at once would keep a phone from answering its user for a second.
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
      ...{ definition: { display: 'form', components }, data: {}, sandbox },
      ...{ texts: {}, language: 'en', submitted: nothing, changed: nothing },
      request: () => Promise.resolve(),
    });
    await form.ready.finally(() => form.destroy());
  }
}

/** Draws a form into an element. */
export function showForm(host: HTMLElement, settings: FormSettings): ShownForm {
  prepare();
  current = settings;
  const { definition, data, language, texts } = settings;
  const form = new Webform(host, {
    ...{ noAlerts: true, iconset: 'bi', language },
    i18n: { [language]: texts },
  });
  form.on('submit', (submission: { data: Loose }) => settings.submitted(submission));
  form.on('change', (value: { data: Loose }, _: unknown, isByUser: boolean) => {
    if (isByUser) settings.changed(structuredClone(value.data));
  });
  form.on('submitError', () =>
    host.querySelector('.formio-error-wrapper')?.scrollIntoView({ block: 'center' }),
  );

  const draw = async () => {
    await form.setForm(definition);
    if (Object.keys(data).length) await form.setSubmission({ data });
  };
  return {
    ready: draw(),
    submitDone: (isTaken) => form.emit(isTaken ? 'submitDone' : 'submitError', ' '),
    destroy() {
      form.destroy(true);
      host.replaceChildren();
      delete Formio.forms[form.id];
      if (current === settings) current = undefined;
      settings.sandbox.dispose();
    },
  };
}
