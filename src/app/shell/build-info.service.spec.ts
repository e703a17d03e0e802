/*
 * Runs the build info service against a fake HTTP backend. `start` rebuilds the injector, so a
 * second call acts as a restart of the app, after which the data must come from `localStorage`.
 */
import { provideHttpClient } from '@angular/common/http';
import { HttpTestingController, provideHttpClientTesting } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { CoreService } from '../core/core.service';
import { environment } from '../core/environment';
import { BuildInfoService } from './build-info.service';

const start = () => {
  TestBed.resetTestingModule();
  TestBed.configureTestingModule({ providers: [provideHttpClient(), provideHttpClientTesting()] });
  const build = TestBed.inject(BuildInfoService);
  build.loadInfo();
  return build;
};

afterEach(() => vi.restoreAllMocks());

it('without network the build is known from the last start', () => {
  localStorage.clear();
  start();
  const file = { buildDate: '21.03 17:52 UTC', version: '9.9.9' };
  TestBed.inject(HttpTestingController)
    .expectOne(({ url }) => url.startsWith('assets/build-info.json'))
    .flush(file);

  // From here the service takes its offline branch and reads the copy stored when the answer was
  // flushed.
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  expect(start().buildInfo()).toMatchObject({ ...file, webAppVersion: environment.web_version });
  expect(TestBed.inject(CoreService).version).toBe(environment.web_version);
});

it('every fifth tap shows it', async () => {
  const show = vi.spyOn(window, 'alert').mockReturnValue();
  const build = start();
  // The counter runs 1, 2, 3, 4, 0 and alerts at 0; taps six to nine bring it back to 4, so there
  // is one alert.
  for (let tap = 1; tap <= 9; tap++) await build.showBuildInfo();
  expect(show).toHaveBeenCalledOnce();
  // The request was never answered, so the initial value is still there.
  expect(show.mock.calls[0][0]).toContain('"buildDate": "local"');
});
