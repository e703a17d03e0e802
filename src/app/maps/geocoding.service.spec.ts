/*
 * Runs address, country and route look-ups against a fake HTTP server, and checks both the
 * requests that go out and what callers get for each kind of reply. A look-up is started without
 * awaiting it, its pending request is fetched with `asked` and answered with `flush`, and then the
 * promise is awaited. Awaiting it before the flush would hang the test.
 */
import type { HttpTestingController } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { environment } from '../core/environment';
import { ConfigService } from '../company/config.service';
import { signedIn, startApp } from '../signin/session.testing';
import { GeocodingService } from './geocoding.service';
import { MapProviderService } from './map-provider.service';

const canada = { long_name: 'Canada', short_name: 'CA', types: ['country'] };
const result = {
  formatted_address: 'Elm Street, Canada',
  geometry: { location: { lat: 44, lng: -79 } },
  address_components: [{ long_name: 'Elm Street', types: ['route'] }, canada],
};

describe('the map provider', () => {
  let server: HttpTestingController;
  let geocoding: GeocodingService;
  // Fails unless exactly one matching request is pending, and takes that one off the queue, so a
  // test can call it again for its next request.
  const asked = () => server.expectOne(({ url }) => url.startsWith(environment.maps_url));

  beforeEach(() => {
    // `lookUp` logs a failure before it turns it into an empty list, so the error cases would
    // clutter the test output.
    vi.spyOn(console, 'error').mockImplementation(() => undefined);
    // the worst case: the provider has the company server's host
    server = startApp({ ...signedIn(), http_url: new URL('/app', environment.maps_url).href });
    TestBed.inject(ConfigService).gmapsKeys.set(['oak']);
    geocoding = TestBed.inject(GeocodingService);
  });
  afterEach(() => {
    localStorage.clear();
    vi.restoreAllMocks();
  });

  it("tells the address at a position, for the company's key and without the user's token", async () => {
    const onFound = vi.fn();
    const found = geocoding.getAddressByLatLng(44.1, -79.25, onFound);
    const call = asked();
    expect(call.request.params.toString()).toBe('latlng=44.1,-79.25&key=oak&language=en');
    expect(call.request.headers.keys()).toEqual([]);
    call.flush({ status: 'OK', results: [result] });
    // The latitude is that of the result, 44, not the 44.1 that was asked for.
    expect(await found).toMatchObject({ address: 'Elm Street', latitude: 44 });
    expect(onFound).toHaveBeenCalledWith(await found);
  });

  // A refusal can come with status 200, so the body's `status` counts too. The 401 must also end
  // as an empty record rather than a rejection.
  it.each([
    ['knows nothing', { status: 'ZERO_RESULTS', results: [] }, 200],
    ['refuses the key', { status: 'REQUEST_DENIED' }, 200],
    ['speaks of a token', { message: 'Expired Token' }, 401],
  ])('gives an empty record when it %s', async (_, reply, status) => {
    const onFound = vi.fn();
    const found = geocoding.getAddressByLatLng(44, -79, onFound);
    asked().flush(reply, { status, statusText: '-' });
    expect(await found).toEqual({});
    expect(onFound).not.toHaveBeenCalled();
  });

  it('tells the country, also before a company has given its keys', async () => {
    TestBed.inject(ConfigService).gmapsKeys.set([]);
    // 0, 0 stands for a missing position and sends nothing: a request from here would make `asked`
    // find two below and fail.
    expect(await geocoding.getCountryByLatLng(0, 0)).toBeUndefined();
    const found = geocoding.getCountryByLatLng(44, -79);
    const call = asked();
    expect(call.request.params.get('key')).toBe(environment.google_maps);
    call.flush({ status: 'OK', results: [result] });
    expect(await found).toEqual(canada);
  });

  it('tells "no way" from a refusal', async () => {
    const request = {
      origin: { lat: 44, lng: -79 },
      destination: 'Elm Street',
      waypoints: ['Oak | Ash', 'Fir'],
      departure: new Date(90_000),
    };
    const none = TestBed.inject(MapProviderService).directions(request);
    const call = asked();
    // A pipe separates waypoints, so the one inside "Oak | Ash" becomes a space, which leaves
    // three in a row. The departure goes out in seconds: 90,000 ms become 90.
    expect(
      ['origin', 'waypoints', 'departure_time'].map((name) => call.request.params.get(name)),
    ).toEqual(['44,-79', 'optimize:true|Oak   Ash|Fir', '90']);
    call.flush({ status: 'ZERO_RESULTS', routes: [] });
    expect(await none).toBeUndefined();

    const refused = TestBed.inject(MapProviderService).directions(request);
    // An empty `routes` alone doesn't mean "no way": with any status like this one the caller gets
    // a rejection that names it.
    asked().flush({ status: 'OVER_QUERY_LIMIT', routes: [] });
    await expect(refused).rejects.toThrow('OVER_QUERY_LIMIT');
  });
});
