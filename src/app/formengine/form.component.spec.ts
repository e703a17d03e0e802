/*
 * Draws whole forms and checks what they show, report and store. `show` prepares the config
 * through `WFormService`, binds it to the form together with the submission and collects the
 * outputs in `reports` in the order of their arrival. The clock is fake, so time passes only
 * through `wait`, and the length of each wait is part of what a test says. Text and keys go in as
 * real DOM events, and the results are read from the page, the submission object and the stored
 * copy.
 */
import { Component, inputBinding, outputBinding } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { DataStoreService } from '../core/data-store.service';
import { HttpService } from '../core/http.service';
import { FormComponent } from './form.component';
import type { FormConfig, Submission } from './form.model';
import { WFormService } from './wform.service';
import { FieldKind } from './kinds/field-kind';
import { lazyKinds } from './kinds/lazy-kinds.config';

const input = (key: string) => document.querySelector<HTMLInputElement>('#formTextInput_' + key)!;
/**
 * Besides firing timers, the async variant lets promises run between them, which loading and
 * storing depend on.
 */
const wait = (time = 20) => vi.advanceTimersByTimeAsync(time);

function type(key: string, text: string): void {
  input(key).value = text;
  input(key).dispatchEvent(new InputEvent('input', { inputType: 'insertText', bubbles: true }));
}

/**
 * The event bubbles so that a listener on the form gets it too, and it can be cancelled like a
 * real key press.
 */
function press(key: string): void {
  const event = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true });
  input(key).dispatchEvent(event);
}

/**
 * The first wait lets the form ask for its kinds. Their imports don't follow the fake clock and
 * are awaited separately, and the second wait draws the result. A test therefore starts 40 ms into
 * the life of the form.
 */
async function show(config: FormConfig, submition: Submission = {}) {
  const form = TestBed.inject(WFormService).getForm('lead', config);
  const reports: string[] = [];
  const fixture = TestBed.createComponent(FormComponent, {
    bindings: [
      inputBinding('config', () => form),
      inputBinding('submition', () => submition),
      outputBinding('wSubmit', () => reports.push('submit')),
      outputBinding('wChange', () => reports.push('change')),
      outputBinding('wLoaded', () => reports.push('loaded')),
    ],
  });
  document.body.append(fixture.nativeElement);
  await wait();
  await vi.dynamicImportSettled();
  await wait();
  return { form, submition, reports, destroy: () => fixture.destroy() };
}

beforeEach(() => {
  localStorage.clear();
  vi.useFakeTimers();
  TestBed.configureTestingModule({ providers: [provideTranslateService()] });
});
afterEach(() => vi.useRealTimers());

it('what a screen assigns is drawn', async () => {
  const submition: Submission = {};
  const components = [
    { components: [{ name: 'Text', key: 'name' }] },
    { name: 'Text', key: 'phone', hidden: true },
    { name: 'Text', key: 'email', hidden: () => submition['name'] !== 'Ann' },
    { name: 'Button', disabled: () => !submition['name'] },
  ];
  const { form } = await show({ components }, submition);
  const button = document.querySelector('button')!;
  expect([input('phone'), input('email'), button.disabled]).toEqual([null, null, true]);

  // The values are plainly assigned, without any call to redraw. The email field appears and the
  // button is enabled because their functions read the new name.
  submition['name'] = 'Ann';
  form.get('phone')!.hidden = false;
  form.get('name')!.class = 'wide';
  form.get('name')!.fields = [{ name: 'Placeholder', value: 'Your name' }];
  await wait();
  expect(input('name')).toMatchObject({ value: 'Ann', placeholder: 'Your name' });
  expect(document.querySelector('.wide')).not.toBeNull();
  expect([!!input('phone'), !!input('email'), button.disabled]).toEqual([true, true, false]);
});

it('setField changes a setting that is there, and no other', async () => {
  const { form } = await show({
    components: [{ name: 'Text', key: 'name', fields: [{ name: 'Label', value: 'Name' }] }],
  });
  // Both functions are taken off the component, so they have to work without `this`.
  const { setField, getField } = form.get('name')!;
  setField!('Label', { name: 'Label', value: 'Full name' });
  // The component has no such setting, and `setField` must not add one.
  setField!('Placeholder', { value: 'Ann' });
  await wait();
  expect(document.querySelector('label')!.textContent).toContain('Full name');
  expect(getField!('Placeholder')).toBeUndefined();
});

it('a submit counts once, until the screen takes the next', async () => {
  const { form, submition, reports } = await show({
    components: [{ name: 'Text', key: 'name', required: true }, { name: 'Button' }],
  });
  type('name', 'Ann');
  await wait();
  // `splice(0)` returns the reports and empties the list, so that the next check sees only what
  // came later.
  expect([submition['name'], form.isValid, reports.splice(0)]).toEqual(['Ann', true, ['change']]);

  // Enter, a click 50 ms later and another Enter after 100 ms more give a single report.
  press('name');
  await wait(50);
  document.querySelector('button')!.click();
  await wait(100);
  press('name');
  await wait(100);
  expect(reports.splice(0)).toEqual(['submit']);

  // Opens the form to another submit. That submit isn't reported at once, so typing 50 ms later
  // can still cancel it and leaves only the change.
  form.clearSubmition();
  press('name');
  await wait(50);
  type('name', 'Anna'); // takes the submit back
  await wait(150);
  expect(reports).toEqual(['change']);
});

it('a refused submit leads to the first field that is missing', async () => {
  const { form, reports } = await show({
    components: [
      { name: 'Text', key: 'note' },
      { components: [{ components: [{ name: 'Text', key: 'city', required: true }] }] },
      { name: 'Text', key: 'phone', required: true },
    ],
  });
  press('note');
  await wait(100);
  // The city is nested two groups deep, but comes before the phone in the order of the form, so it
  // gets the focus.
  expect([document.activeElement, reports, form.isSubmitted]).toEqual([input('city'), [], false]);
});

describe('the stored copy', () => {
  // Built anew for each `show`, because a drawn form leaves state on its component objects, such
  // as the `focus` function.
  const config = (): FormConfig => ({
    store: true,
    components: [
      { name: 'Text', key: 'name', set: 'Nobody' },
      { name: 'Text', key: 'city' },
    ],
  });

  it('comes back over the first values, but not over what was typed meanwhile', async () => {
    const before = await show(config());
    await wait(200);
    type('name', 'Ann');
    type('city', 'Toronto');
    await wait();
    before.destroy();

    const { submition, reports } = await show(config());
    // The copy isn't back yet, so the first value from `set` is still there. It gives way to the
    // stored 'Ann', while 'Ottawa', typed before the loading ended, wins over the stored
    // 'Toronto'.
    expect(submition['name']).toBe('Nobody');
    type('city', 'Ottawa');
    await wait(200);
    expect(submition).toEqual({ name: 'Ann', city: 'Ottawa' });
    expect(reports).toEqual(['loaded']);
  });

  it('is there before a submit that comes at once', async () => {
    await TestBed.inject(DataStoreService).setJson('local_form_lead', { city: 'Toronto' });
    const { submition, reports } = await show(config());
    press('name');
    await wait(150);
    // The submit waits for the copy. Otherwise it would go out without the stored city; once
    // loaded, 'loaded' is reported before 'submit'.
    expect(reports).toEqual([]);
    await wait(200);
    expect([submition['city'], reports]).toEqual(['Toronto', ['loaded', 'submit']]);
  });

  it('comes back over a first value that is late', async () => {
    await TestBed.inject(DataStoreService).setJson('local_form_lead', { city: 'Toronto' });
    const { submition } = await show(config());
    // Assigned by the screen and not typed, so it counts as a first value, and the stored one
    // replaces it.
    submition['city'] = 'Ottawa';
    await wait(200);
    expect(submition['city']).toBe('Toronto');
  });

  // In the second row the form is left while the stored name is still loading. What is written
  // then must add the city without losing 'Ann' or putting 'Nobody' in its place.
  it.each([
    ['at once', 200],
    ['before the copy is back', 0],
  ])('holds what was typed when the screen is left %s', async (_, time) => {
    await TestBed.inject(DataStoreService).setJson('local_form_lead', { name: 'Ann' });
    const { destroy } = await show(config());
    await wait(time);
    type('city', 'Toronto');
    destroy();
    await wait(200);
    const { submition } = await show(config());
    await wait(200);
    expect(submition).toEqual({ name: 'Ann', city: 'Toronto' });
  });

  it('holds what fetched kinds report to nobody, and comes back over their first values', async () => {
    const fetched = (): FormConfig => ({
      store: true,
      components: [
        { name: 'Time', key: 'start', set: '08:00' },
        { name: 'Radio', key: 'size', fields: [{ name: 'items', value: ['Small', 'Big'] }] },
      ],
    });
    await TestBed.inject(DataStoreService).setJson('local_form_lead', { start: '09:15' });
    const before = await show(fetched());
    await wait(200);
    document.querySelector<HTMLElement>('[type=radio]')!.click();
    await wait();
    before.destroy();
    const { submition } = await show(fetched());
    await wait(200);
    // The click on the radio button is stored although no change was reported. The stored '09:15'
    // also replaces the '08:00' that the time field starts with.
    expect([submition, before.reports]).toEqual([{ start: '09:15', size: 'Small' }, ['loaded']]);
  });

  it('waits for its own user', async () => {
    TestBed.inject(HttpService).set('authorization', 'token');
    const cityOf = async (user: string, typed?: string) => {
      localStorage.setItem('quorv_user_id', user);
      const { submition, destroy } = await show(config());
      await wait(200);
      if (typed) type('city', typed);
      destroy();
      return submition['city'];
    };
    await cityOf('7', 'Toronto');
    // The visits run in this order: user 8 must not see the city of user 7, and must not remove it
    // either.
    expect([await cityOf('8'), await cityOf('7')]).toEqual([undefined, 'Toronto']);
  });

  it('is written only, when the screen wants it so', async () => {
    const { submition, reports } = await show({ ...config(), skipStoreLoad: true });
    type('name', 'Ann');
    await wait(300);
    // There is no 'loaded', since nothing is read, but typing is still written to the device.
    expect([submition['name'], reports]).toEqual(['Ann', ['change']]);
    const stored = await TestBed.inject(DataStoreService).getJsonAsync('local_form_lead');
    expect(stored).toEqual({ name: 'Ann' });
  });
});

it('a form waits for the kinds that are fetched, and comes as a whole', async () => {
  @Component({ selector: 'form-late', template: 'late' })
  class LateField extends FieldKind {}
  // Keeps the promise open until the test resolves it, so that the state in between can be
  // checked.
  let arrive: ((kind: typeof LateField) => void) | undefined;
  lazyKinds['Late'] = () => new Promise((resolve) => (arrive = resolve));

  await show({ components: [{ name: 'Text', key: 'name' }, { name: 'Late' }, { name: 'None' }] });
  await vi.waitUntil(() => arrive);
  await wait();
  // Even the text field, whose kind needs no fetching here, is held back until the late one
  // arrives. The name 'None', which has no kind, doesn't hold up the form.
  expect(input('name')).toBeNull();
  arrive!(LateField);
  await wait();
  expect(input('name')).not.toBeNull();
  expect(document.querySelector('form')!.textContent).toContain('late');
  // The table is shared by all tests of the file, so the added kind has to be removed again.
  delete lazyKinds['Late'];
});

it('says so when a kind can’t be fetched, and tries again', async () => {
  vi.spyOn(console, 'error').mockImplementationOnce(() => undefined);
  // Only the first call fails. The next one falls through to the loader of 'Email', so the retry
  // succeeds.
  lazyKinds['Flaky'] = vi.fn(lazyKinds['Email']).mockRejectedValueOnce(new Error('no network'));
  await show({ components: [{ name: 'Text', key: 'name' }, { name: 'Flaky' }] });
  document.querySelector<HTMLElement>('[role=alert] button')!.click();
  await vi.waitUntil(() => input('name'));
  expect(document.querySelector('[role=alert]')).toBeNull();
  delete lazyKinds['Flaky'];
});

it.each(['Checkbox', 'Radio', 'Text', 'TextArea', 'Time', 'wText'])(
  'a %s that is missing takes the focus after a refused submit, and says what to do',
  async (name) => {
    const fields = [
      { name: 'Fault', value: 'Fill it in' },
      { name: 'items', value: ['Yes', 'No'] },
    ];
    await show({ components: [{ name, key: 'it', required: true, fields }, { name: 'Button' }] });
    // The element's id is made of the form's id and the component's key.
    const field = document.querySelector('#lead_it')!;
    expect(field.textContent).not.toContain('Fill it in');
    document.querySelector('button')!.click();
    await wait(250);
    expect(field.textContent).toContain('Fill it in');
    expect(field.contains(document.activeElement)).toBe(true);
  },
);

it('a check box shows `set` only until the submission has a value', async () => {
  const { submition, reports } = await show({
    components: [{ name: 'Checkbox', key: 'done', set: true }],
  });
  const box = document.querySelector('input')!;
  // The box is drawn ticked, but `set` isn't written into the submission. The first click
  // therefore stores false, not true.
  expect([box.checked, submition['done']]).toEqual([true, undefined]);
  box.click();
  await wait();
  expect([box.checked, submition['done'], reports]).toEqual([false, false, ['change']]);
});

it('a text area that is full takes no more', async () => {
  const { submition } = await show(
    { components: [{ name: 'TextArea', key: 'note', fields: [{ name: 'MaxLength', value: 3 }] }] },
    { note: 'oak' },
  );
  const box = document.querySelector('textarea')!;
  const type = (text: string) => {
    // Puts the text in place of the selection, as typing would, and leaves the caret behind it.
    box.setRangeText(text, box.selectionStart, box.selectionEnd, 'end');
    box.dispatchEvent(new Event('input'));
    return wait();
  };
  box.setSelectionRange(2, 2);
  await type('s');
  // 'oask' would have four characters, so the old text returns and the caret goes back to 2.
  // Replacing the 'k' below keeps the length at 3 and is accepted.
  expect([box.value, submition['note'], box.selectionStart]).toEqual(['oak', 'oak', 2]);
  box.setSelectionRange(2, 3);
  await type('r');
  expect([box.value, submition['note']]).toEqual(['oar', 'oar']);
});

it('names get their capitals, and a corrected one stays', async () => {
  await show({
    components: [{ name: 'Text', key: 'name', fields: [{ name: 'capitalize', value: true }] }],
  });
  const box = input('name');
  const letter = (text: string) => {
    box.setRangeText(text, box.selectionStart!, box.selectionEnd!, 'end');
    box.dispatchEvent(new InputEvent('input', { inputType: 'insertText', bubbles: true }));
  };
  [...'john smith'].forEach(letter);
  expect(box.value).toBe('John Smith');

  // The capital is deleted and typed again as a small letter. This must be kept, as the user has
  // corrected the form's own choice.
  box.value = 'John ';
  box.dispatchEvent(new InputEvent('input', { inputType: 'deleteContentBackward', bubbles: true }));
  letter('s');
  expect(box.value).toBe('John s');
  box.setSelectionRange(4, 4);
  letter('n');
  // The caret stays behind the new letter, at 5. Writing a changed value back into an input would
  // otherwise move it to the end.
  expect([box.value, box.selectionStart]).toEqual(['Johnn s', 5]);
});
