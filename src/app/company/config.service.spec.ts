/*
 * Drives the configuration service through a faked server and localStorage. Creating the service
 * already starts a load, which first applies what the device has stored and then waits for a
 * sign-in if there is none. Tests therefore choose the stored entries before start, and answer the
 * request by hand once it appears. The later tests cover what the service hands on to others:
 * language, spinner, menu, documents and geocoding.
 */
import { HttpTestingController } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { CoreService } from '../core/core.service';
import { HttpService } from '../core/http.service';
import { ConfigService } from './config.service';
import { COMPANY, signedIn, startApp, tokenOf } from '../signin/session.testing';

const CONFIGURATION = COMPANY + '/configurations?app=plus';
/**
 * The zone differs from the default, America/Toronto, so a check can tell an applied configuration
 * from none.
 */
const oak = { base_url: 'https://oak.example/', timezone: 'Europe/Paris', gmaps_keys: ['a', 'b'] };

describe('ConfigService', () => {
  let server: HttpTestingController;
  let config: ConfigService;
  let core: CoreService;

  const start = (kept: Record<string, string> = {}) => {
    server = startApp(kept);
    core = TestBed.inject(CoreService);
    config = TestBed.inject(ConfigService);
  };
  const asked = () => vi.waitFor(() => server.expectOne(CONFIGURATION));

  beforeEach(() => {
    localStorage.clear();
    vi.spyOn(console, 'error').mockReturnValue();
  });
  afterEach(() => {
    // A load with a signed-in user also asks for the users; taking those requests out keeps verify
    // from failing on them.
    server.match(COMPANY + '/allUsers');
    server.verify();
    vi.useRealTimers();
    vi.restoreAllMocks();
  });

  it('waits for the sign-in, then loads once and answers everybody who asked', async () => {
    start();
    const callback = vi.fn();
    const answers = [config.loadConfigurations(callback), config.loadConfigurations(callback)];
    // Lets the pending load run on while nobody is signed in.
    await new Promise((resolve) => setTimeout(resolve));
    const http = TestBed.inject(HttpService);
    http.setUrl(COMPANY);
    // The header has to be there before the login event, as a configuration that arrives without
    // it is dropped.
    http.set('authorization', tokenOf());
    core.emit('login', true);
    (await asked()).flush(oak);
    expect(await Promise.all(answers)).toEqual([true, true]);
    // Both calls wait for the same promise, hence one request, but each runs its own callback
    // after it.
    expect(callback).toHaveBeenCalledTimes(2);
    expect([config.url(), config.timezone(), config.done()]).toEqual([
      oak.base_url,
      oak.timezone,
      true,
    ]);
    // The device keeps the configuration as the server sent it, not the values read from it.
    expect(JSON.parse(localStorage['quorvin_configurations'])).toEqual(oak);
    expect(core.completed('config')).toBe(true);
  });

  it('answers after a failed load too, and loads again by itself', async () => {
    // With faked timers the pause before the next attempt passes at once.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    start(signedIn());
    const first = config.loadConfigurations();
    (await asked()).flush({}, { status: 500, statusText: 'Down' });
    expect(await first).toBe(false);
    // A failure is not followed by a request straight away; the next one is due after RETRY_DELAY,
    // 5000 ms.
    server.expectNone(CONFIGURATION);
    vi.advanceTimersByTime(5000);
    (await asked()).flush(oak);
    await core.onComplete('config');
  });

  it('starts with the stored configuration', async () => {
    start({ ...signedIn(), quorvin_configurations: JSON.stringify(oak) });
    // Completes from the stored copy alone, as the server hasn't answered yet.
    await core.onComplete('config');
    expect(config.timezone()).toBe(oak.timezone);
    (await asked()).error(new ProgressEvent('error'));
  });

  it('forgets the company at sign-out, also what is still on its way', async () => {
    start({ ...signedIn(), quorvin_configurations: JSON.stringify(oak) });
    await core.onComplete('config');
    // Joins the load that the constructor began, so its result tells what became of the request
    // under way.
    const loading = config.loadConfigurations();
    const call = await asked();
    core.emit('logout');
    // Only this late answer has a support email; if the field is still empty afterwards, the
    // answer was not applied.
    call.flush({ ...oak, support_email: 'help@oak.example' });
    expect(await loading).toBe(false);
    expect([config.url(), config.supportEmail(), config.done()]).toEqual(['', '', false]);
    expect(config.timezone()).toBe('America/Toronto');
    expect([localStorage['base_url'], core.completed('config')]).toEqual([undefined, undefined]);
    // Takes out a sign-out request, if there is one, before verify looks for open requests.
    server.match(COMPANY + '/auth/logout');
  });

  it('switches the language for the eye and for screen readers', async () => {
    start();
    await config.set('ar');
    const { dir, lang } = document.documentElement;
    expect([dir, lang, document.body.className]).toEqual(['rtl', 'ar', 'rtl']);
    expect(localStorage['quorvin_lang']).toBe('ar');
    // Of two switches at once the later one has to win. The app's code sp becomes es in the
    // document, the standard code for Spanish.
    await Promise.all([config.set('fr'), config.set('sp')]);
    expect(document.documentElement.lang).toBe('es');
    expect(document.body.className).toBe('');
  });

  it('shows the spinner until the last hold ends', () => {
    start();
    // Each call returns the function that ends its own hold, so the spinner stays after the first
    // and goes with the second.
    const [first, second] = [config.addSpinner(), config.addSpinner()];
    first();
    expect(config.showSpinner()).toBe(true);
    second();
    expect(config.showSpinner()).toBe(false);
    // This hold is never ended, so only the reset can take the spinner away.
    config.addSpinner();
    core.emit('spinner', true);
    config.resetSpins();
    expect(config.showSpinner()).toBe(false);
  });

  it('closes the action menu on a step back, and then listens no more', () => {
    start();
    const listening = vi.spyOn(window, 'addEventListener');
    const ended = vi.spyOn(window, 'removeEventListener');
    config.menu.set([{ name: 'edit', click: vi.fn() }]);
    // Effects run on a tick, so each change of the menu needs one before the next step.
    TestBed.tick();
    // Replacing an open menu must not add a second listener: the counts at the end are one added
    // and one removed.
    config.menu.set([{ name: 'copy', click: vi.fn() }]);
    TestBed.tick();
    window.dispatchEvent(new PopStateEvent('popstate'));
    expect(config.menu()).toEqual([]);
    TestBed.tick();
    const counts = [listening, ended].map(
      ({ mock }) => mock.calls.filter(([name]) => name === 'popstate').length,
    );
    expect(counts).toEqual([1, 1]);
  });

  it('opens an estimate’s document by its digest', async () => {
    start();
    // The document's address is built on the company's url, which is empty without a
    // configuration.
    config.url.set(oak.base_url);
    const navigate = vi.spyOn(TestBed.inject(Router), 'navigate');
    await config.showPdf({ leadId: 12, clientId: 7 });
    const url = `${oak.base_url}payments/estimate/93917968ff11c3e0548194be1685ad60`;
    expect(navigate).toHaveBeenCalledWith(['/pdf'], { queryParams: { url } });
  });

  // Each row gives the end of the title, the server's answer and the latitude expected from it.
  it.each([
    ['the place', { status: 'OK', results: [{ geometry: { location: { lat: 1, lng: 2 } } }] }, 1],
    ['0, 0 when there is none', { status: 'ZERO_RESULTS', results: [] }, 0],
  ])('finds where an address lies: %s', async (_, reply, lat) => {
    start();
    config.gmapsKeys.set(['a', 'b']);
    const found = config.geocodeAddress({ street: '1 Oak & Elm', city: 'Ayr' });
    const call = await vi.waitFor(() => server.expectOne(({ url }) => url.includes('/geocode/')));
    // The ampersand must arrive as part of the address instead of starting a new parameter, and
    // the missing state and zip leave no stray commas.
    expect(call.request.params.get('address')).toBe('1 Oak & Elm, Ayr');
    call.flush(reply);
    expect((await found).lat).toBe(lat);
    // The keys take turns: if the request carried a, the next one is b, and the other way round.
    expect(config.getKey()).not.toBe(call.request.params.get('key'));
  });
});
