// its dates extend `Date`: loaded first under a faked clock, they would ignore their zone from then on
import '@date-fns/tz';
// the compiler checks a dialog's options by this registry, also when only some tests are built
import type {} from './app/shell/dialog-registry';

const [realTimeout, realInterval] = [setTimeout, setInterval];
const timers = new Set<ReturnType<typeof setTimeout>>();
/** Sets a timer by `set`, and notes it, to be cleared when the file is over. */
const noted =
  (set: typeof setTimeout) =>
  (...timer: Parameters<typeof setTimeout>) => {
    const id = set(...timer);
    timers.add(id);
    return id;
  };
globalThis.setTimeout = Object.assign(noted(realTimeout), realTimeout);
// the timers of RxJS are intervals, such as the time limits of requests
globalThis.setInterval = Object.assign(noted(realInterval), realInterval);

// jsdom has none, and the phone masks ask it as they load
globalThis.matchMedia ??= () => ({ matches: false }) as MediaQueryList;

// nor does it lay anything out
globalThis.ResizeObserver ??= class {
  observe = () => undefined;
  unobserve = () => undefined;
  disconnect = () => undefined;
};

// a busy machine is no fault of the app
vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });
const { waitFor, waitUntil } = vi;
vi.waitFor = (check, options = 15_000) => waitFor(check, options);
vi.waitUntil = (check, options = 15_000) => waitUntil(check, options);

// the files of tests share one window: what one has left there is gone for the next
beforeAll(() => {
  localStorage.clear();
  document.body.className = '';
  document.body.replaceChildren();
});

// what a test's app has begun to write is written before the next test empties the storage
afterEach(() => new Promise<void>((resolve) => realTimeout(resolve)));

// what a test's app has put off, or a script that it has asked for, must not come when its file is over
afterAll(async () => {
  vi.useRealTimers();
  const clearTimers = () => timers.forEach((id) => clearTimeout(id));
  clearTimers();
  await vi.dynamicImportSettled();
  // a file that is still being read is stored in several steps, and the next file's app would find it waiting
  await new Promise((resolve) => realTimeout(resolve, 50));
  clearTimers(); // those that were set meanwhile
  [globalThis.setTimeout, globalThis.setInterval] = [realTimeout, realInterval];
});
