/*
 * Tests forms from the list that a user gets to the printed paper. Some tests start a server, sign
 * a user in and talk to the form service with the token from the user's configuration. The others
 * call the evaluation of answers directly, with small forms built in place, as they need no
 * requests. The server tests rely on the users and forms of the seed, so a change there can break
 * them.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { Store } from '../../core/store.ts';
import { start } from '../../testing.ts';
import type { FormDescriptor, FormServiceConfig } from '../records.ts';
import { formPaper, missingIn } from './answers.ts';
import { formsDomain, jobForms, setGeneralForm } from './forms.ts';
import { companyForms, filledForms } from './tables.ts';

/**
 * A complete safety form: 2 * 5 gives a risk of 10, which isn't above 10, so the question about
 * measures stays hidden and its answer may be absent.
 */
const safe = {
  ...{ likelihood: 2, severity: 5, risk: 10 },
  signature: 'data:image/png;base64,AAAA',
};

/** Signs a user in, and provides their access to the form service. */
async function formService(name = 'diego.ramos') {
  const server = await start();
  const user = await server.as(name);
  const config: FormServiceConfig = (await user.get('/formio_config')).body;
  // The token of the user is used unless a test passes another one, as the tests of refusals do.
  const ask = (method: string, path: string, body?: object, token = config.token) =>
    server.ask(
      method,
      `forms/${path}`,
      { 'x-jwt-token': token, 'content-type': 'application/json' },
      body && JSON.stringify(body),
    );
  return { server, user, config, ask };
}

/**
 * Id of the safety form. It is read from a new seed, which always has the same ids, as job forms aren't part of a
 * user's list.
 */
function safetyForm(): string {
  const store = new Store();
  formsDomain.seed!(store);
  return jobForms(store).find(({ used_as }) => used_as === 'safety')!.form_id;
}

const titles = (forms: FormDescriptor[] = []) => forms.map(({ form_title }) => form_title);

test('each user gets the forms that they owe, and a token that ends with their session', async () => {
  const lea = await formService('lea.martin');
  const { clock, app, estimate, general } = lea.config.forms;
  // The rows follow the order of the seed forms: fit for work, truck check, end of the day.
  assert.deepEqual(
    clock?.map(({ used_as, mandatory }) => [used_as, mandatory]),
    [
      ['in', false],
      ['in', true],
      ['out', false],
    ],
  );
  // No estimate form names this user, and then the whole group is absent instead of empty.
  assert.deepEqual([app?.length, estimate, general?.length], [2, undefined, 3]);

  // This is the configuration of olivia.hart, whom no seed form names, so only the general forms
  // remain.
  const sana = (await (await lea.server.as('olivia.hart')).get('/formio_config')).body;
  assert.deepEqual(Object.keys(sana.forms), ['general']);
  assert.ok(!titles(general).includes('Job site safety'), 'the forms of a job');

  const path = `form/${clock![0]!.form_id}`;
  const { projectUrl, token } = lea.config;
  assert.equal(projectUrl, `http://127.0.0.1:${lea.server.port}/forms`);
  assert.equal((await lea.ask('GET', path)).body.title, 'Fit for work');
  assert.equal((await lea.ask('GET', path, undefined, '')).status, 401);
  // The token itself doesn't change; the service refuses it because the session behind it has
  // ended.
  await lea.user.get('/auth/logout');
  assert.equal((await lea.ask('GET', path, undefined, token)).status, 401);
});

test('a filled form is checked, kept, changed and reported', async () => {
  const { ask, user } = await formService();
  const form_id = safetyForm();
  const path = `form/${form_id}/submission`;

  // The risk of 3 * 5 = 15 is above 10, so the form now asks for measures, which are not given
  // here. The test sends the product itself, as the check on the server reads the risk and doesn't
  // calculate it.
  const risky = { ...safe, likelihood: 3, risk: 15 };
  for (const [data, missing] of [
    [risky, ['What makes the work safe enough?']], // a condition asks for it
    [{ ...safe, severity: '', signature: null }, ['Severity', 'Signature of the crew leader']],
  ] as const) {
    // An empty text and null both count as no answer. In the second case the risk is still 10, so
    // measures aren't in the list.
    const { status, body } = await ask('POST', path, { data });
    const labels = body.details.map((one: { context: { label: string } }) => one.context.label);
    assert.deepEqual([status, labels], [400, missing]);
  }

  // The mark makes the second request a repetition, which gets the first reply. The same data
  // without a mark is a new form with its own id.
  const sent = { data: safe, request_mark: 'a' };
  const first = await ask('POST', path, sent);
  assert.deepEqual([first.status, first.body.form, first.body.data], [201, form_id, safe]);
  assert.deepEqual((await ask('POST', path, sent)).body, first.body, 'sent again, kept once');
  assert.notEqual((await ask('POST', path, { data: safe })).body._id, first.body._id);

  const submission_id = first.body._id;
  // The measures that the higher risk asks for are now there, so the change is accepted.
  const edited = { ...risky, measures: 'Close the road' };
  assert.equal((await ask('PUT', `${path}/${submission_id}`, { data: edited })).status, 200);
  assert.deepEqual((await ask('GET', `${path}/${submission_id}`)).body.data, edited);

  const report = { form_id, submission_id, entity: 'event', used_as: 'safety' };
  await user.data('/formio/submission', report);
  await user.data('/formio/submission', report); // it may come twice
  const unknown = await user.post('/formio/submission', { ...report, submission_id: 'x' });
  assert.equal(unknown.status, 400);
});

test('only fields that are shown can be missing', () => {
  // Only the last part of the component name is used: "state" is looked up in the row of the list
  // first, then in the whole form.
  const defect = { component: 'items.state', operator: 'isEqual', value: 'defect' };
  const old = { component: 'age', operator: 'isNotEqual', value: 'new' };
  const note = (key: string, more: object) => ({
    ...{ type: 'textfield', key, label: key, input: true, validate: { required: true } },
    ...more,
  });
  const both = { show: true, conjunction: 'all', conditions: [defect, old] };
  // The script of the second field uses a name that doesn't exist in its context. It throws, and a
  // field whose script fails is shown, so it is missing in both cases below.
  const components = [
    note('any', { conditional: { ...both, conjunction: 'any' } }),
    note('failing', { customConditional: 'show = instance.isOpen;' }),
    { ...note('items', {}), type: 'datagrid', components: [note('wrong', { conditional: both })] },
  ];
  // Of the two rows only the second meets the condition on the state, so the nested field is
  // missing once. The list itself has rows and therefore counts as answered.
  const items = [{ state: 'ok' }, { state: 'defect' }];
  const missing = (age: string) => missingIn(components, { age, items }).map(({ path }) => path[0]);
  assert.deepEqual(missing('old'), ['any', 'failing', 'wrong']);
  // With the age "new" neither condition holds at the top level, and the nested field needs both,
  // so only the field with the failing script is left.
  assert.deepEqual(missing('new'), ['failing']);
});

test('a paper has all answers of a form as the user gave them, also a “No”', () => {
  const store = new Store();
  const field = (type: string, key: string, more: object = {}) => ({
    ...{ type, key, label: key, input: true, ...more },
  });
  // The values are words while the answer below is a boolean; both are compared as words, so false
  // finds the label "No".
  const yesNo = [
    { label: 'Yes', value: 'true' },
    { label: 'No', value: 'false' },
  ];
  // The answer is an object of ticked boxes, so the condition holds when the box with this value
  // is true.
  const powerLines = { component: 'hazards', operator: 'isEqual', value: 'lines' };
  const components = [
    field('radio', 'insured', { values: yesNo, validate: { required: true } }),
    field('datetime', 'met', { multiple: true }),
    field('survey', 'checks', {
      questions: [{ label: 'Radio works', value: 'radio' }],
      values: [{ label: 'Not yet', value: 'n' }],
    }),
    field('address', 'hospital', { components: [field('textfield', 'city')] }),
    field('selectboxes', 'hazards', { values: [{ label: 'Power lines', value: 'lines' }] }),
    field('number', 'metres', {
      conditional: { show: true, conditions: [powerLines] },
      validate: { required: true },
    }),
    field('file', 'photos'),
  ];
  // The gap between the two times is skipped in print. Company time is five hours behind UTC on
  // these days, so 02:30 on 1 January becomes 21:30 on 31 December.
  const data = {
    ...{
      insured: false,
      met: ['2027-01-01T02:30:00.000Z', '', '2027-01-02T14:00:00.000Z'],
      checks: { radio: 'n' },
    },
    ...{ hospital: { mode: 'manual', address: { city: 'Ayr' } }, hazards: { lines: true } },
    photos: [{ originalName: 'lamp.jpg' }],
  };
  // The ticked hazard shows the question for metres, which has no answer yet. The required radio
  // field isn't missing, although its answer is false.
  assert.deepEqual(
    missingIn(components, data).map(({ path }) => path[0]),
    ['metres'],
  );

  setGeneralForm(store, 'Meeting', components);
  const form = store.list(companyForms)[0]!.descriptor.form_id;
  const [key, created, modified] = ['a', '', ''];
  store.add(filledForms, { key, form, created, modified, data: { ...data, metres: 12 } });
  // The address field has no line of its own: fields with nested ones are left out, and its city
  // is printed instead, read from the inner address object.
  assert.deepEqual(formPaper(store, { form_id: form, submission_id: key })?.answers, [
    ['insured', 'No'],
    ['met', '2026-12-31 21:30, 2027-01-02 09:00'],
    ['checks', 'Radio works: Not yet'],
    ['city', 'Ayr'],
    ['hazards', 'Power lines'],
    ['metres', '12'],
    ['photos', 'lamp.jpg'],
  ]);
});

test('a form for PDF display names a page that may be framed', async () => {
  const { ask, config, server } = await formService();
  const [pdf] = config.forms.general!.filter((one) => one.form_title === 'Tree removal permit');
  const { display, settings } = (await ask('GET', `form/${pdf!.form_id}`)).body;
  assert.equal(display, 'pdf');
  // Requests of the test server take a path without the leading slash, so it is cut off. No token
  // is sent, as a frame couldn't send one.
  const page = await server.ask('GET', new URL(settings.pdf.src).pathname.slice(1));
  assert.match(page.body, /Tree removal permit/);
  // A content security policy could forbid other pages to frame this one, so the header has to be
  // absent.
  assert.equal(page.headers['content-security-policy'], undefined);
  assert.equal((await ask('GET', 'pdf/none.html')).status, 404);
});
