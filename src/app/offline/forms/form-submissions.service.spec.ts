/*
 * Sends filled forms through the queue to one fake server that plays both the form service and the
 * company, and compares what arrives there and in which order. A form takes two requests, first
 * its answers and then its report, and the tests let either of them fail to see what is sent
 * again. They steer the server by giving `formService` and `company` another function, also while
 * forms wait, and empty `server.log` where only the later requests count.
 */
import { TestBed } from '@angular/core/testing';
import type { WaitingPath } from '../calls';
import { ChangesService } from '../changes.service';
import { Answer, Device, Server, stored } from '../offline.testing';
import { FormServerService } from './form-server.service';
import type { QueuedFormSubmission } from './form-submission';
import { FormSubmissionsService } from './form-submissions.service';

const FORMS = '/forms/form';
/**
 * The kind doubles as the form's id. Both kinds belong to job 5, so a later form replaces a
 * waiting one of its own kind and leaves the other alone.
 */
const jobForm = (kind: 'safety' | 'finish', note: string): QueuedFormSubmission => ({
  ...{ job_id: 5, kind, _fid: kind, _submitionId: '', body: { data: { note } } },
  report: {
    path: `/jobs/${kind === 'safety' ? 'start' : 'stop'}/5`,
    body: { form_id: kind, used_as: kind },
  },
});
const clockForm = (id: string): QueuedFormSubmission => ({
  ...{ kind: 'other', _fid: id, _submitionId: '', body: { data: {} } },
  report: { path: '/formio/submission', body: { form_id: id } },
});

describe('a filled form', () => {
  let device: Device;
  let server: Server;
  let formService: (path: string, body: { data: object }) => Answer | Promise<Answer>;
  let company: (path: string) => Answer;
  const submit = (...sent: Parameters<FormSubmissionsService['submit']>) =>
    TestBed.inject(FormSubmissionsService).submit(...sent);
  const change = (path: WaitingPath, body = {}) => TestBed.inject(ChangesService).send(path, body);
  // Requests without a body, such as reads, are left out. A report has no `data`, so its note is
  // undefined, which tells it from the form itself.
  const notes = () =>
    server.log.flatMap(([, path, body]) => (body ? [[path, body.data?.note]] : []));
  const allSent = () => vi.waitFor(() => expect(stored('formSubmitted')).toBeNull());

  beforeEach(() => {
    vi.spyOn(console, 'error').mockReturnValue();
    device = new Device();
    server = device.server;
    // The id is made from the form's id in the path: `/forms/form/safety/submission` gives `of
    // safety`. Its space becomes `%20` once the id is part of a path.
    formService = (path) => ({ _id: `of ${path.split('/')[3]}` });
    company = () => ({ status: true });
    server.answer = (path, body) =>
      path.startsWith(FORMS) ? formService(path, body) : company(path);
    // Without this the first form would ask `/formio_config`, get a reply that has no
    // `projectUrl`, and wait instead of being sent.
    const config = { projectUrl: 'https://forms.example/forms', token: 't' };
    TestBed.inject(FormServerService).use({ ...config, forms: {}, formProperties: {} });
  });
  afterEach(() => vi.restoreAllMocks());

  it('goes to the form service, and then the company hears of it', async () => {
    expect(await submit(jobForm('safety', 'a'))).toEqual({ end: 'taken' });
    const [[asForm, , form], [asUser, path, report]] = server.log;
    expect([asForm, form.data, asUser, path]).toEqual([
      null,
      { note: 'a' },
      'ann',
      '/jobs/start/5',
    ]);
    expect(report).toMatchObject({ used_as: 'safety', submission_id: 'of safety' });
    await allSent();
  });

  it('keeps the order of its job, and gives way to a later version', async () => {
    await device.online(false);
    // The finish form is queued between the two versions of the safety form. So 'b' has to take
    // the place of 'a': added at the end, it would be sent after the finish form.
    for (const note of ['a', 'b']) {
      expect(await submit(jobForm('safety', note))).toEqual({ end: 'waiting' });
      if (note === 'a') await submit(jobForm('finish', 'c'));
    }
    await change('/jobs/stop_summary/5');
    await change('/estimatesservices/update_status', { estimates_services_id: '1', job_id: 5 });
    // The refused start has to hold back the rest of job 5, which waits behind it.
    company = (path) => (path === '/jobs/start/5' ? 403 : { status: true });
    await device.online(true);
    const start = [
      [`${FORMS}/safety/submission`, 'b'],
      ['/jobs/start/5', undefined],
    ];
    expect(notes()).toEqual(start);
    expect(device.replay.refused()).toHaveLength(1);

    company = () => ({ status: true });
    await device.replay.sync();
    // The safety form itself isn't sent again, as the form service has it. Only its report is
    // repeated, and then the rest follows in the order of the job.
    expect(notes().slice(2)).toEqual([
      ['/jobs/start/5', undefined],
      [`${FORMS}/finish/submission`, 'c'],
      ['/jobs/stop/5', undefined],
      ['/jobs/stop_summary/5', undefined],
      ['/estimatesservices/update_status', undefined],
    ]);
    await allSent();
  });

  it('is reported alone when the app has ended after the first step', async () => {
    server.waitWith('/jobs/start/5');
    void submit(jobForm('safety', 'a'));
    await vi.waitFor(() => expect(server.log).toHaveLength(2));
    server.answer = company;
    device.start();
    await device.replay.sync();
    expect(notes().map(([path]) => path)).toEqual([
      `${FORMS}/safety/submission`,
      ...['/jobs/start/5', '/jobs/start/5'],
    ]);
    // The report keeps its `request_mark` across the new start, so that the second can be
    // recognised as a repetition of the first.
    const marks = server.bodiesOf('/jobs/start/5').map(({ request_mark }) => request_mark);
    expect(marks[1]).toBe(marks[0]);
  });

  it('that may have arrived is edited, not made anew, when it is filled again', async () => {
    formService = () => 0;
    expect(await submit(jobForm('safety', 'a'))).toEqual({ end: 'waiting' });
    await device.online(false);
    await submit(jobForm('safety', 'b'));
    server.log.length = 0;
    formService = () => ({ _id: 's1' });
    await device.online(true);
    // It isn't known whether 'a' has arrived, so the first request asks for a new submission once
    // more and learns the id s1. The second changes that submission, and only then is it reported.
    expect(notes()).toEqual([
      [`${FORMS}/safety/submission`, 'b'],
      [`${FORMS}/safety/submission/s1`, 'b'],
      ['/jobs/start/5', undefined],
    ]);
  });

  it('is still the same one when the user sends it again after the end of the app', async () => {
    await submit(clockForm('in'), { mark: 'first' });
    const again = { ...clockForm('in'), body: { data: { note: 'b' } } };
    await submit(again, { mark: 'second', earlier: 'first' });
    const made = server.bodiesOf(`${FORMS}/in/submission`).map(({ request_mark }) => request_mark);
    // The new try goes out under the mark of the earlier one and not under 'second', or the form
    // service could take it for another submission.
    expect(made).toEqual(['first', 'first']);
    expect(notes().slice(-2)).toEqual([
      [`${FORMS}/in/submission/of%20in`, 'b'],
      ['/formio/submission', undefined],
    ]);
  });

  it.each(['the form service', 'the company'])(
    'that %s refuses is given back to be mended',
    async (who) => {
      const refusal = { status: false, message: 'No', details: [{ context: { label: 'Name' } }] };
      vi.spyOn(server, 'handle');
      if (who === 'the company') company = () => refusal;
      else formService = () => 400;
      const end = await submit(clockForm('in'));
      expect(end).toMatchObject({
        end: 'refused',
        ...(who === 'the company' && { message: 'a.formIsInvalid Name' }),
      });
      expect([stored('formSubmitted'), device.told]).toEqual([null, []]);

      [company, formService] = [() => ({ status: true }), () => ({ _id: 'of in' })];
      const form = clockForm('in');
      expect(await submit({ ...form, body: { data: { note: 'b' } } })).toEqual({ end: 'taken' });
      // When the company refuses, the form service already has the answers. `submit` remembers
      // their id under the key `,in,` (no job, form `in`, no submission id), so the next try edits
      // them. When the form service itself refuses, there is nothing to edit and the form is sent
      // as a new one.
      const edited = who === 'the company' ? '/of%20in' : '';
      expect(server.paths.slice(-2)).toEqual([
        `${FORMS}/in/submission${edited}`,
        '/formio/submission',
      ]);
    },
  );

  it.each(['the form service', 'the company'])(
    'waits and starts its job when %s has an error of its own, and is sent once that is over',
    async (who) => {
      if (who === 'the company') company = () => 500;
      else formService = () => 500;
      expect(await submit(jobForm('safety', 'a'))).toEqual({ end: 'waiting' });
      await device.replay.sync();
      expect(device.replay.refused()).toEqual([]);

      [company, formService] = [() => ({ status: true }), () => ({ _id: 's1' })];
      server.log.length = 0;
      await device.replay.sync();
      const form = [`${FORMS}/safety/submission`, 'a'];
      const start = ['/jobs/start/5', undefined];
      // A form that was taken before the company failed is only reported; otherwise both steps are
      // still to be done.
      expect(notes()).toEqual(who === 'the company' ? [start] : [form, start]);
      await allSent();
    },
  );

  it('that is changed again while two changes are on their way begins with the later one', async () => {
    // No answer ever comes, so both versions stay in the queue. Waiting below until each is stored
    // fixes their order, and `waitingAnswers` takes the last one with the id s1.
    formService = () => new Promise<never>(() => undefined);
    for (const [place, note] of ['a', 'b'].entries()) {
      void submit({ ...jobForm('safety', note), _submitionId: 's1' });
      await vi.waitFor(() => expect(stored('formSubmitted')).toHaveLength(place + 1));
    }
    const answers = TestBed.inject(FormSubmissionsService).waitingAnswers('s1');
    expect(await answers).toMatchObject({ data: { note: 'b' } });
  });

  it('that was sent before is changed beside what the office has corrected, once that can be read', async () => {
    const changed = (note: string) => ({
      ...{ ...jobForm('safety', note), _submitionId: 's1' },
      ...{ body: { data: { note, road: 'open' } }, seen: [{ note: '', road: 'open' }] },
    });
    const sent = () => server.bodiesOf(`${FORMS}/safety/submission/s1`).at(-1)?.data;
    const read =
      (answer: Answer): typeof formService =>
      (_path, body) =>
        body?.data ? { _id: 's1' } : answer;
    formService = read(0);
    expect(await submit(changed('a'))).toEqual({ end: 'waiting' });
    expect(sent()).toBeUndefined();
    formService = read({ _id: 's1', data: { note: '', road: 'closed' } });
    await device.replay.sync();
    // Compared with `seen`, the user has changed only the note and the office only the road, from
    // 'open' to 'closed', so the two changes are joined.
    expect(sent()).toEqual({ note: 'a', road: 'closed' });
    await allSent();

    // When the reading is answered with 404 there is nothing to join, and the user's answers go
    // out whole, with the road 'open' again.
    formService = read(404);
    expect(await submit(changed('b'))).toEqual({ end: 'taken' });
    expect(sent()).toEqual({ note: 'b', road: 'open' });
  });

  it('that was refused after it had waited is corrected, and sent once', async () => {
    const photo = 'x'.repeat(20_000);
    const filled = (note: string) => ({ ...clockForm('in'), body: { data: { note, photo } } });
    const refused = () => TestBed.inject(FormSubmissionsService).refused(() => true);
    await device.online(false);
    await submit(filled('a'));
    // The photo is taken out of the answers before the entry is stored, and has to be back in the
    // request that is sent at the end.
    expect(localStorage.getItem('quorvin_formSubmitted')).not.toContain(photo);
    formService = () => 400;
    await device.online(true);

    // a correction that is wrong too takes the place of the first answers
    const first = await refused();
    expect(await submit(filled('b'), { corrected: first })).toMatchObject({ end: 'refused' });
    expect((await refused())!.item.body.data).toMatchObject({ note: 'b' });
    expect((await refused())!.note.at).toBe(first!.note.at);

    formService = () => ({ _id: 's1' });
    server.log.length = 0;
    expect(await submit(filled('c'), { corrected: await refused() })).toEqual({ end: 'taken' });
    // If the refused version still stood in the queue, this would send it as well.
    await device.replay.sync();
    expect(notes()).toEqual([
      [`${FORMS}/in/submission`, 'c'],
      ['/formio/submission', undefined],
    ]);
    expect(server.bodiesOf(`${FORMS}/in/submission`)[0].data).toEqual({ note: 'c', photo });
    expect(device.replay.waiting()).toEqual([]);
  });

  it('holds nothing else back while the form service is down', async () => {
    await device.online(false);
    for (const id of ['in', 'out']) await submit(clockForm(id));
    for (const id of [1, 2]) await change('/leads/update_status', { lead_id: id });
    formService = () => 502;
    await device.online(true);
    const [first, second] = ['in', 'out'].map((id) => `${FORMS}/${id}/submission`);
    const others = ['/leads/update_status', '/leads/update_status'];
    // After the silence on 'in', the form 'out' isn't even tried, while both lead updates go
    // through.
    expect(server.paths).toEqual([first, ...others]);
    expect([device.replay.waiting().length, device.replay.refused()]).toEqual([2, []]);

    await device.online(false);
    await change('/leads/update_status', { lead_id: 3 });
    formService = () => ({ _id: 's' });
    server.log.length = 0;
    await device.online(true);
    const report = '/formio/submission';
    // The update that was made last goes ahead of the two forms that had waited, and each form is
    // followed by its own report before the next one begins.
    expect(server.paths).toEqual([others[0], first, report, second, report]);
  });

  it('that the form service stumbles over holds nothing else back', async () => {
    await device.online(false);
    await submit(clockForm('in'));
    await change('/leads/update_status', { lead_id: 1 });
    formService = () => 500;
    await device.online(true);
    expect(server.paths).toEqual([`${FORMS}/in/submission`, '/leads/update_status']);
    expect([device.replay.waiting().length, device.replay.refused()]).toEqual([1, []]);
  });
});
