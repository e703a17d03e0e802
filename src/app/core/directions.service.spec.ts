/*
 * Checks which way a ride takes: an app on a phone, or else the web page. Each test builds a
 * device whose fake launcher, browser and alert box write to one list. Comparing the whole list
 * shows what the user got, in which order, and that nothing else opened.
 */
import { TestBed } from '@angular/core/testing';
import { DirectionsService } from './directions.service';
import { BROWSER } from './platform/browser';
import { LAUNCHER } from './platform/launcher';
import { PLATFORM, PlatformName } from './platform/platform';

/** Sets up a device whose installed apps `answers` decides on, and records what its user gets to see. */
function device(platform: PlatformName, answers: (url: string) => boolean = () => true) {
  const seen: string[] = [];
  vi.stubGlobal('alert', (text: string) => seen.push(text));
  // A false answer records nothing; otherwise `push` returns the new length, at least 1, so the
  // launch counts as done. An answer that throws rejects the promise.
  const launch = async (url: string) => answers(url) && !!seen.push(`app ${url}`);
  TestBed.configureTestingModule({
    providers: [
      { provide: PLATFORM, useValue: platform },
      { provide: LAUNCHER, useValue: { launch } },
      { provide: BROWSER, useValue: { openPage: (url: string) => seen.push(`page ${url}`) } },
    ],
  });
  return { seen, directions: TestBed.inject(DirectionsService) };
}

afterEach(() => vi.unstubAllGlobals());

// Only 0, 0 counts as unknown, so longitude 0 alone keeps its position; '' and undefined parse to
// NaN and drop it.
it.each([
  [44.3, '-79.70', '@44.3,-79.7'],
  [51.48, 0, '@51.48,0'],
  [44.3, undefined, ''],
  ['', '', ''],
  ['0.000', 0, ''],
])('a browser leads to %j, %j while the tap still counts', (lat, long, position) => {
  const { seen, directions } = device('web');
  // Without `await`, the check below passes only if the page opens before the service first waits.
  // Browsers may block a window that opens later than the tap.
  void directions.ride('Elm & Oak #2', lat, long);
  expect(seen).toEqual([
    `page https://maps.google.com/maps?daddr=Elm%20%26%20Oak%20%232${position}`,
  ]);
});

it.each([
  ['comgooglemaps:', () => true],
  ['maps:', (url: string) => url.startsWith('maps:')],
])('an iPhone opens only the best app that it has: %s', async (scheme, answers) => {
  const { seen, directions } = device('ios', answers);
  await directions.ride('Elm', 44, -79);
  expect(seen).toEqual([expect.stringContaining(`app ${scheme}//?daddr=Elm@44,-79&`)]);
});

// Apps that all decline and a launch that throws end alike: one alert, then the web page.
it.each([
  ['No navigation app', () => false],
  [
    'refused',
    () => {
      throw new Error('refused');
    },
  ],
])('a phone says "%s", and shows the way on the web', async (reason, answers) => {
  const { seen, directions } = device('android', answers);
  await directions.ride('Elm');
  expect(seen).toEqual([
    `Error launching navigator"${reason}"`,
    'page https://maps.google.com/maps?daddr=Elm',
  ]);
});
