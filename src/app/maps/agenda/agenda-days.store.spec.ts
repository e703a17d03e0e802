/*
 * Checks which days an agenda opens with, and which of several late or missing answers its store
 * shows. The source's promises stay open until a test settles them by name, such as "copy 2-3" or
 * "server 2-3", so each test decides the order in which cache and server reply. Each answer
 * returns what the screen would then show: the joined records, whether it is loading and whether
 * it has failed.
 */
import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { CoreService } from '../../core/core.service';
import { ReplayService } from '../../offline/replay/replay.service';
import { ConfigService } from '../../company/config.service';
import { AgendaDays, daysToOpen } from './agenda-days.store';

const TODAY = '2026-12-27';

// A choice counts only if its date equals today and at least one of its days is a non-empty
// string. In the last case the date fits, but filtering out null leaves no days, so today is used.
it.each<[string, Parameters<typeof daysToOpen>[0], string[]]>([
  ['nothing chosen', null, [TODAY]],
  [
    'chosen today',
    { date: TODAY, dates: ['2026-12-01', '2026-12-31'] },
    ['2026-12-01', '2026-12-31'],
  ],
  ['chosen a week ago', { date: '2026-12-20', dates: ['2026-12-20'] }, [TODAY]],
  ['chosen on some Sunday', { date: 0 as never, dates: ['2026-12-20'] }, [TODAY]],
  ['not readable', { date: TODAY, dates: [null] as never }, [TODAY]],
])('an agenda opens with its days: %s', (_, chosen, expected) => {
  expect(daysToOpen(chosen, TODAY)).toEqual(expected);
});

type Answer = (records?: string[]) => void;

function start() {
  const asked: Record<string, Answer> = {};
  // A repeated request for the same days replaces the resolver under that name, so an answer
  // settles the latest request. The store must have asked before a test answers.
  const ask = (kind: string) => (from: string, to: string) =>
    new Promise<string[] | undefined>((resolve) => (asked[`${kind} ${from}-${to}`] = resolve));
  const config = { online: signal(true), timezone: () => 'America/Toronto' };
  TestBed.configureTestingModule({
    providers: [
      { provide: ConfigService, useValue: config },
      { provide: ReplayService, useValue: { hasUnsent: () => false } },
    ],
  });
  // The store injects services and ties subscriptions to its lifetime while it is constructed,
  // which needs an injection context.
  const days = TestBed.runInInjectionContext(
    () => new AgendaDays({ stored: ask('copy'), load: ask('server') }),
  );
  const answer = async (name: string, records?: string[]) => {
    asked[name](records);
    // A timeout runs after all pending promise callbacks, so the store has finished with the
    // answer before its signals are read.
    await new Promise((resolve) => setTimeout(resolve));
    return [days.records().join(), days.loading(), days.failed()];
  };
  return { days, answer, config };
}

it('shows the copy until the server answers, and nothing of days that are no longer chosen', async () => {
  const { days, answer } = start();
  void days.choose(['1']);
  void days.choose(['2', '3']);
  expect(await answer('copy 1-1', ['old'])).toEqual(['', true, false]);
  expect(await answer('copy 2-3', ['copy'])).toEqual(['copy', true, false]);
  expect(await answer('server 1-1', ['old'])).toEqual(['copy', true, false]);
  expect(await answer('server 2-3', ['new'])).toEqual(['new', false, false]);

  // the user has been away; nothing shows that the server is asked, nor that it doesn't answer
  window.dispatchEvent(new Event('focus'));
  expect(days.loading()).toBe(false);
  expect(await answer('server 2-3')).toEqual(['new', false, false]);

  // cached records that are read later than the reply
  void days.choose(['4']);
  // The server's empty list counts as an answer, so the copy that arrives afterwards must not
  // bring old records back.
  expect(await answer('server 4-4', [])).toEqual(['', false, false]);
  expect(await answer('copy 4-4', ['copy'])).toEqual(['', false, false]);
});

it('keeps what it shows when a load fails, says so with a network, and asks again when that is back', async () => {
  const { days, answer, config } = start();
  void days.choose(['1']);
  await answer('copy 1-1', ['copy']);
  expect(await answer('server 1-1')).toEqual(['copy', false, true]);
  // With records on screen, the store reads the copy only once the server has failed to answer.
  // Hence the server is settled first here, and the new copy then replaces what is shown. Offline,
  // that isn't reported as a failure.
  config.online.set(false);
  void days.load();
  await answer('server 1-1');
  // the user has given up a change that waited
  expect(await answer('copy 1-1', ['without it'])).toEqual(['without it', false, false]);
  TestBed.inject(CoreService).emit('online', true);
  expect(await answer('server 1-1', ['new'])).toEqual(['new', false, false]);
});

it('goes on to the new day when the user returns after midnight, also while work waits for the network', async () => {
  // Only the date is faked, as the answers still need a real timeout. The zone is five hours
  // behind UTC in winter, so the first moment is still the 27th for the company.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-27T23:00-05:00') });
  const { days, answer } = start();
  vi.spyOn(TestBed.inject(ReplayService), 'hasUnsent').mockReturnValue(true);
  void days.choose(['2026-12-21', TODAY]);
  await answer(`server 2026-12-21-${TODAY}`, ['old']);
  vi.setSystemTime(new Date('2026-12-28T06:00-05:00'));
  window.dispatchEvent(new Event('focus'));
  expect(await answer('server 2026-12-28-2026-12-28', ['new'])).toEqual(['new', false, false]);
  vi.useRealTimers();
});

it('shows what a colleague has changed, such as an address, while it stays open', async () => {
  // Intervals are faked before the store is made, so that one it starts runs on the fake clock.
  // Timeouts stay real for the answers.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('visible');
  const { days, answer } = start();
  void days.choose(['1']);
  await answer('server 1-1', ['old']);
  vi.advanceTimersByTime(60_000);
  expect(await answer('server 1-1', ['new'])).toEqual(['new', false, false]);
  vi.useRealTimers();
});
