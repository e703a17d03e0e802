/*
 * Runs the client of the form service against a fake device whose server answers by path, to check
 * which token goes out, what a failure turns into and how long the configuration lasts. A path
 * without an entry in `answers` gives 404. Where a test doesn't call `use`, the first request has
 * to fetch the configuration from `/formio_config`.
 */
import { TestBed } from '@angular/core/testing';
import { Answer, Device, stored } from '../offline.testing';
import { FormServerService } from './form-server.service';

const config = (token: string) => ({
  projectUrl: 'https://forms.example/oak',
  token,
  forms: {},
  formProperties: {},
});

describe('the form service', () => {
  let device: Device;
  let answers: Record<string, Answer>;
  const forms = () => TestBed.inject(FormServerService);
  const asked = () => device.server.paths;

  beforeEach(() => {
    vi.spyOn(console, 'error').mockReturnValue();
    device = new Device();
    answers = { '/oak/form/f1': { _id: 'f1' }, '/formio_config': config('new') };
    // With `??` a status of 0 gets through as it is; `||` would turn it into 404, and silence into
    // a refusal.
    device.server.answer = (path) => answers[path] ?? 404;
  });
  afterEach(() => vi.restoreAllMocks());

  it('gets its own token and never that of the company', async () => {
    const sent = vi.spyOn(device.server, 'handle');
    forms().use(config('own'));
    expect((await forms().definition('f1')).data).toEqual({ _id: 'f1' });
    const [{ url, headers }] = sent.mock.lastCall!;
    expect([url, headers.keys(), headers.get('x-jwt-token')]).toEqual([
      'https://forms.example/oak/form/f1',
      ['x-jwt-token'],
      'own',
    ]);
  });

  it('is found by the configuration, which is renewed once when its token is no longer taken', async () => {
    answers['/oak/form/f1'] = 401;
    // No configuration is known yet, so both calls wait for one shared renewal. The 401 that
    // follows ends them, as a request renews only once.
    const both = [forms().definition('f1'), forms().definition('f1')];
    expect(await Promise.all(both)).toEqual([{ failure: 'silence' }, { failure: 'silence' }]);
    expect(asked().filter((path) => path === '/formio_config')).toHaveLength(1);
    // Now there is a configuration, so its token is tried first, refused, renewed and tried a last
    // time.
    await forms().definition('f1');
    expect(asked().slice(-3)).toEqual(['/oak/form/f1', '/formio_config', '/oak/form/f1']);
  });

  it('gets the time that a form with photos needs on a slow line', async () => {
    forms().use(config('own'));
    answers['/oak/form/f1/submission'] = { _id: 's1' };
    const sent = vi.spyOn(device.server, 'handle');
    await forms().submit('f1', '', { data: { photo: 'x'.repeat(400_000) } }, true);
    expect(sent.mock.lastCall![0].timeout).toBeGreaterThan(120_000);
  });

  it.each([
    [404, 'refused'],
    [0, 'silence'],
    [502, 'silence'],
  ])('that answers with status %i gives "%s"', async (status, failure) => {
    forms().use(config('own'));
    answers['/oak/form/f1/submission/s1'] = status;
    expect(await forms().submission('f1', 's1')).toMatchObject({ failure });
  });

  it('is known without network after a new start, and forgotten at sign-out', async () => {
    forms().use(config('own'));
    // `use` doesn't wait for the store, so a new start before this point could find nothing kept.
    await vi.waitFor(() => expect(stored('formio_config')).toEqual(config('own')));
    device.start();
    await device.online(false);
    expect(await forms().definition('f1')).toEqual({ failure: 'offline' });
    expect(forms().config()).toEqual(config('own'));
    device.signOut();
    expect(forms().config()).toBeNull();
  });
});
