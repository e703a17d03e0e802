/*
 * Checks when `BrowserService` opens a page anew, when it reports that the user is back, and which
 * addresses it refuses. `phone` gives it a platform and a stub window, which writes opened
 * addresses and closings into `steps`. The tests then play the browser's part: they call the
 * handlers in `events`, move the fake clock past the load time, and compare the steps.
 */
import { TestBed } from '@angular/core/testing';
import { BrowserService } from './browser.service';
import { PLATFORM, PlatformName } from './platform/platform';
import { SITE_WINDOW, SiteEvents, SiteWindowAbility } from './platform/site-window';

const PAGE = 'https://calendar.example/authorize';

function phone(platform: PlatformName) {
  const site = {
    steps: [] as string[],
    events: undefined as SiteEvents | undefined,
    // Has to call `address`, because `openSite` checks and remembers the address inside that
    // callback. A refused one throws here, before it gets into `steps`.
    async open(address, events) {
      site.steps.push(await address());
      site.events = events;
    },
    async close() {
      site.steps.push('close');
    },
  } satisfies SiteWindowAbility & Record<string, unknown>;
  TestBed.configureTestingModule({
    providers: [
      { provide: PLATFORM, useValue: platform },
      { provide: SITE_WINDOW, useValue: site },
    ],
  });
  return { site, browser: TestBed.inject(BrowserService), finish: vi.fn() };
}

describe('BrowserService', () => {
  beforeEach(() => vi.useFakeTimers());
  afterEach(() => vi.useRealTimers());

  it('opens a page that never comes three times more on iOS, and finishes once', async () => {
    const { site, browser, finish } = phone('ios');
    const address = vi.fn(async () => PAGE);
    await browser.openSite(address, finish);
    // One millisecond short of the 2100 that an empty window is given.
    await vi.advanceTimersByTimeAsync(2099);
    expect(site.steps).toEqual([PAGE]);
    await vi.advanceTimersByTimeAsync(60_000);
    // Reopenings at 2100, 4200 and 6300 ms use up the three tries, so the rest of the minute adds
    // nothing.
    expect(site.steps).toEqual([PAGE, 'close', PAGE, 'close', PAGE, 'close', PAGE]);
    site.events?.finished();
    expect(finish).toHaveBeenCalledOnce();
    // A reopening passes on the text that the first call got, so the address is fetched only once.
    expect(address).toHaveBeenCalledOnce();
  });

  it.each([
    ['the page comes', 'ios', 3, 'loaded'],
    ['the user closes it before the page has come', 'ios', 3, 'finished'],
    ['there are no tries', 'ios', 0, null],
    ['it is not iOS', 'android', 3, null],
  ] as const)('opens once when %s', async (_, platform, tries, event) => {
    const { site, browser, finish } = phone(platform);
    await browser.openSite(PAGE, finish, tries);
    // Still before 2100 ms, so an event comes while the reopening is pending, and has to cancel
    // it.
    await vi.advanceTimersByTimeAsync(1000);
    if (event) site.events?.[event]();
    await vi.advanceTimersByTimeAsync(60_000);
    expect(site.steps).toEqual([PAGE]);
    expect(finish).toHaveBeenCalledTimes(event === 'finished' ? 1 : 0);
  });

  it('finishes when the browser does not open again', async () => {
    const { site, browser, finish } = phone('ios');
    await browser.openSite(PAGE, finish);
    // Replaced after the first opening, so only the reopening fails. Nobody awaits the timer:
    // `reopen` catches the error and calls `finish` itself.
    site.open = () => Promise.reject(new Error('Unable to display URL'));
    await vi.advanceTimersByTimeAsync(2100);
    expect(finish).toHaveBeenCalledOnce();
  });

  it.each(['javascript:alert(1)//https://a.example', 'intent://scan', '/settings', ''])(
    'does not open "%s"',
    async (address) => {
      const { site, browser } = phone('android');
      await expect(browser.openSite(address)).rejects.toThrow();
      expect(site.steps).toEqual([]);
    },
  );
});
