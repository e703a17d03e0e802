/*
 * Opens a small form of three text fields again and again and checks which typed input returns,
 * for which user and which record. `open` is one visit: it creates the form, copies what it shows,
 * lets the test act on it, then destroys it and waits for `KeptInputService`. A test is a chain of
 * such visits, so their order matters: what one leaves behind is what the next is expected to
 * show.
 */
import 'fake-indexeddb/auto';
import { inputBinding } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { HttpService } from '../core/http.service';
import { KeptInputService } from '../offline/input/kept-input.service';
import { FormComponent } from './form.component';
import type { FormConfig, Submission } from './form.model';
import { WFormService } from './wform.service';

/**
 * Looked up anew on each call, as each visit draws its own field; null until that is drawn, which
 * `open` waits for.
 */
const box = () => document.querySelector<HTMLInputElement>('#formTextInput_city');

/**
 * Setting `value` from a script fires no event, so the `input` event is sent by hand.
 */
function type(text: string): void {
  box()!.value = text;
  box()!.dispatchEvent(new InputEvent('input', { bubbles: true }));
}

/** Opens a form, leaves it after `use`, and returns what it showed at first. */
async function open(
  submition: Submission,
  use: (form: FormConfig) => unknown = () => undefined,
  config: Partial<FormConfig> = {},
): Promise<Submission> {
  const components = ['name', 'city', 'photo'].map((key) => ({ name: 'Text', key }));
  const form = TestBed.inject(WFormService).getForm('lead', { components, ...config });
  const fixture = TestBed.createComponent(FormComponent, {
    bindings: [inputBinding('config', () => form), inputBinding('submition', () => submition)],
  });
  document.body.append(fixture.nativeElement);
  await vi.waitUntil(box);
  // A copy, so that what `use` changes in the submission afterwards doesn't alter the result.
  const shown = { ...submition };
  use(form);
  await fixture.whenStable();
  fixture.destroy();
  // Leaving the form may still be writing, so the next visit must not start before this.
  await TestBed.inject(KeptInputService).settled();
  return shown;
}

const signIn = (user: string) => localStorage.setItem('quorv_user_id', user);

beforeEach(() => {
  // The fake IndexedDB isn't emptied here; each test ends by dropping what it kept and checking
  // that a new form shows none of it.
  localStorage.clear();
  TestBed.configureTestingModule({ providers: [provideTranslateService()] });
  TestBed.inject(HttpService).set('authorization', 'token');
  signIn('7');
});

it('comes back to the same user with its pictures, until it is sent', async () => {
  const photo = 'data:image/png;base64,aGk=';
  await open({ name: 'Monday', photo }, () => type('Ayr'));
  signIn('8');
  expect(await open({ name: 'Tuesday' })).toMatchObject({ city: undefined });
  signIn('7');
  expect(await open({ name: 'Tuesday' }, undefined, { record: 12 })).toMatchObject({
    city: undefined,
  });
  // what the form had begun with is a new one's again
  expect(await open({ name: 'Tuesday' })).toEqual({ name: 'Tuesday', city: 'Ayr', photo });

  // Clearing a submitted form doesn't drop the input: the next visit still shows Ayr, and the one
  // after its `end()` has no city.
  await open({}, (form) => {
    form.isSubmitted = true;
    form.clearSubmition!();
  });
  expect(await open({}, (form) => form.kept!.end())).toMatchObject({ city: 'Ayr' });
  expect(await open({})).toMatchObject({ city: undefined });
});

it('stands over the record as it is now, and remembers the one that the user saw', async () => {
  const before = { name: 'Ann', city: 'Ayr' };
  const now = { name: 'Anna', city: 'Guelph', photo: '' };
  // The submission is a copy, so that typing doesn't change the record passed as `seen`.
  const change = (seen: Submission, use?: (form: FormConfig) => unknown) =>
    open({ ...seen }, use, { record: 12, seen });
  await change(before, () => type('Elora'));
  let seen: unknown;
  // Elora was typed over Ayr, so it also covers Guelph, while the untouched name follows the
  // record from Ann to Anna.
  expect(await change(now, (form) => (seen = form.kept!.seen()))).toEqual({
    ...now,
    city: 'Elora',
  });
  expect(seen).toEqual(before);
  await change(now, (form) => form.kept!.startOver());
  expect(await change(now)).toEqual(now);
});

it('comes back when it is refused while the next record is entered, which stays too', async () => {
  let refuse!: () => void;
  await open({}, (form) => {
    type('Ayr');
    form.isSubmitted = true;
    // Held back rather than called, so that it can run after its own form is destroyed and another
    // one is open.
    refuse = form.clearSubmition!;
  });
  await open({}, () => {
    type('Elora');
    refuse();
  });
  const end = (form: FormConfig) => form.kept!.end();
  // Two inputs are kept by now. Elora shows first, ending it brings up Ayr, and ending that leaves
  // nothing.
  expect(await open({}, end)).toMatchObject({ city: 'Elora' });
  expect(await open({}, end)).toMatchObject({ city: 'Ayr' });
  expect(await open({})).toMatchObject({ city: undefined });
});
