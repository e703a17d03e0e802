/*
 * Runs whole forms with one picker field each, against faked HTTP, storage, position and time, and
 * checks what the field shows, what the submission holds and which events the form emits. Each
 * test goes through `show`, which builds and renders the form and hands back the submission that
 * the fields write into. The tests then feed data in late, through subjects, signals or held
 * promises, because the order in which a list, a preset and a user's choice arrive is what they
 * are about. Values that a field sets by itself must not appear among the reported changes.
 */
import { HttpTestingController } from '@angular/common/http/testing';
import { inputBinding, outputBinding } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { firstValueFrom, Subject } from 'rxjs';
import { ClientService } from '../../clients/client.service';
import { AlertService } from '../../core/alert/alert.service';
import { NetworkService } from '../../core/network.service';
import { GEOLOCATION } from '../../core/platform/geolocation';
import { GeocodingService } from '../../maps/geocoding.service';
import { ConfigService } from '../../company/config.service';
import { taxModel } from '../../company/configuration';
import type { BrandModel } from '../../company/configuration.model';
import type { ClientModel } from '../../company/models/client.model';
import { COMPANY, signedIn, startApp } from '../../signin/session.testing';
import { newUser } from '../../signin/user.model';
import { UserService } from '../../signin/user.service';
import { lines, open, pass, searchFor, shown, tap } from '../controls/select/select.testing';
import { FormComponent } from '../form.component';
import type { FormComponentSpec, Submission } from '../form.model';
import { WFormService } from '../wform.service';

/**
 * Ann gets id 1 and Bo id 2; the tests below refer to them by these ids.
 */
const users = ['Ann', 'Bo'].map((name, index) => ({ ...newUser(), id: index + 1, name }));
/**
 * A plain function rather than a mock, so that the reset before each test doesn't take its answer
 * away.
 */
const permissions = async () => ({ location: 'granted' });
const geolocation = { isAllowed: vi.fn(), fix: vi.fn(), permissions };
let server: HttpTestingController;
let config: ConfigService;

/**
 * Renders a form whose only component has the key 'key', so a field's value is found at
 * `submition['key']`. The submission is returned as the same object that went in, which lets a
 * test see what is written into it later. `reports` keeps the order of the form's events, as in
 * ['change', 'submit']. Passing `store` as true lets a second call find what the first one has
 * kept.
 */
async function show(
  spec: FormComponentSpec,
  settings: object,
  submition: Submission = {},
  store = false,
) {
  // Turns the settings into the list of name and value pairs that a component spec expects: {
  // selected: 7 } becomes [{ name: 'selected', value: 7 }].
  const fields = Object.entries(settings).map(([name, value]) => ({ name, value }));
  const forms = TestBed.inject(WFormService);
  const form = forms.getForm('form', {
    record: null,
    store,
    components: [{ key: 'key', fields, ...spec }],
  });
  await forms.loadKinds(form.components);
  await import('../kept-input.effect');
  const reports: string[] = [];
  TestBed.createComponent(FormComponent, {
    bindings: [
      inputBinding('config', () => form),
      inputBinding('submition', () => submition),
      outputBinding('wSubmit', () => reports.push('submit')),
      outputBinding('wChange', () => reports.push('change')),
    ],
  });
  await pass();
  await pass(1000);
  return { form, submition, reports };
}

async function choose(text: string, position = 0): Promise<void> {
  await open(position);
  await tap(text);
}

// Storage is emptied before the app starts, or a form kept by one test would fill in the next. The
// reset also drops the answers that a test gave to `isAllowed` and `fix`, so each test that needs
// them must set them again.
beforeEach(async () => {
  localStorage.clear();
  vi.useFakeTimers();
  vi.resetAllMocks();
  server = startApp(signedIn(), [{ provide: GEOLOCATION, useValue: geolocation }]);
  vi.spyOn(TestBed.inject(UserService), 'loadUsers').mockResolvedValue();
  config = TestBed.inject(ConfigService);
  await pass();
});
// The components are destroyed first, while the spies and the fake clock are still in place.
afterEach(() => {
  TestBed.resetTestingModule();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

describe('Select', () => {
  it('shows items that come later, and reports only what the user chooses', async () => {
    // The subject emits nothing until told to, so the preset 'b' is in the submission before there
    // is an item that could show it.
    const [items, onChange] = [new Subject<string[]>(), vi.fn()];
    const { submition, reports } = await show({ name: 'Select', set: 'b' }, { items, onChange });
    items.next(['a', 'b']);
    await pass(1000);
    expect([shown(), submition['key'], reports]).toEqual([['b'], 'b', []]);
    await choose('a');
    expect([submition['key'], reports, onChange.mock.calls]).toEqual(['a', ['change'], [['a']]]);
  });

  it('shows what the screen has put back', async () => {
    const submition = { key: 'a' };
    // The callback puts 'a' back into the same object, so the value is the same before and after
    // the choice, and the select must still drop the 'b' that the user tapped.
    const onChange = () => (submition.key = 'a');
    await show({ name: 'Select' }, { items: ['a', 'b'], onChange }, submition);
    await choose('b');
    expect(shown()).toEqual(['a']);
  });

  it('gets the focus and says why when a submit is refused; then Enter submits', async () => {
    const settings = { items: ['a'], Fault: 'Choose one' };
    const { reports } = await show({ name: 'Select', required: true }, settings);
    // Nothing is chosen yet, so this submit must be refused. The reports at the end prove it, as
    // they hold a single 'submit', after the change.
    document.querySelector('form')!.dispatchEvent(new Event('submit'));
    await pass(200);
    expect(document.activeElement?.getAttribute('aria-invalid')).toBe('true');
    expect(document.querySelector('.fault')?.textContent).toBe('Choose one');
    await choose('a');
    document.activeElement!.dispatchEvent(
      new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }),
    );
    await pass(200);
    expect([reports, document.querySelector('.fault')]).toEqual([['change', 'submit'], null]);
  });
});

it.each(['Select', 'SelectEmployee'])(
  'a required %s is not filled by a value that its list lacks',
  async (name) => {
    const items = new Subject<object[]>();
    // The submission already holds 2, so a check for a mere value would call the field filled. It
    // is valid only once the list contains Bo, whose id is 2.
    const { form } = await show({ name, required: true }, { items, returnType: 'id' }, { key: 2 });
    expect([shown(), form.valid!()]).toEqual([['c.notSelected'], false]);
    // One kind takes its list from the setting `items`, the other from the user service. Both are
    // fed, so that one test body serves the two.
    items.next(users);
    TestBed.inject(UserService).users.set(users);
    await pass();
    expect([shown(), form.valid!()]).toEqual([['Bo'], true]);
  },
);

it('Client submits the preselected client that it shows, however late the details come', async () => {
  const clients = TestBed.inject(ClientService);
  // Resolvers of the two promises below, which let the test decide when the kept copy and the
  // fetched details arrive. They are assigned as soon as the promises are created, hence the `!`.
  let keep!: (rows: ClientModel[]) => void;
  let answer!: (client: ClientModel) => void;
  vi.spyOn(clients, 'restoreDocuments').mockReturnValue(new Promise((done) => (keep = done)));
  vi.spyOn(clients, 'fetch').mockReturnValue(new Promise((done) => (answer = done)));
  const { form, submition, reports } = await show(
    { name: 'Client', required: true },
    { selected: 7 },
  );
  // With neither source answered, the bare id must already be enough to satisfy `required`.
  expect([submition['key'], form.valid!()]).toEqual([{ _id: 7 }, true]);

  const copy = { _id: 7, name: 'Oak Lane' } as ClientModel;
  keep([copy]);
  await pass();
  expect([shown(), submition['key']]).toEqual([['Oak Lane'], copy]);

  // The details replace the copy because the field wrote that copy itself. A client chosen by the
  // user would stay.
  const details = { ...copy, city: 'Ayr' };
  answer(details);
  await pass();
  expect([submition['key'], reports]).toEqual([details, []]);
});

it('Workorder shows a number from any page, and submits the one that is chosen', async () => {
  // The number 20099-W is not in the page that the server returns below, and is shown without its
  // record.
  const { submition, reports } = await show({ name: 'Workorder' }, {}, { key: '20099-W' });
  expect(shown()).toEqual(['20099-W']);
  const data = ['20017-W', '20018-W'].map((workorder_no, id) => ({ id: id + 1, workorder_no }));
  server.expectOne(`${COMPANY}/workorders/get/1`).flush({ data });
  await pass();
  await choose('20018-W');
  expect([submition['key'], reports]).toEqual(['20018-W', ['change']]);
});

describe('SelectBrand', () => {
  // The ids are 1 to 3, and `load` leaves the one with id 1 out of the brands that aren't deleted.
  // The first brand on offer therefore has id 2.
  const brands = ['Deleted', 'First', 'Second'].map((name, index) => ({ id: index + 1, name }));
  const load = () => {
    config.brands.set(brands as BrandModel[]);
    config.notDeletedBrands.set(brands.slice(1) as BrandModel[]);
    return pass();
  };

  it('takes the first brand when the configuration comes, without a change', async () => {
    const { submition, reports } = await show({ name: 'SelectBrand' }, {});
    await load();
    expect([shown(), submition['key'], reports]).toEqual([['First'], 2, []]);
  });

  it('lists a deleted brand until another is chosen, which then stays', async () => {
    const { submition } = await show({ name: 'SelectBrand' }, { selected: 1 });
    await load();
    await open();
    expect(lines()).toEqual(['First', 'Second', 'Deleted']);
    await tap('Second');
    // The second load sets a new array of brands with the same content, so whatever depends on it
    // runs again. The choice of 3 must survive that, and the deleted brand must not return to the
    // list.
    await load();
    await open();
    expect([lines(), submition['key']]).toEqual([['First', 'Second'], 3]);
  });
});

it("the employee that a screen names goes into the submission once they are known, but not over the user's", async () => {
  const { submition } = await show({ name: 'SelectEmployee' }, { selected: 2 });
  const company = TestBed.inject(UserService).users;
  company.set(users);
  await pass();
  expect([shown(), submition['key']]).toEqual([['Bo'], users[1]]);
  await choose('Ann');
  // The clones are equal to the old users but are new objects, so the list counts as changed and
  // Bo, whom the setting names, is on offer again. Ann must stay.
  company.set(structuredClone(users));
  await pass();
  expect([shown(), submition['key']]).toEqual([['Ann'], users[0]]);
});

it.each([
  [{ name: 'Old', value: '8.250' }, 'Old (8.25%)', ['HST (13%)', 'Old (8.25%)']],
  [{ name: 'HST', value: '13.000', title: 'HST (13.000%)' }, 'HST (13%)', ['HST (13%)']],
  [null, 'c.notSelected', ['HST (13%)']],
])('the tax %j is shown as "%s" among %j', async (tax, title, titles) => {
  // A stored rate is compared as a number: '13.000' is the company's 13 and adds no second line,
  // whereas '8.250' matches nothing and gets a line of its own, shown as 8.25%.
  const hst = taxModel('HST', 13, 1.13);
  config.taxes.set([hst]);
  const { submition, reports } = await show({ name: 'Tax' }, {}, { key: tax });
  await open();
  expect([shown(), lines()]).toEqual([[title], titles]);
  await tap('HST');
  // The old tax must not end up among the company's taxes, and choosing a tax isn't reported as a
  // change.
  expect([submition['key'], config.taxes(), reports]).toEqual([hst, [hst], []]);
});

it("a stored form brings the chosen tax back, and leaves the company's own as it is", async () => {
  // Builds new objects on each call, so the comparison at the end would notice if the company's
  // own objects had been changed in place.
  const taxes = () => [taxModel('HST', 13, 1.13), taxModel('GST', 5, 1.05)];
  config.taxes.set(taxes());
  await show({ name: 'Tax' }, {}, { key: config.taxes()[0] }, true);
  await choose('GST');
  // The submission starts with HST again, the company's own object, and the kept GST must win
  // without being copied into it. The first form is still on the page, so the last select belongs
  // to this one.
  await show({ name: 'Tax' }, {}, { key: config.taxes()[0] }, true);
  expect([shown().at(-1), config.taxes()]).toEqual(['GST (5%)', taxes()]);
});

describe('Users', () => {
  const path = `${COMPANY}/jobs/change_pw_work_classification`;
  const refusal = { status: 409, statusText: 'Conflict' };

  async function showCrew() {
    TestBed.inject(UserService).users.set(users);
    config.pw_work_classifications.set(
      ['Climber', 'Labourer', 'Driver'].map((name, index) => ({ id: index + 1, name })),
    );
    // User 2 is recorded as a Climber, whose id is 1. The id 99 belongs to no user and gets no
    // select.
    const recorded = { 2: 1 };
    const told = vi.spyOn(TestBed.inject(AlertService), 'error').mockReturnValue(undefined!);
    await show(
      { name: 'Users' },
      { UsersIds: [2, 99], PwWorkBody: { event_id: 5 }, PwWorkClassificationsByUserId: recorded },
    );
    return { recorded, told };
  }

  it('sends a change, and nothing else', async () => {
    const { recorded, told } = await showCrew();
    // Climber is what is recorded already, so this choice must send nothing. With two requests,
    // `expectOne` would fail.
    await choose('Climber');
    await choose('Driver');
    const call = server.expectOne(path);
    expect(call.request.body).toEqual({ event_id: 5, user_id: 2, pw_work_classification_id: 3 });
    call.flush({ status: true });
    await pass();
    expect([shown(), recorded, told.mock.calls]).toEqual([['Driver'], { 2: 3 }, []]);
  });

  it.each([
    [true, 'Labourer', 2],
    [false, 'Climber', 1],
  ])(
    'a refused change goes back to what the server holds (the one before taken: %s)',
    async (isTaken, name, id) => {
      const { recorded, told } = await showCrew();
      await choose('Labourer');
      await choose('Driver');
      // Both choices have been made, yet one request is open: the second waits for the answer to
      // the first. An answer with the status false counts as not taken.
      server.expectOne(path).flush({ status: isTaken });
      await pass();
      expect(shown()).toEqual(['Driver']);
      server.expectOne(path).flush({ message: 'The job is closed' }, refusal);
      await pass();
      // The fallback is the last value that the server took: Labourer if the first request
      // succeeded, otherwise the Climber from the start.
      expect([shown(), recorded]).toEqual([[name], { 2: id }]);
      expect(told).toHaveBeenLastCalledWith(expect.objectContaining({ text: 'The job is closed' }));
    },
  );

  it('without network nothing looks saved', async () => {
    const { recorded, told } = await showCrew();
    vi.spyOn(TestBed.inject(NetworkService), 'isOnline').mockReturnValue(false);
    await choose('Driver');
    expect([shown(), recorded, told.mock.calls.length]).toEqual([['Climber'], { 2: 1 }, 1]);
  });
});

describe('Phone', () => {
  const pick = async () => {
    await open();
    await searchFor('chad');
    await tap('Chad');
  };
  const type = () => {
    const box = document.querySelector<HTMLInputElement>('#phoneAddNumber')!;
    box.value = '416';
    box.dispatchEvent(new Event('input'));
    return pass();
  };

  // The guess may only replace the default, Canada. The United States share its +1, so the shown
  // code alone couldn't tell the two apart, and the country in the submission is compared as well.
  it.each([
    ['nothing', pass, { code: 'US', name: 'United States', dial_code: '+1' }],
    ['a choice', pick, { code: 'TD', name: 'Chad', dial_code: '+235' }],
    ['a typed number', type, { code: 'CA', name: 'Canada', dial_code: '+1' }],
  ])('a guess of the country that comes after %s', async (_, meanwhile, country) => {
    geolocation.isAllowed.mockResolvedValue(true);
    geolocation.fix.mockResolvedValue({ coords: { latitude: 40, longitude: -74 } });
    // Holds the geocoder's answer back until the user has had time to act.
    const guess = new Subject<never>();
    vi.spyOn(TestBed.inject(GeocodingService), 'getCountryByLatLng').mockReturnValue(
      firstValueFrom(guess),
    );
    const { submition } = await show({ name: 'Phone' }, {});
    expect(submition['country_key']).toMatchObject({ code: 'CA' });
    await meanwhile();
    guess.next({ long_name: 'USA', short_name: 'US' } as never);
    await pass();
    expect([shown(), submition['country_key']]).toEqual([[country.dial_code], country]);
  });

  it('a stored form brings the chosen country back', async () => {
    await show({ name: 'Phone' }, {}, {}, true);
    await pick();
    const { submition } = await show({ name: 'Phone' }, {}, {}, true);
    expect([shown().at(-1), submition['country_key']]).toMatchObject(['+235', { code: 'TD' }]);
  });

  it('a typed calling code holds, although the next digit comes before the next frame', async () => {
    geolocation.isAllowed.mockResolvedValue(false);
    const { submition } = await show({ name: 'Phone' }, {});
    const box = document.querySelector<HTMLInputElement>('#phoneAddNumber')!;
    // The signs come without a pause for redrawing. +33 selects France and leaves the box, so only
    // the 6 remains as the number.
    for (const sign of '+336') {
      box.value += sign;
      box.dispatchEvent(new Event('input'));
    }
    await pass();
    expect(submition).toMatchObject({ key: '6', country_key: { code: 'FR' } });
  });

  it('nobody is asked for their position', async () => {
    geolocation.isAllowed.mockResolvedValue(false);
    await show({ name: 'Phone' }, {});
    expect(geolocation.fix).not.toHaveBeenCalled();
  });
});
