/*
 * Opens the `listFilters` dialog for each kind of list and checks its fields, the record it
 * applies, what gets stored and which requests follow. Every test begins with `show`, which fills
 * the configuration, opens the dialog and returns handles on the network state, the server and the
 * recorded callbacks. Tests then press controls by their translation keys, and `apply` ends the
 * run by returning the record that the dialog handed over. `labels` and `shown` read the page
 * itself, so a change has to be drawn before it can be checked.
 */
import { TestBed } from '@angular/core/testing';
import { ClientService } from '../../clients/client.service';
import { ModalService } from '../../core/modal/modal.service';
import { LeadService } from '../../leads/lead.service';
import { TagsService } from '../../company/catalogue/tags.service';
import { ConfigService } from '../../company/config.service';
import { taxModel } from '../../company/configuration';
import type { BrandModel, InvoiceStatus } from '../../company/configuration.model';
import type { ListFilters, ListType } from '../../company/filters/filters.model';
import { FiltersService } from '../../company/filters/filters.service';
import { COMPANY } from '../../signin/session.testing';
import { WorkorderService } from '../../workorders/workorder.service';
import {
  endDialogs,
  openDialogs,
  press,
  showDialog,
  startDialogs,
} from '../controls/select/dialogs.testing';
import { lines, open, pass, shown, tap } from '../controls/select/select.testing';

const hst = taxModel('HST', 13, 1.13);

/**
 * The configuration is filled before the dialog opens. The given filters are frozen, so a dialog
 * that wrote to them instead of to a copy would throw. `options` is spread last and can therefore
 * replace any of the settings above it.
 */
async function show(page: ListType, filters: ListFilters, options = {}, access = 1) {
  const app = await startDialogs(access);
  const config = TestBed.inject(ConfigService);
  config.taxes.set([hst]);
  config.notDeletedBrands.set([{ id: 1, name: 'Only one' } as BrandModel]);
  // Gives "Sent" the id 1 and "Overpaid" the id 2, and only the second one counts as overpaid.
  config.invoiceStatuses.set(
    ['Sent', 'Overpaid'].map(
      (name, at) => ({ id: at + 1, name, overpaid: at > 0 }) as InvoiceStatus,
    ),
  );
  const calls: unknown[] = [];
  let applied: ListFilters = {};
  await showDialog({
    component: 'listFilters',
    page,
    filters: Object.freeze(filters),
    onChange: () => calls.push('change'),
    // A close without a value is recorded as 'close', one with a value as that value, so that both
    // can be told apart in `calls`.
    onClose: (isApplied?: boolean) => calls.push(isApplied ?? 'close'),
    apply: (record: ListFilters) => (applied = record),
    ...options,
  });
  // `applied` is read only after the press has settled; if the dialog never called `apply`, this
  // gives the empty record.
  const apply = () => press('c.apply').then(() => applied);
  return { ...app, config, calls, apply, saved: TestBed.inject(FiltersService) };
}

/** Translation keys of the shown fields' labels, without their groups. */
const labels = () =>
  [...document.querySelectorAll('.form-label > span:first-child, label.check')]
    .map(({ textContent }) => textContent.trim().replace(/^\w+\./, ''))
    .join(' ');

afterEach(endDialogs);

// The first list of each row is what is shown online, the second what is left offline. The
// estimators go in every row; clients lose the date range, the prices and the confirmed estimates
// too, and work orders their schedule fields and the service description.
it.each([
  [
    'lead',
    'dateRange estimators priority servicesProductsBundles status tags',
    'dateRange priority servicesProductsBundles status tags',
  ],
  [
    'client',
    'dateRange clientTax clientType priceFrom priceTo estimators tags onlyConfirmedEst',
    'clientTax clientType tags',
  ],
  [
    'estimate',
    'dateRange priceFrom priceTo estimators servicesProductsBundles status tags',
    'dateRange priceFrom priceTo servicesProductsBundles status tags',
  ],
  [
    'workorder',
    'dateRange estimators servicesProductsBundles status tags onlyScheduled suggestedScheduleDateFrom suggestedScheduleDateTo serviceDescription',
    'dateRange servicesProductsBundles status tags',
  ],
  [
    'invoice',
    'dateRange projectTax estimators status tags onlyOverpaid',
    'dateRange projectTax status tags onlyOverpaid',
  ],
] as const)(
  'the %s list has its own fields, and fewer when the network goes',
  async (page, all, offline) => {
    const { online } = await show(page, {});
    expect(labels()).toBe(all);
    online.set(false);
    await pass();
    expect(labels()).toBe(offline);
  },
);

// The remembered estimator 8 is dropped in one combination only: estimates, access 2, online.
// Going offline with the same access keeps it, and so does the list of leads.
it.each([
  ['estimate', 1, false, [8]],
  ['estimate', 2, true, []],
  ['estimate', 2, false, [8]],
  ['lead', 2, true, [8]],
] as const)(
  'of %ss with the access %i, online %s, the estimators are %j',
  async (page, access, isOnline, ids) => {
    const { online, apply } = await show(page, { estimatorsId: [8] }, {}, access);
    online.set(isOnline);
    expect((await apply()).estimatorsId).toEqual(ids);
  },
);

it('saves what is applied, with the names of its tags, and then calls back', async () => {
  const range = { totalFrom: 5000, totalTo: 100, suggestDateFrom: '2025-03-01' };
  const given = { tagsId: [2, 99, 1], search: 'oak', ...range, statusId: 4 };
  const { apply, calls, saved } = await show('estimate', given);
  // The tags arrive after the dialog has opened, so their names can't have been fixed at opening.
  TestBed.inject(TagsService).tags.set([
    { id: 1, name: 'Storm' },
    { id: 2, name: 'Hedge' },
  ]);
  const applied = await apply();
  // The names follow the order of `tagsId`, 2 before 1, not that of the tag list. The id 99
  // belongs to no tag and adds no name.
  expect(applied).toMatchObject({ tagNames: ['Hedge', 'Storm'], search: 'oak', statusId: 4 });
  // The limits were given the wrong way round, 5000 to 100, and come back swapped.
  expect(applied).toMatchObject({ totalFrom: 100, totalTo: 5000 });
  // The estimate list has no field for the suggested date, so a value left in the given filters
  // must not get through.
  expect(applied).not.toHaveProperty('suggestDateFrom');
  expect(saved.getStoredFilters('estimate')).toEqual(applied);
  // `onClose` is called twice: first without a value, then with true once the filters are applied.
  expect(calls).toEqual(['change', 'close', true]);
});

// A request is expected only if the service belongs to the filtered list and `skipSearch` is off,
// except for leads, which are asked for even with it on.
it.each([
  ['lead', LeadService, true, 1],
  ['client', ClientService, false, 1],
  ['client', ClientService, true, 0],
  ['invoice', ClientService, false, 0],
] as const)(
  'applied to %ss, case %#, a list is asked for as often as it should',
  async (page, list, skipSearch, times) => {
    const { apply, server } = await show(page, { dateFrom: '2025-03-01' }, { skipSearch });
    // Angular creates such a service at its first injection, so the list's service has to be asked
    // for before the filters are applied.
    TestBed.inject<unknown>(list);
    await apply();
    expect(server.match(({ body }) => JSON.stringify(body).includes('2025-03-01')).length).toBe(
      times,
    );
  },
);

// With `map` set, the filters are stored under a key of their own and the list's key stays unset.
// The work order service still receives them, although `skipSearch` is on.
it("keeps the map's filters apart from those of the list", async () => {
  const { apply, saved } = await show('workorder', {}, { map: true, skipSearch: true });
  const workorders = TestBed.inject(WorkorderService);
  await press('l.onlyScheduled');
  await apply();
  expect(saved.getStoredFilters('workorder')).toBeUndefined();
  expect(saved.getStoredFilters('workorderListMapFilters')?.isScheduled).toBe(true);
  expect(workorders.filters().isScheduled).toBe(true);
});

it('clears all but the search text, and stays open', async () => {
  const { apply } = await show('client', {
    search: 'oak',
    dateFrom: '2025-03-01',
    dateTo: '2025-03-02',
    userType: '2',
    totalTo: 500,
    isConfirmed: true,
    estimatorsId: [8],
    clientsTaxes: [hst.title],
  });
  // Clears the price alone: the tax, the client type and the estimator are still selected
  // afterwards.
  await press('c.clear: c.priceFrom');
  expect(shown()).toEqual([hst.title, 'x.commercial', '1 x.selectedCount', 'c.notSelected']);
  await press('c.clear');
  expect(shown()).toEqual(['c.notSelected', 'c.any', 'c.notSelected', 'c.notSelected']);
  expect(document.querySelector('date-picker bdi')?.textContent).toBe('c.notSelected');
  expect(document.querySelector('input:checked')).toBeNull();
  // Drops whatever is unset: null, false and '' are falsy, and an empty list becomes '' as a
  // string. The text '0' passes, which is why the cleared `userType` remains in the result.
  const set = Object.entries(await apply()).filter(([, value]) => value && String(value));
  expect(Object.fromEntries(set)).toEqual({ search: 'oak', userType: '0' });
});

it("sends a remembered tax without making it the company's", async () => {
  const { apply, config } = await show('invoice', { leadsTaxes: ['Old (7.5%)', 'HST (13.000%)'] });
  await open();
  // The company's taxes come first. "HST (13.000%)" is read as 13, matches the company's HST and
  // so adds no second line.
  expect(lines()).toEqual(['HST (13%)', 'Old (7.5%)']);
  await press('c.save');
  // The order is that of the filter, not of the picker. "Old" is unknown to the company, so its
  // record is made from the title and has no rate.
  expect((await apply()).leadsTaxesObj).toEqual([
    { lead_tax_name: 'Old', lead_tax_value: 7.5, lead_tax_title: 'Old (7.5%)' },
    { lead_tax_name: 'HST', lead_tax_value: 13, lead_tax_title: 'HST (13%)', lead_tax_rate: 1.13 },
  ]);
  expect(config.taxes()).toEqual([hst]);
});

// Ticking replaces the status 1 by the overpaid 2. Unticking keeps 2 and only lifts the bar, so
// tapping "Sent" adds 1 behind it.
it('"only overpaid" takes the overpaid statuses, and bars the others while it is ticked', async () => {
  const { apply } = await show('invoice', { status_ids: [1] });
  await press('l.onlyOverpaid');
  expect(shown()[2]).toBe('Overpaid');
  await open(2);
  expect(document.querySelector('.select-line[aria-disabled]')?.textContent).toContain('Sent');
  await press('c.save');
  await press('l.onlyOverpaid');
  await open(2);
  await tap('Sent');
  await press('c.save');
  expect(await apply()).toMatchObject({ isOverpaid: false, status_ids: [2, 1] });
});

it('leaves a picker open when the configuration comes anew, and offers what it brings', async () => {
  const { config } = await show('client', {});
  await open();
  // Nothing is remembered in the filter, so HST disappears from the lines together with the
  // company's record of it.
  config.taxes.set([taxModel('GST', 5, 1.05)]);
  await pass();
  expect(lines()).toEqual(['GST (5%)']);
});

it('changes nothing when it is closed, and takes the picker over it along', async () => {
  const { calls, saved, server } = await show('lead', { status_ids: [1] });
  await press('c.clear');
  await open();
  expect(openDialogs()).toBe(2);
  // The first entry is the filter dialog, opened before the picker that lies over it. Closing the
  // lower one must close both.
  [...TestBed.inject(ModalService).opened.values()][0].close?.();
  await pass(1000);
  // The status was cleared in the dialog, yet neither a change is reported nor anything stored,
  // because nothing was applied.
  expect([openDialogs(), calls, saved.getStoredFilters('lead')]).toEqual([0, ['close'], undefined]);
  server.expectNone(`${COMPANY}/leads/list/1`);
});
