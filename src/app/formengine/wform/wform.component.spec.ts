/*
 * Drives a rendered `wform` through a small host component: the tests change entries, controls or
 * page elements, let fake time pass, and compare the page, the form group and the reported values.
 * `show` sets up the host and returns it, and its arrays collect what the form emits. From then on
 * an entry is changed by plain assignment, because following the configuration has put signals
 * behind its members. Such a change reaches the page once the clock moves, so tests wait before
 * they read the result.
 */
import { Component, signal, viewChild } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import { ModalService } from '../../core/modal/modal.service';
import { startApp } from '../../signin/session.testing';
import { FormComponentLookupService } from './form-component-lookup.service';
import { FormComponentSlotDirective } from './form-component-slot.directive';
import { WFormComponent } from './wform.component';
import { WFormModalComponent } from './wform.dialog';
import type { WFormConfig, WFormElementSpec, WFormValues } from './wform.model';

/**
 * The slot's button passes one text, one null and one name without a control, to show how `change`
 * treats each of them.
 */
@Component({
  imports: [FormComponentSlotDirective, WFormComponent],
  template: `
    <wform
      [config]="config()"
      [form]="group"
      (wChange)="changes.push($event)"
      (wSubmit)="submits.push($event)"
    >
      <ng-template formcomponent="dates" let-slot>
        <button type="button" id="slot" (click)="slot.change({ from: 'May', to: null, other: 1 })">
          {{ slot.form.invalid }}
        </button>
      </ng-template>
    </wform>
  `,
})
class Screen {
  readonly config = signal<WFormConfig | null>(null);
  readonly wform = viewChild.required(WFormComponent);
  /**
   * Not a signal, so `show` must replace it before the first rendering.
   */
  group = new FormGroup<Record<string, FormControl>>({});
  readonly changes: WFormValues[] = [];
  readonly submits: WFormValues[] = [];
}

/**
 * Moves the fake clock and lets promises settle in between, so that scheduled rendering and
 * effects get their turn.
 */
const wait = (time = 20) => vi.advanceTimersByTimeAsync(time);
/**
 * Gives null for an entry that isn't rendered, despite the "!"; some tests rely on this to check
 * that a field is gone.
 */
const box = (name: string) => document.querySelector<HTMLInputElement>(`[name="${name}"]`)!;
const save = () => document.querySelector<HTMLButtonElement>('#wButton_Save')!;
const line = (input: string, more: WFormElementSpec = {}): WFormElementSpec => ({
  module: 'winput',
  input,
  label: input,
  ...more,
});
/**
 * Has no `click`, so `canSubmit` counts it as a submit button. With the type "submit" it is also
 * disabled while the form is invalid; overriding `buttonType` lifts that.
 */
const button = (more: WFormElementSpec = {}): WFormElementSpec => ({
  module: 'wbutton',
  label: 'Save',
  buttonType: 'submit',
  ...more,
});

async function type(name: string, text: string) {
  box(name).value = text;
  box(name).dispatchEvent(new Event('input'));
  await wait();
}

async function pressEnter(name: string) {
  box(name).dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
  await wait(150);
}

/** Shows a form whose configuration is set after the first rendering. */
async function show(components: WFormElementSpec[], controls: Record<string, FormControl> = {}) {
  const fixture = TestBed.createComponent(Screen);
  const screen = fixture.componentInstance;
  screen.group = new FormGroup(controls);
  await wait();
  screen.config.set({ components });
  await wait();
  return screen;
}

beforeEach(() => {
  // Comes before the app starts, so that its timers use the fake clock too. The pause between
  // submits is measured with `performance.now()`, which must follow the same clock.
  vi.useFakeTimers();
  startApp();
});
afterEach(() => vi.useRealTimers());

it('reports what the user changes with all values, and nothing that the screen assigns', async () => {
  const [city, zip] = [line('city', { set: 'Orillia' }), line('zip', { hidden: true, set: 'L3V' })];
  // The `id` entry has no module and draws no field, yet it gets a control, and its 7 is reported
  // with the other values.
  const { changes, group } = await show([{ components: [city, zip] }, { input: 'id', set: 7 }]);
  city.set = 'Barrie';
  zip.set = 'L4M';
  await wait();
  expect([box('city').value, box('zip'), changes]).toEqual(['Barrie', null, []]);

  await type('city', 'Midland');
  expect(changes).toEqual([{ city: 'Midland', zip: 'L4M', id: 7 }]);

  // The control is set while its entry is hidden. The link copies the value to the entry, so the
  // field shows it once it is drawn.
  group.controls['zip'].setValue('K0A');
  zip.hidden = false;
  await wait();
  expect([box('zip').value, changes.length]).toEqual(['K0A', 1]);
});

it('a value that the screen takes back at once is gone from the element and from the submit', async () => {
  const sms: WFormElementSpec = line('sms', {
    type: 'checkbox',
    set: false,
    // Runs last in the element's update, after the control got true and the change was reported.
    onChange: () => (sms.set = false),
  });
  const { submits } = await show([sms, button()]);
  box('sms').click();
  // There is no wait before this click: `onSubmit` itself has to bring the control in line with
  // the entry, or it would submit true.
  save().click();
  await wait();
  expect([box('sms').checked, submits]).toEqual([false, [{ sms: false }]]);
});

it('validates what is shown, by the rules that hold now', async () => {
  const comment = line('comment', { required: true });
  const details: WFormElementSpec = { hidden: true, components: [comment, line('code')] };
  const { group } = await show([line('name'), details, { custom: 'dates' }, button()]);
  const isRefused = async () => {
    await wait();
    expect(document.querySelector('#slot')!.textContent.trim()).toBe(String(save().disabled));
    return save().disabled;
  };
  // A rule added by the screen, not by the entry. It must survive when the form swaps its own
  // validators, as the last check shows. While the group is hidden, the control is disabled and
  // doesn't count.
  group.controls['code'].addValidators(Validators.required);
  group.controls['code'].updateValueAndValidity();
  expect(await isRefused()).toBe(false);
  details.hidden = false;
  await wait();
  await type('code', '12');
  // "12" satisfies the code's rule, so what still refuses the form is the empty required comment.
  expect(await isRefused()).toBe(true);
  comment.required = false;
  expect(await isRefused()).toBe(false);
  await type('code', '');
  expect(await isRefused()).toBe(true);
});

// The city is required and empty, so the form is invalid in every row. The number is how many
// submits Enter causes.
it.each([
  ['waits for a valid form', button(), 0],
  ['is disabled', button({ buttonType: '', disabled: () => true }), 0],
  ['is hidden', button({ buttonType: '', hidden: true }), 0],
  ['submits anything', button({ buttonType: '' }), 1],
  ['is not there', {}, 1],
])('Enter, when the button %s', async (_, entry, count) => {
  const { submits } = await show([line('name'), line('city', { required: true }), entry]);
  await pressEnter('name');
  expect(submits.length).toBe(count);
  // A refused Enter moves the focus to the first shown invalid field, which is the city, as the
  // name has no rule.
  expect(document.activeElement === box('city')).toBe(!count);
});

it('takes one submit a second', async () => {
  const { submits } = await show([line('name'), button()]);
  await pressEnter('name');
  save().click();
  expect(submits.length).toBe(1);
  // The last click comes 150 + 900 = 1050 ms after Enter, past the pause of 1000. The ignored
  // click at 150 ms must not restart the pause.
  await wait(900);
  save().click();
  expect(submits.length).toBe(2);
});

it('a record sets its own control alone; a slot sets several, from any depth', async () => {
  // Its `from` has the same name as a control, which must stay null when the record is chosen.
  const kind = { name: 'Estimate', from: 'the record' };
  const { changes } = await show([
    { module: 'winput', type: 'radio', input: 'kind', items: [kind], returnType: 'object' },
    { components: [{ components: [{ custom: 'dates' }] }] },
    line('from'),
    { input: 'to', set: 'June' },
  ]);
  document.querySelector<HTMLElement>('[type=radio]')!.click();
  document.querySelector<HTMLElement>('#slot')!.click();
  await wait();
  // In the second report `to` is null because null is written, whereas the undefined `kind` keeps
  // its value and `other` is dropped.
  expect(changes).toEqual([
    { kind, from: null, to: 'June' },
    { kind, from: 'May', to: null },
  ]);
  expect(box('from').value).toBe('May');
});

it('leaves the screen its own controls, and starts again from a new configuration', async () => {
  const own = new FormControl({ value: 'Ann', disabled: true });
  const { config, group } = await show(
    [line('name', { set: 'Nobody' }), line('city'), line('zip', { required: true })],
    { name: own },
  );
  // A control that was in the group first wins over the entry's `set`, and stays disabled although
  // its entry is shown.
  expect([box('name').value, group.controls['name'], own.disabled]).toEqual(['Ann', own, true]);
  await type('city', 'Barrie');

  config.set({ components: [line('city', { set: '' })] });
  await wait();
  // The form removes the `zip` control that it made, and its required rule with it, but leaves
  // `name` in the group.
  expect([box('city').value, group.getRawValue(), group.valid]).toEqual([
    '',
    { name: 'Ann', city: '' },
    true,
  ]);
});

it('an entry that is shown again still takes the focus', async () => {
  const city = line('city');
  await show([city]);
  // Each round waits, so the field is really destroyed and drawn anew, while the entry keeps its
  // first `focus` function.
  for (const hidden of [true, false]) {
    city.hidden = hidden;
    await wait();
  }
  city.focus!();
  await wait(100);
  expect(document.activeElement).toBe(box('city'));
});

it('the dialog hands the values on and closes', async () => {
  const submit = vi.fn();
  const config = { title: 'Code', components: [line('pin', { type: 'password' }), button()] };
  TestBed.inject(ModalService).open({ component: WFormModalComponent, config, submit });
  await vi.waitUntil(() => box('pin'));
  await type('pin', '1234');
  expect(box('pin').type).toBe('password');
  document.querySelector<HTMLElement>('.input > .ibtn')!.click();
  await wait();
  expect(box('pin').type).toBe('text');
  save().click();
  expect([submit.mock.calls, box('pin')]).toEqual([[[{ pin: '1234' }]], null]);
});

it('the lookup finds an entry at any depth, and never an item', () => {
  const lookup = TestBed.inject(FormComponentLookupService);
  const deep = line('city');
  const entries = [
    { items: [{ input: 'city' }, { input: 'zip' }] },
    { components: [{ components: [{ components: [deep] }] }] },
  ];
  const found = lookup.getComponentsMap(['city', 'zip'], entries);
  // 0 is falsy, so the fallback 5 is stored. The next call does nothing, as `zip` exists only
  // among the items and isn't in the map.
  lookup.setComponent(found, 'city', 0, 5);
  lookup.setComponent(found, 'zip', 1);
  expect([[...found.keys()], deep.set]).toEqual([['city'], 5]);
});

it('a required select is invalid while its value is not in its list', async () => {
  const select: WFormElementSpec = {
    module: 'wselect',
    input: 'crew',
    required: true,
    set: 2,
    items: [],
  };
  const { group } = await show([select, button()]);
  // The value 2 alone would satisfy a plain required rule; it is refused because the list is
  // empty.
  expect([group.valid, save().disabled]).toEqual([false, true]);
  select.items = [{ id: 2, name: 'Climbers' }];
  await wait();
  expect([group.valid, save().disabled]).toEqual([true, false]);
  group.patchValue({ crew: 3 });
  // The validator is chosen anew for the value 3 when the entries are followed again, so the group
  // turns invalid only after this wait.
  await wait();
  expect(group.valid).toBe(false);
});
