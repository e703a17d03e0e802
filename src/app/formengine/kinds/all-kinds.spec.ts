/*
 * Runs the same checks over the kinds of fields by name, so that they agree on reports, faults,
 * focus, disabling, the Enter key and the stored copy. `show` opens a form with a single component
 * and returns the form, its element and a list that collects both ways of reporting a change. The
 * tests then act on the element or the running config and look at that list, the page or the
 * submission.
 */
import { inputBinding, outputBinding } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { endDialogs, press, startDialogs } from '../controls/select/dialogs.testing';
import { pass } from '../controls/select/select.testing';
import { FormComponent } from '../form.component';
import type { FormComponentSpec, Submission } from '../form.model';
import { WFormService } from '../wform.service';
import { lazyKinds } from './lazy-kinds.config';
import { startKinds } from './start-kinds.config';

/** Matches the kinds that have no value in the submission. */
const WITHOUT_VALUE =
  /^(BusyTimes|Button|ClientLink|CreateLead|EstimateItems|Fee|TextBlock|Users)$/;
/**
 * Taken from the two registries, so a newly registered kind is tested without being added here,
 * unless the pattern names it.
 */
const kinds = Object.keys({ ...startKinds, ...lazyKinds }).filter(
  (one) => !WITHOUT_VALUE.test(one),
);

async function show(spec: FormComponentSpec, submition: Submission = {}) {
  const reports: string[] = [];
  // One set of settings for all the kinds; each takes those that it knows.
  const fields = Object.entries({
    Label: 'Label',
    Fault: 'Mend it',
    items: [{ id: 1, _id: 1, value: 1, name: 'Oak' }],
    projects: [{ no: '1-E', calculation: { total: 1, totalDue: 1 } }],
    onChange: () => reports.push('onChange'),
  }).map(([name, value]) => ({ name, value }));
  const forms = TestBed.inject(WFormService);
  // `spec` is spread last, so that a test can replace the key, `required` or the fields. `store`
  // lets a later form start from what this one held.
  const form = forms.getForm('form', {
    store: true,
    components: [{ key: 'key', required: true, fields, ...spec }],
  });
  await forms.loadKinds(form.components);
  const fixture = TestBed.createComponent(FormComponent, {
    bindings: [
      inputBinding('config', () => form),
      inputBinding('submition', () => submition),
      outputBinding('wChange', () => reports.push('change')),
    ],
  });
  await pass();
  await pass(1000);
  return { form, reports, element: fixture.nativeElement as HTMLElement };
}

beforeEach(async () => {
  // jsdom has neither
  Object.assign(document, { fonts: { load: async () => [] } });
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(null);
  await startDialogs();
});
afterEach(() => {
  endDialogs();
  vi.restoreAllMocks();
});

it.each(kinds)(
  '%s opens without a report, answers for a refused submit, and can be disabled',
  async (name) => {
    // A check that fails whatever the value is, so the submit below is refused for kinds that open
    // with a value too.
    const { form, reports, element } = await show({ name, valid: () => false });
    element.querySelector('form')!.dispatchEvent(new Event('submit'));
    await pass(300);
    // Covers the opening and the refusal alike: filling in a first value must not count as the
    // user's change.
    expect(reports).toEqual([]);
    // Without a focused control the active element would be the body, which is outside the form.
    expect(element.contains(document.activeElement)).toBe(true);
    expect(element.querySelector('.fault')?.textContent).toBe('Mend it');

    // Changed on the running config, so the kind has to notice it after it was drawn.
    form.components[0].disabled = true;
    await pass();
    expect(element.querySelector(':is(input, textarea, button):enabled:not([hidden])')).toBeNull();
  },
);

// An empty array is truthy, so a plain test of the value would take it for an answer.
it.each(['LeadServices', 'Photos', 'Select', 'Tags'])(
  'an emptied list doesn’t fill a required %s',
  async (name) => {
    const { form } = await show({ name }, { key: [] });
    expect(form.valid?.()).toBe(false);
  },
);

it.each(['Address', 'ClientCreateContacts', 'Currency', 'Projects', 'Time'])(
  'Enter in %s doesn’t let the browser submit',
  async (name) => {
    const { element } = await show({ name });
    // Unless the event is cancelable, `preventDefault` has no effect and `defaultPrevented` stays
    // false.
    const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true });
    element.querySelector('input')!.dispatchEvent(enter);
    expect(enter.defaultPrevented).toBe(true);
  },
);

it('what reports no change is in the stored copy too', async () => {
  await show({ name: 'ClientCreateContacts' });
  await press('cl.addContact');
  const contacts: Submission = {};
  await show({ name: 'ClientCreateContacts' }, contacts);
  // One contact that the editor puts in by itself and one added by the press, read back into a
  // submission that began empty.
  expect(contacts['key']).toHaveLength(2);

  // Both halves use the same form name and key, so the radio would otherwise start from the
  // contacts.
  localStorage.clear();
  const { element } = await show({ name: 'Radio' });
  element.querySelector('input')!.click();
  await pass();
  const choice: Submission = {};
  await show({ name: 'Radio' }, choice);
  // The value of Oak, the only item that `show` offers.
  expect(choice['key']).toBe(1);
});
