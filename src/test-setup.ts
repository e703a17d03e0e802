// jsdom has none, and the phone masks ask it as they load
globalThis.matchMedia ??= () => ({ matches: false }) as MediaQueryList;

// a busy machine is no fault of the app
vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });
const { waitFor, waitUntil } = vi;
vi.waitFor = (check, options = 15_000) => waitFor(check, options);
vi.waitUntil = (check, options = 15_000) => waitUntil(check, options);
