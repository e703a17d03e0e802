/*
 * Runs FiltersService on localStorage to show which filters outlive a restart, a new day, changed
 * statuses or another user. The helper start builds the app, waits for the user, assigns the
 * company's configuration and announces it, whereupon the service configures itself. A second
 * start within a test acts as a restart: the service's memory is gone, but localStorage stays
 * until the next beforeEach.
 */
import { TestBed } from '@angular/core/testing';
import { CoreService } from '../../core/core.service';
import { ConfigService } from '../config.service';
import { signedIn, startApp, tokenOf } from '../../signin/session.testing';
import { UserService } from '../../signin/user.service';
import { FiltersService } from './filters.service';

describe('FiltersService', () => {
  const named = (id: number, ...names: string[]) => names.map((name, i) => ({ id: id + i, name }));
  // The tests expect the first lead filters to be [1, 3], without "Estimated", and the confirmed
  // status to be found as 8 despite the spaces around its name.
  const usual = {
    leadStatuses: named(1, 'New', 'Estimated', 'Draft'),
    workorderStatuses: named(8, ' Confirmed '),
  };

  /** Starts the app, up to the company's configuration. */
  async function start(id = 12, kept: Record<string, string> = {}, statuses = usual) {
    startApp({ ...signedIn(tokenOf(), { id }), quorv_user_id: String(id), ...kept });
    const filters = TestBed.inject(FiltersService);
    // The user's id becomes estimatorsId in the first filters, so the user must be restored, and
    // the statuses assigned, before the event makes the service store them.
    await TestBed.inject(UserService).restored;
    TestBed.inject(ConfigService).assign(statuses as never);
    configure();
    return filters;
  }
  const configure = () => TestBed.inject(CoreService).emit('config', true);

  beforeEach(() => {
    localStorage.clear();
    vi.spyOn(console, 'error').mockReturnValue();
  });
  afterEach(() => vi.restoreAllMocks());

  it('begins with what is the user’s own, and open', async () => {
    const filters = await start();
    expect(filters.getFilters('lead')).toMatchObject({ estimatorsId: [12], status_ids: [1, 3] });
    expect(filters.getFilters('invoice')).toMatchObject({ estimatorsId: [12], status_ids: [] });
    expect(filters.getFilters('client').estimatorsId).toEqual([]);
    const select = filters.getFilters('workorderSelectFilters');
    expect([select.statusIds, select.status_ids, select.estimatorsId]).toEqual([
      [8],
      undefined,
      [],
    ]);
  });

  it('keeps an applied filter over a restart, and a screen’s record over a new configuration', async () => {
    let filters = await start();
    filters.storeFilters({ ...filters.getFilters('lead'), estimatorsId: [] }, 'lead');
    const held = filters.getFilters('estimate');
    // Changes the service's own record without storing it. It therefore survives configure() as
    // the same object, but is gone after the restart.
    held.tagsId.push(4);
    configure();
    expect(filters.getFilters('estimate')).toBe(held);
    expect(filters.getFilters('invoice').tagsId).toEqual([]);

    filters = await start();
    expect(filters.getFilters('lead').estimatorsId).toEqual([]);
    expect(filters.getFilters('estimate').tagsId).toEqual([]);
  });

  it('keeps "Today" and "This month" true on another day, but not a date of its own', async () => {
    vi.useFakeTimers({ now: new Date('2027-01-30T15:00:00Z'), toFake: ['Date'] });
    let filters = await start();
    const choose = (type: 'lead' | 'estimate' | 'invoice', dateFrom: string, dateTo: string) =>
      filters.storeFilters({ ...filters.getFilters(type), dateFrom, dateTo }, type);
    choose('lead', '2027-01-30', '2027-01-30');
    choose('estimate', '2027-01-01', '2027-01-31');
    choose('invoice', '2027-01-12', '2027-01-14');
    vi.setSystemTime(new Date('2027-02-01T15:00:00Z'));
    // The first pass makes getFilters move the dates and store them; the second reads them after a
    // restart. Judged by 30 January, when it was chosen, 1 to 31 January is "This month" and
    // becomes 1 to 28 February, while 12 to 14 January fits no range and stays.
    for (const isRestarted of [false, true]) {
      if (isRestarted) filters = await start();
      const days = (['lead', 'estimate', 'invoice'] as const).map((type) => {
        const { dateFrom, dateTo } = filters.getFilters(type);
        return [dateFrom, dateTo];
      });
      expect(days).toEqual([
        ['2027-02-01', '2027-02-01'],
        ['2027-02-01', '2027-02-28'],
        ['2027-01-12', '2027-01-14'],
      ]);
    }
    vi.useRealTimers();
  });

  it('follows the company’s new statuses, but for those that the user has chosen', async () => {
    let filters = await start();
    filters.storeFilters({ ...filters.getFilters('lead'), search: 'oak' }, 'lead');
    const map = filters.getFilters('leadMap');
    filters.storeFilters({ ...map, leads: { ...map.leads, status_ids: [2] } }, 'leadMap');

    const renamed = {
      leadStatuses: named(1, 'Enquiry', 'Estimated', 'Visit'),
      workorderStatuses: named(9, 'Confirmed'),
    };
    // The lead ids are the same under new names, so [1, 3] and the chosen [2] stay. The untouched
    // statusIds still equal the stored first filters, [8], and so move to [9].
    filters = await start(12, {}, renamed);
    expect(filters.getFilters('lead')).toMatchObject({ status_ids: [1, 3], search: 'oak' });
    expect(filters.getFilters('leadMap').leads.status_ids).toEqual([2]);
    expect(filters.getFilters('workorderSelectFilters').statusIds).toEqual([9]);

    TestBed.inject(ConfigService).assign(usual as never);
    configure();
    expect(filters.getFilters('workorderSelectFilters').statusIds).toEqual([8]);
  });

  it('drops the statuses and brands that the company has given up', async () => {
    const estimateStatuses = named(20, 'Sent', 'Follow up');
    const notDeletedBrands = named(1, 'Trees', 'Plant health', 'Stumps');
    const statuses = { ...usual, estimateStatuses, notDeletedBrands };
    let filters = await start(12, {}, statuses);
    const chosen = { status_ids: [20, 21], brandsIds: [2, 3], tagsId: [4] };
    filters.storeFilters({ ...filters.getFilters('estimate'), ...chosen }, 'estimate');
    const map = filters.getFilters('leadMap');
    // No lead status has the id 7. Storing accepts it; the next configuration removes it, reaching
    // into the map's nested leads.
    filters.storeFilters({ ...map, leads: { ...map.leads, status_ids: [2, 7] } }, 'leadMap');

    const fewer = { ...statuses, notDeletedBrands: named(1, 'Trees', 'Plant health') };
    filters = await start(12, {}, {
      ...fewer,
      estimateStatuses: named(20, 'Sent'),
    } as typeof usual);
    expect(filters.getFilters('estimate')).toMatchObject({
      status_ids: [20],
      brandsIds: [2],
      tagsId: [4],
    });
    expect(filters.getFilters('leadMap').leads.status_ids).toEqual([2]);

    // Brand 2 is the chosen one and still exists, but a single brand isn't offered as a filter, so
    // the list is emptied.
    TestBed.inject(ConfigService).assign({ notDeletedBrands: named(2, 'Plant health') } as never);
    configure();
    expect(filters.getFilters('estimate').brandsIds).toEqual([]);
  });

  // Another user or another server address is each enough to change the owner. What was stored
  // then counts as absent, and the first filters replace it.
  it.each([
    ['user', 13, {}],
    ['company', 12, { http_url: 'https://elm.example/app' }],
  ])('doesn’t hand them on to another %s', async (_who, id, kept) => {
    const former = await start();
    former.storeFilters({ ...former.getFilters('invoice'), tagsId: [4] }, 'invoice');
    const filters = await start(id, kept);
    expect(filters.getFilters('invoice')).toMatchObject({ estimatorsId: [id], tagsId: [] });
  });

  it('takes a broken one for none', async () => {
    await start();
    // The first start has also stored the owner, without which the broken text would not even be
    // read.
    const key = Object.keys(localStorage).find((name) => name.endsWith('lead_list_filters'))!;
    const filters = await start(12, { [key]: '{"status_' });
    expect(filters.getFilters('lead').status_ids).toEqual([1, 3]);
  });
});
