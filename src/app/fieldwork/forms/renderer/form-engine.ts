import {
  DefaultEvaluator as CoreEvaluator,
  type EvaluatorOptions,
  registerEvaluator as registerCoreEvaluator,
} from '@formio/core';
import { Components, DefaultEvaluator, Formio, Utils, Webform } from '@formio/js/form';
import flatpickr from 'flatpickr';
import { Arabic } from 'flatpickr/dist/l10n/ar.js';
import { French } from 'flatpickr/dist/l10n/fr.js';
import { Spanish } from 'flatpickr/dist/l10n/es.js';
import { cleanFormHtml } from './form-html';
import { type ScriptSandbox, type Visible, VISIBLE } from './script-sandbox';

export interface FormSettings {
  definition: object;
  /** The first values. */
  data: Loose;
  sandbox: ScriptSandbox;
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

/** The form on show. The renderer has one evaluator for all forms, so there is one at a time. */
let current: FormSettings | undefined;

type Loose = Record<string, unknown>;

/** Answers an expression without running it in the page: JSON logic is data, and a script goes to the sandbox. */
function evaluate(script: string, values: Loose, result: string, isFilledIn: boolean): unknown {
  const visible = Object.fromEntries(
    VISIBLE.filter((name) => values[name] !== undefined).map((name) => [name, values[name]]),
  ) as Visible;
  const text = isFilledIn ? plainEvaluator.interpolateString(script, visible) : script;
  const body = result ? `var ${result}; ${text}\n; return ${result};` : text;
  const run = current?.sandbox.run(body, visible);
  if (run) return run.returned;
  // a value whose script fails stays as it is; to the renderer, null says that anything else has failed
  return result === 'value' ? values['value'] : null;
}

class SandboxEvaluator extends DefaultEvaluator {
  override evaluate(
    expression: unknown,
    values: Loose = {},
    result = '',
    isFilledIn = false,
    context?: unknown,
    options?: EvaluatorOptions,
  ): unknown {
    if (typeof expression === 'string') return evaluate(expression, values, result, isFilledIn);
    return super.evaluate(expression, values, result, isFilledIn, context, options);
  }

  /** What stands for a value is text, not markup. */
  override interpolateString(
    template: unknown,
    values: unknown,
    options?: EvaluatorOptions,
  ): string {
    return String(template ?? '').replace(/{{.*?}}/g, (expression) =>
      String(super.interpolateString(expression, values, options)).replaceAll('<', '&lt;'),
    );
  }
}

const plainEvaluator = new CoreEvaluator({ noeval: true });

let isReady = false;

function prepare(): void {
  if (isReady) return;
  isReady = true;
  const evaluator = new SandboxEvaluator({ noeval: true });
  Formio.use({ evaluator });
  registerCoreEvaluator(evaluator);

  Object.assign(flatpickr.l10ns, { es: Spanish, fr: French, ar: Arabic });
  // nothing is loaded from another server: the date picker is here, and no other library is offered
  Formio.requireLibrary = (name: string) =>
    name.startsWith('flatpickr')
      ? Promise.resolve(flatpickr)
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

  Components.components.component.prototype.sanitize = (html: unknown) => cleanFormHtml(html);
  // A signature's width is asked for every 20 ms until it has one: for ever, when its form has closed without showing it.
  const signature = Components.components.signature.prototype;
  const { detach } = signature;
  signature.detach = function (this: Loose) {
    detach.call(this);
    Object.assign(this, { refs: { padBody: { offsetWidth: 1 } }, currentWidth: 1 });
  };
  Utils.translateHTMLTemplate = (html) => html;
}

/** Draws a small form that nobody sees, so that the browser has compiled the renderer before the first real one. */
export async function warmUp(sandbox: () => ScriptSandbox): Promise<void> {
  if (current) return;
  const types = ['textfield', 'number', 'select', 'radio', 'selectboxes', 'datetime', 'signature'];
  const values = [{ label: '1', value: '1' }];
  const components = types.map((type) => ({
    ...{ type, key: type, label: type, input: true, values, data: { values } },
    ...(type === 'select' && { widget: 'html5' }),
  }));
  const nothing = () => undefined;
  const form = showForm(document.createElement('div'), {
    ...{ definition: { display: 'form', components }, data: {}, sandbox: sandbox() },
    ...{ texts: {}, language: 'en', submitted: nothing, changed: nothing },
    request: () => Promise.resolve(),
  });
  await form.ready.finally(() => form.destroy());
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
