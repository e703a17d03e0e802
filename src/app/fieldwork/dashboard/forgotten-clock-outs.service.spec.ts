import { TestBed } from '@angular/core/testing';
import { type AlertOptions, AlertService } from '../../core/alert/alert.service';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { COMPANY, signedIn, startApp, tokenOf } from '../../signin/session.testing';
import { SAVE_TIME } from './dashboard.model';
import { ForgottenClockOuts } from './forgotten-clock-outs.service';

const [DAY, NEXT_DAY] = ['2025-03-18', '2025-03-19'];

it.each([
  [undefined, '00:00', 'a.countsUntilMidnight'],
  ['07:00', '00:00', 'a.countsUntilMidnight'],
  ['07:00', '16:00', undefined],
  ['07:00', undefined, 'a.checkHoursOfDay'], // the member was in another crew
])(
  'who deletes or corrects a time since midnight is told if the day before may last until then: %s, %s',
  async (start, logout, message) => {
    localStorage.clear();
    const server = startApp(signedIn(tokenOf(), { id: 7 }));
    const tell = vi.spyOn(TestBed.inject(AlertService), 'warning').mockReturnValue();
    const before = { login: '00:00', logout: '', login_id: 42 };
    const [member, end] = [{ id: 8, name: 'Amir' }, start ? '15:30' : ''];
    const correction = { member, date: NEXT_DAY, before, start, end };
    const following = TestBed.inject(ForgottenClockOuts).follow(correction, 'taken');
    const times = [{ login: '07:00', logout, login_id: 41 }];
    const members = logout ? [{ id: 8, times }] : [];
    await vi.waitFor(() =>
      server
        .expectOne(`${COMPANY}/jobs/dashboard/${DAY}`)
        .flush({ status: true, data: { members } }),
    );
    await following;
    const texts = tell.mock.calls.map(([alert]) =>
      (alert as AlertOptions).text?.split('\n').at(-1),
    );
    expect(texts.filter((text) => text !== 'a.memberClockedOut')).toEqual(message ? [message] : []);
  },
);

it.each([
  ['16:00', 1],
  ['23:59', 0],
])(
  'an end that was corrected to %s while it waited decides whether the night after it is asked about',
  async (logout, questions) => {
    localStorage.clear();
    const server = startApp(signedIn(tokenOf(), { id: 7 }));
    const ask = vi.spyOn(TestBed.inject(AlertService), 'confirm').mockResolvedValue(false);
    const work = TestBed.inject(WaitingWorkService);
    const forgotten = TestBed.inject(ForgottenClockOuts);
    const before = { login: '07:00', logout: '00:00', login_id: 41 };
    const doc = { member: 8, date: DAY, data: { ...before, logout } };
    await work.edit('post_requests', () => [{ item: { url: SAVE_TIME, doc }, note: {} }]);
    const member = { id: 8, name: 'Amir' };
    const first = { member, date: DAY, before, end: questions ? '23:59' : '16:00' };
    await forgotten.follow(first, 'waiting');
    await work.edit('post_requests', () => []);

    const end = forgotten.followSent();
    const answer = (date: string, time: object) =>
      vi.waitFor(() =>
        server
          .expectOne(`${COMPANY}/jobs/dashboard/${date}`)
          .flush({ status: true, data: { members: [{ id: 8, times: [time] }] } }),
      );
    await answer(DAY, { ...before, logout });
    await answer(NEXT_DAY, { login: '00:00', logout: '07:00', login_id: 42 });
    await end;
    expect(ask).toHaveBeenCalledTimes(questions);
  },
);

it('says that the user cannot see what a corrected end has left, as the member is in another crew on the next day', async () => {
  localStorage.clear();
  const server = startApp(signedIn(tokenOf(), { id: 7 }));
  const tell = vi.spyOn(TestBed.inject(AlertService), 'warning').mockReturnValue();
  const before = { login: '07:00', logout: '00:00', login_id: 41 };
  const correction = { member: { id: 8, name: 'Amir' }, date: DAY, before, end: '16:00' };
  const end = TestBed.inject(ForgottenClockOuts).follow(correction, 'taken');
  const done = vi.fn();
  void end.then(done);
  await vi.waitFor(() => {
    for (const request of server.match(({ url }) => url.includes('/jobs/dashboard/')))
      request.flush({ status: true, data: [] });
    expect(done).toHaveBeenCalled();
  });
  expect(tell).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ text: expect.stringContaining('Amir') }),
  );
});
