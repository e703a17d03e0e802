import type { FormComponent, FormDefinition } from '../../../../../server/fieldwork/records';
import { cleanAuthorHtml } from './form-html';

/** Field types that need nothing from the page, nor from servers other than the form's own. */
const TYPES = (
  'address button checkbox columns container content currency datagrid datamap datetime day editgrid email fieldset file ' +
  'hidden htmlelement number panel password phoneNumber radio select selectboxes signature survey table tabs tags ' +
  'textarea textfield time url well'
).split(' ');

/**
 * Field settings that are kept. Others are dropped, such as those that load editors or maps, submit to another URL, use
 * the app's CSS classes, or replace the renderer's markup. Without `openWhenEmpty`, the user opens the first row of an
 * edit grid; with it, the form would be sent without a row that is filled in but not saved.
 */
const SETTINGS = new Set(
  (
    'type key label input description tooltip placeholder prefix suffix multiple hidden disabled hideLabel ' +
    'labelPosition optionsLabelPosition defaultValue customDefaultValue calculateValue allowCalculateOverride ' +
    'clearOnHide conditional customConditional logic validate validateOn errors errorLabel persistent autofocus ' +
    'case truncateMultipleSpaces redrawOn refreshOn clearOnRefresh ' +
    'values data dataSrc dataType selectValues valueProperty searchField searchEnabled selectThreshold minSearch limit ' +
    'selectFields sort filter ' +
    'template inline inputType name value inputMask inputMasks allowMultipleMasks displayMask spellcheck ' +
    'mask delimiter decimalLimit requireDecimal currency delimeter maxTags storeas ' +
    'format enableDate enableTime datePicker timePicker defaultDate useLocaleSettings allowInput ' +
    'minDate maxDate enableManualMode switchToManualModeLabel ' +
    'dayFirst fields hideInputLabels inputsLabelPosition dataFormat ' +
    'rows autoExpand showWordCount showCharCount footer width height keepOverlayRatio ' +
    'html content refreshOnChange tag components columns size push pull offset title legend collapsible collapsed ' +
    'header numRows numCols cellAlignment striped bordered hover condensed cloneRows ' +
    'addAnother addAnotherPosition removeRow saveRow initEmpty reorder disableAddingRemovingRows ' +
    'keyLabel keyBeforeValue valueComponent layoutFixed enableRowGroups rowGroups ' +
    'questions action theme block leftIcon rightIcon ' +
    'filePattern fileMinSize fileMaxSize image imageSize'
  ).split(' '),
);

/** Field settings that the renderer inserts into the page as HTML. */
const MARKUP =
  'html content label description tooltip title legend footer placeholder prefix suffix errorLabel template'.split(
    ' ',
  );

/** Field types that have nothing to fill in. */
const UNSEEN = ['datasource', 'recaptcha'];

/** Field types that hold other fields. */
const HOLDERS = 'address columns container datagrid editgrid fieldset panel table tabs well'.split(
  ' ',
);

/** Those among them that only arrange their fields, and have no answer of their own. */
export const LAYOUTS = 'columns fieldset panel table tabs well'.split(' ');

/** Allowed actions of a form's button. A button that runs a script or asks another server isn't shown. */
const ACTIONS = ['submit', 'reset'];

/** Properties that a field's `logic` may change, beside its value. */
const CHANGES = ['disabled', 'hidden', 'validate.required'];

/** Maximum number of rows, columns or decimals that the renderer draws, whatever the form asks for. */
const MOST = 100;
const COUNTS = ['numRows', 'numCols', 'decimalLimit'];

/** Placeholder for the user's token in all that a form's definition can read. */
const TOKEN_STAND_IN = 'token-of-the-user';

type Loose = Record<string, unknown>;
const isObject = (value: unknown): value is Loose => !!value && typeof value === 'object';
const listOf = (value: unknown): Loose[] => (Array.isArray(value) ? value.filter(isObject) : []);

/**
 * Makes a safe copy of a form's definition for the renderer, with known field types and settings only, and with a
 * submit button.
 */
export function safeDefinition(definition: FormDefinition, submitLabel: string) {
  const components = nested(definition.components);
  if (!hasSubmit(components)) {
    components.push({
      type: 'button',
      key: 'submit',
      action: 'submit',
      label: submitLabel,
      input: true,
      theme: 'primary',
    });
  }
  return {
    title: definition.title,
    display: 'form',
    components,
    properties: { ...definition.properties, authToken: TOKEN_STAND_IN },
  };
}

const hasSubmit = (components: FormComponent[]): boolean =>
  components.some(
    (one) =>
      (one.type === 'button' && one['action'] === 'submit') ||
      nestedOf(one).some((nested) => hasSubmit(nested)),
  );

/** The lists of fields in a component that arranges or holds them. */
export const nestedOf = ({ components, columns, rows }: Loose): FormComponent[][] =>
  [
    components,
    ...listOf(columns).map((column) => column['components']),
    ...(Array.isArray(rows) ? rows.flat().map((cell) => isObject(cell) && cell['components']) : []),
  ].filter((list) => Array.isArray(list));

function safeComponent(component: Loose): FormComponent {
  if (component['type'] === 'form' && component['components']) return embedded(component);
  const safe: Loose = Object.fromEntries(
    Object.entries(component)
      .filter(([name]) => SETTINGS.has(name))
      .map(([name, value]) => [name, structuredClone(value)]),
  );
  for (const name of MARKUP) {
    if (typeof safe[name] === 'string') safe[name] = cleanAuthorHtml(safe[name]);
  }
  // The renderer writes hints into attributes, which would end at the first quotation mark, as in 4". The questions and
  // choices of a survey have hints of their own.
  for (const hinted of [safe, ...listOf(safe['questions']), ...listOf(safe['values'])])
    if (typeof hinted['tooltip'] === 'string')
      hinted['tooltip'] = hinted['tooltip'].replaceAll('"', '&quot;');
  // a kind that isn't known here may still be required
  if (!TYPES.includes(String(safe['type'])) || isForSearch(safe)) {
    safe['type'] = 'textfield';
    if (isObject(safe['defaultValue'])) delete safe['defaultValue'];
  }

  for (const name of COUNTS) {
    // a field of the form's builder that was emptied again
    if (safe[name] === '' || safe[name] === null) delete safe[name];
    if (name in safe) safe[name] = limited(safe[name]);
  }
  if (isObject(safe['validate'])) {
    const checks = safeChecks(safe['validate'], 'components' in safe);
    // for these checks of a list from a server, the renderer would ask any server
    if (safe['dataSrc'] === 'url')
      Object.assign(checks, { select: false, onlyAvailableItems: false });
    if (safe['type'] === 'survey' && checks['required'])
      checks['custom'] = wholeSurvey(listOf(safe['questions']), checks['custom']);
    safe['validate'] = checks;
  }
  // the office searches for a number, and the company's patterns are written for it
  const { pattern } = isObject(component['validate']) ? component['validate'] : {};
  if (safe['inputMask'] || pattern) safe['hasLatinDigits'] = !/[٠-٩۰-۹]/.test(String(pattern));
  if (Array.isArray(safe['rowGroups'])) {
    const groups = listOf(safe['rowGroups']).slice(0, MOST);
    const most = MOST / groups.length;
    safe['rowGroups'] = groups.map((group) => ({
      ...group,
      numberOfRows: Math.ceil(limited(group['numberOfRows'], most)),
    }));
  }

  if (HOLDERS.includes(String(safe['type']))) holdNested(safe);
  else delete safe['components'];
  if (isObject(safe['valueComponent'])) {
    safe['valueComponent'] = safeComponent(safe['valueComponent']);
  }
  if (Array.isArray(safe['logic'])) safe['logic'] = listOf(safe['logic']).map(safeLogic);
  // by default, the renderer sends the answers in a panel that a condition has hidden
  if (LAYOUTS.includes(String(safe['type']))) safe['clearOnHide'] = true;
  if (safe['type'] === 'button') safe['action'] = actionOf(safe);
  // The renderer sets it by itself, but forgets it when logic changes the field, and would then untick the boxes.
  if (safe['type'] === 'selectboxes') safe['inputType'] = 'checkbox';
  // files are sent within the submission
  if (safe['type'] === 'file') safe['storage'] = 'base64';
  if (safe['type'] === 'htmlelement') safe['tag'] = 'div';
  // what an editor begins with; here it is a plain text
  if (safe['defaultValue'] === '<p><br></p>') delete safe['defaultValue'];
  // the device's native list is the easiest to use outdoors
  if (safe['type'] === 'select') {
    safe['widget'] = safe['multiple'] ? 'choicesjs' : 'html5';
    safe['template'] ??= '{{ item.label }}';
    // a list from the server is loaded whole, and before it is opened: only then the field can say that it is missing
    Object.assign(safe, { disableLimit: true, lazyLoad: !safe['multiple'] });
    // an entry is chosen by its place: its id may be the place of another
    safe['idPath'] = '';
  }
  return safe as FormComponent;
}

/** An embedded form as its fields, whose answers are sent as that form's. It is sent with the form around it. */
function embedded({ key, label, hideLabel, components, ...form }: Loose): FormComponent {
  const { conditional, customConditional } = form;
  const fields = listOf(components).filter(({ type }) => type !== 'button');
  const data = { type: 'container', key: 'data', label: '', input: true, components: fields };
  const holder = { type: 'container', key, label, hideLabel, input: true, components: [data] };
  return safeComponent({ ...holder, conditional, customConditional });
}

/** Whether a field is for an address that can only be searched, which another server would do. */
const isForSearch = ({ type, enableManualMode, multiple }: Loose): boolean =>
  type === 'address' && (!enableManualMode || !!multiple);

/** Makes the fields inside a component safe, in place. */
function holdNested(safe: Loose): void {
  if (safe['type'] === 'tabs') {
    // a tab has no type: with one, the renderer takes it for a field and doesn't look inside
    safe['components'] = listOf(safe['components']).map(({ key, label, components }) => ({
      key,
      label: cleanAuthorHtml(String(label ?? '')),
      components: nested(components),
    }));
  } else if (Array.isArray(safe['components'])) safe['components'] = nested(safe['components']);
  if (safe['type'] === 'address') {
    const checks = isObject(safe['validate']) ? safe['validate'] : {};
    for (const field of listOf(safe['components'])) {
      // needs the renderer's own objects
      delete field['customConditional'];
      // A required address must have all but its second line. So the field that is empty says so, not the last one.
      if (checks['required'] && field['key'] !== 'address2')
        field['validate'] = { ...(field['validate'] as Loose), required: true };
    }
    safe['validate'] = { ...checks, required: false };
    safe['defaultValue'] = { mode: 'manual', address: {} };
    safe['attributes'] = { readonly: 'readonly' };
  }
  if (safe['type'] === 'datagrid') {
    // a phone shows the names of the fields in each row
    for (const field of listOf(safe['components'])) field['dataGridLabel'] = !field['hideLabel'];
  }
  if (Array.isArray(safe['columns'])) safe['columns'] = listOf(safe['columns']).map(withNested);
  if (safe['type'] === 'table' && Array.isArray(safe['rows'])) {
    safe['rows'] = safe['rows'].map((row) => listOf(row).map(withNested));
  }
}

const actionOf = ({ action }: Loose): string => String(action || 'submit');

const isShown = (component: Loose): boolean =>
  !UNSEEN.includes(String(component['type'])) &&
  (component['type'] !== 'button' || ACTIONS.includes(actionOf(component)));

const limited = (count: unknown, most = MOST): number => Math.min(Number(count) || 0, most);

/**
 * Turns a field's `pattern` into a script with a time limit, as a regular expression can block the browser for ever.
 */
function safeChecks({ pattern, ...checks }: Loose, isGrid: boolean): Loose {
  // a grid begins with as many rows as it must have
  if (isGrid && checks['minLength']) checks['minLength'] = limited(checks['minLength']);
  if (!pattern || typeof pattern !== 'string') return checks;
  const fits = `[].concat(input || []).every(function (one) {
    return !one || typeof one !== 'string' || new RegExp(${JSON.stringify(`^${pattern}$`)}).test(one);
  })`;
  const message = checks['patternMessage'] || 'pattern';
  return { ...checks, custom: withCheck(`!${fits}`, message, checks['custom']) };
}

/**
 * The script that checks a required survey: all its questions need an answer. The renderer is content with a single one.
 */
function wholeSurvey(questions: Loose[], custom: unknown): string {
  const keys = JSON.stringify(questions.map(({ value }) => value));
  const isPartial = `${keys}.some(function (key) { return !input[key]; }) && _.some(input)`;
  return withCheck(`input && ${isPartial}`, 'required', custom);
}

/** Puts a check before a field's own script. If `fault` is true, the user reads the `message`, and that script isn't run. */
function withCheck(fault: string, message: unknown, custom: unknown): string {
  const own = typeof custom === 'string' ? custom : '';
  return `if (${fault}) valid = ${JSON.stringify(message)}; else { ${own}\n }`;
}

const nested = (components: unknown): FormComponent[] =>
  listOf(components).filter(isShown).map(safeComponent);

const withNested = (holder: Loose): Loose => ({
  ...Object.fromEntries(Object.entries(holder).filter(([name]) => SETTINGS.has(name))),
  components: nested(holder['components']),
});

const safeLogic = (logic: Loose): Loose => ({
  name: logic['name'],
  trigger: logic['trigger'],
  actions: listOf(logic['actions']).filter(
    ({ type, property }) =>
      type === 'value' ||
      (type === 'property' && isObject(property) && CHANGES.includes(String(property['value']))),
  ),
});
