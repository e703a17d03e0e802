/*
 * Plays through what a user is told or asked after correcting a time that ran past midnight. A
 * correction goes to `follow` as taken or waiting, the fake server then answers the requests for
 * the days around it, and spies on `AlertService` record the outcome. Requests go out only after
 * asynchronous steps, so the answers are retried with `vi.waitFor`. The user has the id 7 and can
 * correct the crew's times when the crew is led by 7.
 */
import { TestBed } from '@angular/core/testing';
import { type AlertOptions, AlertService } from '../../core/alert/alert.service';
import { WaitingWorkService } from '../../offline/queue/waiting-work.service';
import { COMPANY, signedIn, startApp, tokenOf } from '../../signin/session.testing';
import { SAVE_TIME } from './dashboard.model';
import { ForgottenClockOuts } from './forgotten-clock-outs.service';

const [DAY, NEXT_DAY] = ['2025-03-18', '2025-03-19'];

const amir = { id: 8, name: 'Amir' };

/** The crew of a day on which Amir has these times, led by the user, who has the id 7. */
const crewOf = (times: object[], leader = 7) => ({
  status: true,
  data: { team: { team_leader_user_id: leader }, members: [{ id: 8, times }] },
});

// The columns are the end of the day before, the corrected start, the crew's leader and the
// expected text. Without a start the time was deleted; without an end the server reports no crew
// for that day. A day that ended at 16:00 needs no message, and a user who doesn't lead is asked
// to check the hours.
it.each([
  ['00:00', undefined, 7, 'a.countsUntilMidnight'],
  ['00:00', '07:00', 7, 'a.countsUntilMidnight'],
  ['16:00', undefined, 7, undefined],
  ['00:00', undefined, 9, 'a.checkHoursOfDay'],
  [undefined, undefined, 9, 'a.checkHoursOfDay'],
])(
  'who deletes or corrects a time since midnight is told if the day before lasts until then: %s, %s, led by %s',
  async (logout, start, leader, message) => {
    // Cleared before the app starts, so that nothing kept by an earlier test is read.
    localStorage.clear();
    const server = startApp(signedIn(tokenOf(), { id: 7 }));
    const tell = vi.spyOn(TestBed.inject(AlertService), 'warning').mockReturnValue();
    const before = { login: '00:00', logout: '', login_id: 42 };
    const correction = { member: amir, date: NEXT_DAY, before, start, end: start ? '15:30' : '' };
    const following = TestBed.inject(ForgottenClockOuts).follow(correction, 'taken');
    const crew = logout && crewOf([{ login: '07:00', logout, login_id: 41 }], leader);
    await vi.waitFor(() =>
      server
        .expectOne(`${COMPANY}/jobs/dashboard/${DAY}`)
        .flush(crew || { status: true, data: [] }),
    );
    await following;
    const texts = tell.mock.calls.map(([alert]) => (alert as AlertOptions).text);
    // A deletion of a time without an end also tells that the member is clocked out. That message
    // isn't the subject here, so it is filtered out.
    const ofDay = texts.filter((text) => !text?.includes('a.memberClockedOut'));
    expect(ofDay).toEqual(message ? [expect.stringContaining(message)] : []);
  },
);

// 23:59 is the latest end that can be entered, so work may have gone on and the night isn't
// questioned. After 16:00 the night from 00:00 to 07:00 can't belong to the same work, so one
// question comes.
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
    // The date and the `login_id` 41 tie this queued call to the correction that is noted below.
    const doc = { member: 8, date: DAY, data: { ...before, logout } };
    await work.edit('post_requests', () => [{ item: { url: SAVE_TIME, doc }, note: {} }]);
    // The noted end is deliberately the opposite of the queued one. If the service went by its
    // note instead of the server's times, both rows would fail.
    const first = { member: amir, date: DAY, before, end: questions ? '23:59' : '16:00' };
    await forgotten.follow(first, 'waiting');
    // Emptying the queue stands for the call having been sent.
    await work.edit('post_requests', () => []);

    const end = forgotten.followSent();
    const answer = (date: string, time: object) =>
      vi.waitFor(() => server.expectOne(`${COMPANY}/jobs/dashboard/${date}`).flush(crewOf([time])));
    await answer(DAY, { ...before, logout });
    await answer(NEXT_DAY, { login: '00:00', logout: '07:00', login_id: 42 });
    await end;
    expect(ask).toHaveBeenCalledTimes(questions);
  },
);

it('after a day without a crew, the user is asked about the part of the night that they can delete, and told of the rest', async () => {
  localStorage.clear();
  const server = startApp(signedIn(tokenOf(), { id: 7 }));
  const alert = TestBed.inject(AlertService);
  const tell = vi.spyOn(alert, 'warning').mockReturnValue();
  const ask = vi.spyOn(alert, 'confirm').mockResolvedValue(false);
  const before = { login: '07:00', logout: '00:00', login_id: 41 };
  const correction = { member: amir, date: DAY, before, end: '16:00' };
  const end = TestBed.inject(ForgottenClockOuts).follow(correction, 'taken');
  const done = vi.fn();
  void end.then(done);
  // This night is served for every date but `NEXT_DAY`, and so for today, where the service looks
  // next when the day after the correction has no crew.
  const night = crewOf([{ login: '00:00', logout: '06:50', login_id: 42 }]);
  await vi.waitFor(() => {
    // Answers whatever is pending on each try, because later requests depend on earlier replies.
    for (const request of server.match(({ url }) => url.includes('/jobs/dashboard/')))
      request.flush(request.request.url.endsWith(NEXT_DAY) ? { status: true, data: [] } : night);
    expect(done).toHaveBeenCalled();
  });
  // The question concerns today's part of the night; the warning concerns `NEXT_DAY`, whose times
  // the user can't see.
  expect(ask).toHaveBeenCalledOnce();
  expect(tell).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ text: expect.stringContaining('a.checkHoursOfDay') }),
  );
});

it('who has deleted a night without network is told of the day before also when the member is back at work', async () => {
  localStorage.clear();
  const server = startApp(signedIn(tokenOf(), { id: 7 }));
  const tell = vi.spyOn(TestBed.inject(AlertService), 'warning').mockReturnValue();
  const before = { login: '00:00', logout: '', login_id: 42 };
  const forgotten = TestBed.inject(ForgottenClockOuts);
  void forgotten.follow({ member: amir, date: NEXT_DAY, before, end: '' }, 'waiting');
  // Entry 43 has no end and another id than the deleted 42, which marks the member as back at
  // work. Its empty end equals that of the deleted entry, so without this distinction the deletion
  // would look as if it had been given up.
  const times: Record<string, object> = {
    [DAY]: { login: '07:00', logout: '00:00', login_id: 41 },
    [NEXT_DAY]: { login: '07:00', logout: '', login_id: 43 },
  };
  await vi.waitFor(() => {
    for (const request of server.match(({ url }) => url.includes('/jobs/dashboard/')))
      request.flush(crewOf([times[request.request.url.split('/').at(-1)!]]));
    expect(tell).toHaveBeenCalled();
  });
  // Exactly one warning also proves that the member isn't reported as clocked out.
  expect(tell).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ text: expect.stringContaining('a.countsUntilMidnight') }),
  );
});
