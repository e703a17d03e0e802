/*
 * Tests that run CrashlyticsService against a recorder in place of the phone's crash service and
 * compare the calls it received. loadPage builds a fresh service, as a new page load does, while
 * session storage carries over from one load to the next within a test. The service sends its
 * reports without awaiting them, so a test lets pending promises finish before it reads the
 * recorder.
 */
import { TestBed } from '@angular/core/testing';
import { CrashlyticsService } from './crashlytics.service';
import { APP_LIFE } from './platform/app-life';
import { CRASH_REPORTS } from './platform/crash-reports';
import { RecordingCrashReports } from './platform/recording.testing';

const user = {
  companyUrl: 'https://oak.example/',
  name: 'Zoë',
  email: 'zoe@oak.example',
  roles: { estimator: true },
};
const settled = () => new Promise((resolve) => setTimeout(resolve));
/**
 * The listener that initCrashLytics hands to the stubbed app life. Each loadPage replaces it, so
 * it can be called only after a load.
 */
let setActive: (isActive: boolean) => void;

function loadPage(phone: RecordingCrashReports | null): CrashlyticsService {
  TestBed.resetTestingModule().configureTestingModule({
    providers: [
      { provide: CRASH_REPORTS, useValue: phone },
      { provide: APP_LIFE, useValue: { onActive: (tell: typeof setActive) => (setActive = tell) } },
    ],
  });
  const service = TestBed.inject(CrashlyticsService);
  service.initCrashLytics(() => user);
  return service;
}

beforeEach(() => sessionStorage.clear());
afterEach(() => vi.restoreAllMocks());

it.each([true, false])('asks once a run whether the last one crashed (%s)', async (crashed) => {
  const phone = Object.assign(new RecordingCrashReports(), { crashed });
  loadPage(phone);
  setActive(false);
  setActive(true);
  await settled();
  loadPage(phone); // after a long pause
  await settled();

  // The first load, the two changes of app state and the second load switch reporting on once
  // each, which makes 4. The flag in session storage lets only one of them go on to ask about a
  // crash.
  expect(phone.given('enable')).toHaveLength(4);
  expect(phone.given('didCrashOnPreviousExecution')).toHaveLength(1);
  const userId =
    'company url: https://oak.example/ user name: Zoë user email: zoe@oak.example' +
    ' user role: {"estimator":true} additionalInfo: user id there';
  const report = [
    ['setCustomKey', { key: 'on_service_init', value: 'some value', type: 'string' }],
    ['setUserId', { userId }],
    ['log', { message: 'on service init previous run was crashed' }],
  ];
  expect(phone.calls.filter((call) => call.length > 1)).toEqual(crashed ? report : []);
});

it('a call that fails stops neither the others nor the next report', async () => {
  const logged = vi.spyOn(console, 'error').mockReturnValue();
  const phone = new RecordingCrashReports();
  phone.failing.add('setCustomKey').add('recordException');
  const service = loadPage(phone);
  for (const text of ['first', 'second']) {
    service.setCrushReport.next({
      customKeyOptions: service.createCustomKeyOptions('key', text),
      crashLogOptions: service.createLogOptions(text),
    });
    await service.recordExceptionWithStacktrace('no error, no stack');
  }
  expect(phone.given('log')).toEqual([{ message: 'first' }, { message: 'second' }]);
  // In each of the two rounds the custom key and the exception fail and are logged separately: 2 ×
  // 2 = 4.
  expect(logged).toHaveBeenCalledTimes(4);
});

// The two engines write stack frames differently, but both must give the same frame; the column,
// 34, is dropped.
it.each([
  ['Android', 'Error: no\n    at load (https://localhost/main.js:12:34)'],
  ['iOS', 'load@https://localhost/main.js:12:34'],
])('an exception on %s goes out with its frames', async (_, stack) => {
  const phone = new RecordingCrashReports();
  await loadPage(phone).recordExceptionWithStacktrace(Object.assign(new Error('no'), { stack }));
  expect(phone.given('recordException')).toEqual([
    {
      message: 'This is a non-fatal message.',
      stacktrace: [{ functionName: 'load', fileName: 'https://localhost/main.js', lineNumber: 12 }],
    },
  ]);
});

// Float is tried first, so even 5 is a float. 16,777,217 is 2 ** 24 + 1, which single precision
// would round, so it becomes an int; from 2 ** 31 on, such a number is a long.
it.each([
  [5, 'float'],
  [0.5, 'float'],
  [0.1, 'double'],
  [16_777_217, 'int'],
  [-(2 ** 31 - 1), 'int'],
  [2 ** 31 + 1, 'long'],
  [true, 'boolean'],
  ['5', 'string'],
  [null, undefined],
])('the value %j is sent as %s', (value, type) => {
  expect(loadPage(null).createCustomKeyOptions('key', value)?.type).toBe(type);
});

it.each([NaN, Infinity])('%d is refused', (value) => {
  expect(() => loadPage(null).createCustomKeyOptions('key', value)).toThrow('not a number');
});
