/*
 * Runs whole forms with real field kinds and checks both the record and the page. `show` loads the
 * kinds, creates the form and returns helpers that act on the page and then wait for it to settle.
 * The record handed to `show` is the very object that the form changes, so tests read results from
 * it and also change it in place, as a screen would.
 */
import { TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';
import { BehaviorSubject } from 'rxjs';
import { DateTz } from '../../core/dates';
import { ConfigService } from '../../company/config.service';
import { startApp } from '../../signin/session.testing';
import type { ContactEntry } from '../controls/contacts/client-contact-picker.component';
import { DatePickerComponent } from '../controls/date/date-picker.component';
import { FormComponent } from '../form.component';
import type { FormComponentSpec, Submission } from '../form.model';
import { WFormService } from '../wform.service';
import type { PayableProject } from './projects-field.component';

/**
 * Turns plain settings into the list that a component carries: `{ client }` becomes one entry with
 * the name "client" and the client as its value.
 */
const field = (name: string, key: string, settings: Record<string, unknown> = {}) => ({
  name,
  key,
  fields: Object.entries(settings).map(([name, value]) => ({ name, value })),
});

async function show(components: FormComponentSpec[], submition: Submission) {
  startApp();
  const forms = TestBed.inject(WFormService);
  // Kinds outside the main bundle are loaded on demand, so this is awaited before the form is
  // created.
  await forms.loadKinds(components);
  const fixture = TestBed.createComponent(FormComponent);
  const changed = vi.fn();
  // Subscribed before the inputs are set, so that a change reported while the fields start is
  // counted too.
  fixture.componentInstance.wChange.subscribe(changed);
  fixture.componentRef.setInput('config', forms.getForm('form', { components }));
  fixture.componentRef.setInput('submition', submition);
  // The extra timeout lets callbacks that are already queued run before a test looks at the page.
  const settle = () =>
    fixture.whenStable().then(() => new Promise((resolve) => setTimeout(resolve)));
  // Queries the page anew on each call, since elements may have been replaced after a change.
  const all = (selector: string) => [
    ...(fixture.nativeElement as HTMLElement).querySelectorAll<HTMLInputElement>(selector),
  ];
  await settle();
  return {
    fixture,
    changed,
    settle,
    all,
    type(selector: string, text: string) {
      const [box] = all(selector);
      box.value = text;
      // Setting `value` from a script fires no event, so the input event is sent by hand.
      box.dispatchEvent(new Event('input'));
      return settle();
    },
    tap(selector: string, index = 0) {
      all(selector)[index].click();
      return settle();
    },
  };
}

it('the fee follows an amount for which the form has no field', async () => {
  const submition: Submission = {};
  const form = await show([{ name: 'Fee' }], submition);
  TestBed.inject(ConfigService).cc_extra_fee.set(3);
  await form.settle();
  // Changed in place, without a new input for the form. The fee must still follow: 100 plus 3
  // percent is 103.00.
  submition['amount'] = 100;
  await form.settle();
  expect(form.all('.sums')[0].textContent).toContain('103.00');
});

describe('Date', () => {
  it('shows a day that comes later over its setting', async () => {
    const submition: Submission = {};
    const form = await show([field('Date', 'date', { selectedDates: ['2025-03-14'] })], submition);
    // The setting only provides the start, so it must not overwrite this later day.
    submition['date'] = ['2025-03-20'];
    await form.settle();
    expect(submition['date']).toEqual(['2025-03-20']);
    expect(form.all('date-picker')[0].textContent).toContain('20');
  });

  it('starts on today without reporting a change', async () => {
    const submition: Submission = {};
    const { changed } = await show([field('Date', 'date')], submition);
    // Today is taken in the time zone of Toronto, which can be another day than on the machine
    // running the test.
    expect(submition['date']).toEqual([DateTz.getDateInTz('America/Toronto')]);
    expect(changed).not.toHaveBeenCalled();
  });

  // An `onChange` that returns true keeps the form from reporting the change. The choice is stored
  // either way.
  it.each([
    [undefined, 1],
    [true, 0],
  ])(
    'keeps a choice over its setting; when onChange gives %s it reports %s times',
    async (answer, times) => {
      const submition: Submission = {};
      const settings = { selectedDates: ['2025-03-14'], onChange: () => answer };
      const form = await show([field('Date', 'date', settings)], submition);
      expect(submition['date']).toEqual(['2025-03-14']);
      const picker = form.fixture.debugElement.query(By.directive(DatePickerComponent));
      // Emits the picker's output directly, which avoids clicking through a calendar.
      picker.componentInstance.selectedDatesChange.emit(['2025-03-20']);
      await form.settle();
      expect(submition['date']).toEqual(['2025-03-20']);
      expect(form.changed).toHaveBeenCalledTimes(times);
    },
  );
});

describe('ClientCreateContacts', () => {
  async function showClient(client: { name?: string; contacts?: ContactEntry[] }) {
    // The client is both the setting of the contacts and the record of the form, so a name typed
    // into the text field reaches the contacts as well.
    const contacts = field('ClientCreateContacts', 'contacts', { client });
    return { client, ...(await show([field('Text', 'name'), contacts], client)) };
  }

  it('names the first contact after the client, until the user names it', async () => {
    const { client, type } = await showClient({ name: 'Ann' });
    expect(client.contacts).toMatchObject([{ name: 'Ann', isPrimary: true }]);
    await type('#formTextInput_name', 'Ann L');
    expect(client.contacts![0].name).toBe('Ann L');
    // From here on the name is the user's. The client's name then becomes the same "Ann Lee" and
    // moves on, which must not make the contact follow it again.
    await type('input[name=contactName]', 'Ann Lee');
    await type('#formTextInput_name', 'Ann Lee');
    await type('#formTextInput_name', 'Ann Lee Ltd');
    expect(client.contacts![0].name).toBe('Ann Lee');
  });

  it('keeps the name of a draft’s contact, and always has one primary contact', async () => {
    const contacts = [{ name: 'Bob', isPrimary: true }];
    const { client, tap, all } = await showClient({ name: 'Mill Lofts', contacts });
    expect(contacts[0].name).toBe('Bob');
    expect(all('._danger')).toHaveLength(0);
    await tap('.contact-editor > .btn');
    // The second contact becomes the primary one, and then the first is deleted. The title
    // expected below shows which of the two is left.
    await tap('.contact-editor-star', 1);
    await tap('._danger');
    expect(client.contacts).toMatchObject([{ title: 'x.contactNumber2', isPrimary: true }]);
  });

  it('asks for a phone or an address', async () => {
    const { type, all } = await showClient({});
    // Lists the boxes in page order, the phone before the address.
    const asked = () =>
      all('[type=tel], input[type=email]').map(
        (box) => box.getAttribute('aria-required') === 'true',
      );
    expect(asked()).toEqual([true, true]);
    await type('input[type=email]', 'ann@example.com');
    expect(asked()).toEqual([false, true]);
    // Clearing the address first makes the phone the only one filled in, so the requirement must
    // move over to the address.
    await type('input[type=email]', '');
    await type('[type=tel]', '4165550142');
    expect(asked()).toEqual([true, false]);
  });
});

it('a payment’s amount, projects and fee follow what the screen does to them in place', async () => {
  // The same object is shown by the list and changed by the handlers below, so the fields have to
  // notice changes inside it.
  const project: PayableProject = {
    no: '1-I',
    calculation: { total: 900, totalDue: 500 },
    amount: 0,
  };
  const payment = { amount: 0 };
  const { type, tap, all, fixture } = await show(
    [
      field('Currency', 'amount', {
        // Typing an amount selects the project and gives it that amount. Unticking the project
        // sets both amounts to 0, through the handler below.
        onChange: (amount: number) => Object.assign(project, { amount, selected: true }),
      }),
      field('Projects', 'list', {
        projects: new BehaviorSubject([project]),
        handleModelChange: ({ selected }: PayableProject) =>
          (payment.amount = project.amount = selected ? 500 : 0),
        onChangeProjectAmount: (_: PayableProject, amount: number) => (payment.amount = amount),
      }),
      field('Fee', 'fee'),
    ],
    payment,
  );
  TestBed.inject(ConfigService).cc_extra_fee.set(3);
  // The first is the amount of the payment, the second that of the project.
  const amounts = () => all('._money').map((box) => box.value);
  await type('#formCurrencyInput_amount', '100');
  expect([amounts()[1], all('[type=checkbox]')[0].checked]).toEqual(['$ 100.00', true]);
  expect(fixture.nativeElement.textContent).toMatch(/\+3%.*\$ 103\.00/);
  await tap('[type=checkbox]');
  expect(amounts()).toEqual(['$ 0.00', '$ 0.00']);
  // 1.5 plus 3 percent is 1.545, which lies exactly between two cents.
  await type('#formProjectInput_list_0', '1.5');
  expect(amounts()[0]).toBe('$ 1.50');
  // half a cent goes up
  expect(fixture.nativeElement.textContent).toContain('$ 1.55');
});

it.each(['Text', 'Email', 'TextArea', 'Time', 'Phone'])(
  'a required %s is marked after a refused submit, also without a text of advice',
  async (name) => {
    // `required` stands on the component itself, not among its settings, and no `Fault` is given.
    const form = await show([{ ...field(name, 'key'), required: true }], {});
    expect(form.all('._error')).toHaveLength(0);
    form.all('form')[0].dispatchEvent(new Event('submit'));
    await vi.waitFor(() => expect(form.all('.input._error')).toHaveLength(1));
    // A time input drops a value that isn't a time, so "416" would leave it empty and still at
    // fault.
    await form.type('[aria-invalid=true]', name === 'Time' ? '10:30' : '416');
    expect(form.all('._error')).toHaveLength(0);
  },
);
