/*
 * Checks how `phoneTracker` takes over and stops a service that has outlived the app. `android`
 * builds a fake plugin around the state of a phone. The tests switch its location off and on
 * between calls, then look at whether the service still runs and which headers it holds.
 */
import type { CallbackError, StartOptions } from '@capgo/background-geolocation';
import { phoneTracker } from './background-tracker';

/** Simulates the Android side of the plugin, with a service that an earlier run of the app has left running. */
function android() {
  const phone = {
    isLocationOn: true,
    isRunning: true,
    headers: { Authorization: 'old' } as object,
  };
  // Kept apart from `isRunning`: the service runs from the beginning, but this run can stop it
  // only after a start has connected to it.
  let isConnected = false;
  const BackgroundGeolocation = {
    async start(options: StartOptions, answer: (_: undefined, error: CallbackError) => void) {
      const refuse = (code: string) => answer(undefined, Object.assign(new Error(), { code }));
      // Checked before the location, so a connected tracker gives this answer even while the
      // location is off, and `stop` doesn't count it as a refusal.
      if (isConnected) return refuse('ALREADY_STARTED');
      if (!phone.isLocationOn) return refuse('NOT_AUTHORIZED');
      isConnected = phone.isRunning = true;
      phone.headers = options.headers ?? {};
    },
    async stop() {
      if (isConnected) isConnected = phone.isRunning = false;
    },
    updateHeaders: async ({ headers }: { headers: object }) => void (phone.headers = headers),
    requestPermissions: async () => ({}),
  };
  const tracker = phoneTracker(async () => ({ BackgroundGeolocation }), 'android');
  const listener = { position: vi.fn(), denied: vi.fn(), failed: vi.fn() };
  const headers = { Authorization: 'new' };
  const settings = { url: '/gps', headers, distanceFilter: 100, notice: { title: '', text: '' } };
  return { phone, tracker, listener, start: () => tracker.start(settings, listener) };
}

describe("Android's tracker", () => {
  it('is stopped by the run that took it over, also while the location is off', async () => {
    const { phone, tracker, start } = android();
    await start();
    expect(phone.headers).toEqual({ Authorization: 'new' });
    phone.isLocationOn = false;
    await tracker.stop();
    expect([phone.isRunning, phone.headers]).toEqual([false, {}]);
  });

  it("loses its token while it can't be reached, and the stop fails until it can", async () => {
    const { phone, tracker, listener, start } = android();
    phone.isLocationOn = false;
    await start();
    expect(listener.denied).toHaveBeenCalled();
    // The start inside `stop` is refused, yet the headers are cleared before it throws.
    await expect(tracker.stop()).rejects.toThrow('may still be running');
    expect([phone.isRunning, phone.headers]).toEqual([true, {}]);

    // Now that inner start connects, so the plugin's stop takes effect.
    phone.isLocationOn = true;
    await tracker.stop();
    expect(phone.isRunning).toBe(false);
  });
});
