/*
 * Runs the catalogue in a started app against a mocked server and the test environment's
 * localStorage, so that a second start acts as a restart of the same device. The start helper sets
 * the network state and replaces server and catalogue, load brings in the items and then the
 * categories, and contents captures the signals for comparison across restarts. Items have to be
 * answered before categories, because loading asks for the categories only once the items are in.
 */
import { HttpTestingController } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import type { CatalogueItem } from '../../../../server/company/records';
import { AlertService } from '../../core/alert/alert.service';
import { CoreService } from '../../core/core.service';
import { ConfigService } from '../config.service';
import { COMPANY, signedIn, startApp } from '../../signin/session.testing';
import { itemsOf } from './category-tree';
import { ServiceCatalogService } from './service-catalog.service';

const ITEMS = COMPANY + '/estimates/items';
const TREES = COMPANY + '/estimates/allCategoriesWithItems';

/**
 * The attachments are JSON text and name the vehicle only by its id, 1. The name Bucket truck has
 * to come from the transport list in items.
 */
const pruning = {
  service_id: 101,
  service_name: 'Pruning',
  service_attachments: '[{"transport":{"vehicles":{"tool_id":1,"option":"55 ft"}}}]',
};
const maple = { service_id: 102, service_name: 'Maple', is_product: '1' };
/**
 * This one is in trees but not in items, so it can be found only through the categories.
 */
const digging = { service_id: 103, service_name: 'Stump digging', _disabled: 1 };
const set = {
  service_id: 104,
  service_name: 'Storm set',
  is_bundle: '1',
  bundle_records: [pruning],
};

const items = {
  services: [pruning],
  products: [maple],
  bundles: [set],
  crew: [{ crew_id: 3, crew_name: 'Climbers', crew_rate: 48 }],
  tools: [
    { vehicle_id: 9, vehicle_name: 'Saw', vehicle_per_hour_price: 6 },
    { vehicle_id: 8, vehicle_name: 'Winch' },
  ],
  transport: { vehicles: [{ vehicle_id: 1, vehicle_name: 'Bucket truck' }], trailers: [] },
};
/**
 * Planting occurs among both services and products, and has to become one category. Stump digging
 * lies one level deeper, so finding it takes a walk through nested categories.
 */
const trees = {
  categoriesWithServices: [
    { text: 'Planting', children: [{ text: 'Stumps', children: [digging] }, pruning] },
  ],
  categoriesWithProducts: [{ text: 'Planting', children: [maple] }],
  bundles: [set],
};

describe('ServiceCatalogService', () => {
  let server: HttpTestingController;
  let catalogue: ServiceCatalogService;

  const start = (isOnline: boolean, kept: Record<string, string> = {}) => {
    // Comes before the app starts, so that the app finds this network state from its first moment.
    vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(isOnline);
    server = startApp(kept);
    catalogue = TestBed.inject(ServiceCatalogService);
  };
  // Since expectOne throws while the request has not gone out, waitFor repeats it for up to three
  // seconds.
  const answer = (url: string, body: object, status = 200) =>
    vi.waitFor(() => server.expectOne(url).flush(body, { status, statusText: 'Answer' }), 3000);
  /** Loads the company's configuration, and with it the whole catalogue. */
  const load = async () => {
    TestBed.inject(CoreService).emit('config', true);
    await answer(ITEMS, { status: true, data: items });
    await answer(TREES, { status: true, data: trees });
    // The flush only delivers the reply; the catalogue takes it in a later step, so the test has
    // to wait for the result.
    await vi.waitFor(() => expect(catalogue.categories().all).not.toEqual([]));
  };
  // Calls every signal at once, which gives plain values that outlive the service they came from.
  const contents = () => {
    const { _allServices, crews, allTools, transport, categories, disabledServicesIds } = catalogue;
    return [_allServices, crews, allTools, transport, categories, disabledServicesIds].map((part) =>
      part(),
    );
  };

  beforeEach(() => {
    localStorage.clear();
    // The catalogue logs refused answers, which some tests cause on purpose.
    vi.spyOn(console, 'error').mockReturnValue();
  });
  afterEach(() => vi.restoreAllMocks());

  it('is all there after a restart without network, and new once the network is back', async () => {
    start(true, signedIn());
    await load();
    const before = contents();
    expect(catalogue.allTools().map(({ name }) => name)).toEqual(['Saw', 'Winch']);
    expect(catalogue.getServiceByid(101).equipments?.[0].vehicle?.name).toBe('Bucket truck');

    // The new app has empty signals and no network, so whatever it shows must come from
    // localStorage.
    start(false);
    // The form's callback needs items, while the picker's runs in any case.
    const [form, picker] = [vi.fn(), vi.fn()];
    catalogue.initServices(form);
    await catalogue.getServices(picker);
    await vi.waitFor(() => expect(form).toHaveBeenCalledOnce());
    expect(picker).toHaveBeenCalledOnce();
    expect(contents()).toEqual(before);

    vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(true);
    // The restored items don't count as fresh, so this event makes the catalogue ask the server
    // again.
    dispatchEvent(new Event('online'));
    await answer(ITEMS, { status: true, data: { ...items, products: [] } });
    await answer(TREES, { status: true, data: trees });
    expect(catalogue.products()).toEqual([]);
    const again = vi.fn();
    await catalogue.getAllServices(again);
    // Once the server has sent items, a further call runs its callback without another request.
    server.expectNone(ITEMS);
    expect(again).toHaveBeenCalledOnce();
  });

  it('doesn’t take a device without a copy for a company without services', async () => {
    start(false, signedIn());
    await catalogue.getAllServices();
    // With no stored services, loaded has to stay false: true would mean that the company has
    // none.
    expect(catalogue.loaded()).toBe(false);
  });

  it('takes the device’s copy when the network goes while the server is asked', async () => {
    start(true, signedIn());
    await load();
    const before = contents();

    start(true);
    void catalogue.getAllServices();
    server.expectOne(ITEMS); // never answered
    // The event doesn't change the mocked property, so both have to be set, as a browser would do.
    vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
    dispatchEvent(new Event('offline'));
    await vi.waitFor(() => expect(contents()).toEqual(before), 3000);
    const form = vi.fn();
    await catalogue.getAllServices(form);
    expect(form).toHaveBeenCalledOnce();
  });

  it('names the vehicles of favourites, which come before them', async () => {
    start(true, signedIn());
    const favourite = { ...set, bundle_records: JSON.stringify([pruning]) };
    TestBed.inject(ConfigService).favourites.set([favourite as CatalogueItem]);
    // Reading the computed value before the load makes it keep a result without the vehicle's
    // name. The check after the load then proves that it is worked out anew.
    expect(catalogue.favouriteServices()).toMatchObject([{ type: 'bundle', name: 'Storm set' }]);
    await load();
    expect(catalogue.favouriteServices()[0].items).toMatchObject([
      { equipments: [{ vehicle: { name: 'Bucket truck', options: ['55 ft'] } }] },
    ]);
  });

  it('joins the categories of one name, also after a second load', async () => {
    start(true, signedIn());
    await load();
    const loading = catalogue.getServices();
    // The second answer replaces the first, so Storm set disappears. Categories are merged from
    // the last to the first, which puts the product Maple ahead of the children from the services.
    await answer(TREES, { status: true, data: { ...trees, bundles: [] } });
    await loading;
    const { all } = catalogue.categories();
    expect(all).toMatchObject([{ text: 'Planting' }, { text: 'Bundles', selectable: false }]);
    expect(itemsOf(all).map(({ name }) => name)).toEqual(['Maple', 'Stump digging', 'Pruning']);
  });

  it('offers what is no longer sold to those who ask for it', async () => {
    start(true, signedIn());
    await load();
    expect(Object.keys(catalogue.getAllServicesWithDisabled(false))).not.toContain('103');
    expect(Object.keys(catalogue.getAllServicesWithDisabled(true))).toContain('103');
    // who has chosen one must find it in the lead again
    expect([catalogue.service(103), catalogue.service(103, true)?.serviceId]).toEqual([
      undefined,
      103,
    ]);
    expect([101, 103, null].map((id) => catalogue.isDisabledServiceId(id))).toEqual([
      false,
      true,
      false,
    ]);
  });

  it('hands out copies', async () => {
    start(true, signedIn());
    await load();
    // Had this removed the item from the catalogue's own record, the next line would find an empty
    // bundle.
    catalogue.getServiceByid(104).items!.pop();
    expect(catalogue.getServiceByid(104).items).toHaveLength(1);
    expect(catalogue.getServiceByid(1)).toEqual({});
  });

  it('leaves nothing to the next company', async () => {
    start(true, signedIn());
    await load();
    const late = catalogue.getServices();
    const call = await vi.waitFor(() => server.expectOne(TREES));
    // The user signs out while the request is still open, and the answer arrives afterwards. It
    // must fill neither the signals nor the cache.
    TestBed.inject(CoreService).emit('logout');
    call.flush({ status: true, data: trees });
    await late;
    expect(catalogue.loaded()).toBe(false);
    expect(catalogue.categories().all).toEqual([]);
    expect(catalogue._allServices()).toEqual({});
    // The stored copies are removed asynchronously, so their absence may take a moment.
    await vi.waitFor(() =>
      expect(Object.keys(localStorage).filter((key) => key.includes('offline_'))).toEqual([]),
    );
  });

  it('keeps what it has when the server fails, and asks again', async () => {
    start(true, signedIn());
    const callback = vi.fn();
    const first = catalogue.getAllServices(callback);
    // A reply can arrive with HTTP status 200 and still be a refusal, which its own status field
    // tells.
    await answer(ITEMS, { status: false });
    await first;
    expect([callback.mock.calls.length, catalogue.loaded()]).toEqual([0, false]);
    await load();

    start(true);
    const second = catalogue.getAllServices(callback);
    await answer(ITEMS, {}, 500);
    await second;
    // Both calls share this callback: the first had no items and didn't run it, the second ran it
    // with the copy from the device.
    expect(callback).toHaveBeenCalledOnce();
    expect(catalogue.services()).toHaveLength(1);
  });

  it('tells whether the server took a line’s status', async () => {
    start(true, signedIn());
    const error = vi.spyOn(TestBed.inject(AlertService), 'error').mockReturnValue();
    const url = COMPANY + '/estimatesservices/update_status';
    const body = { estimates_services_id: '5', estimates_services_status_id: '0' };
    for (const status of [200, 500]) {
      // Not awaited here, since the promise settles only after the request below is answered.
      const taken = catalogue.changeStatus({ _id: 5, statusId: 0 }, 2);
      const call = await vi.waitFor(() => server.expectOne(url));
      expect(call.request.body).toMatchObject(body);
      call.flush({ status: true }, { status, statusText: 'Answer' });
      // A taken change gives an object and a refused one undefined, so status 0 isn't mistaken for
      // a failure.
      expect(!!(await taken)).toBe(status === 200);
    }
    expect(error).toHaveBeenCalledOnce();
    start(false);
    // Each start builds a new app, so this spy must come after it to reach the AlertService in
    // use.
    vi.spyOn(TestBed.inject(AlertService), 'info').mockReturnValue();
    const held = await catalogue.changeStatus({ _id: 5, statusId: 2 }, 0);
    // The change is only queued, so the line's own status is returned, and nothing is known yet
    // about unfinished lines.
    expect(held).toEqual({ statusId: 2, isNothingLeft: false });
    // The last 13 characters of the address are update_status.
    await vi.waitFor(() => expect(localStorage['quorvin_post_requests']).toContain(url.slice(-13)));
  });
});
