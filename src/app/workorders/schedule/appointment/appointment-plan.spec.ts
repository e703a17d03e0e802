/*
 * Checks the pure functions behind the appointment screen: reading its address, pulling an end of
 * an event, and deciding what prevents a day from being saved and which events count as changed.
 * The cases build small events on one fixed day and compare them with a saved plan.
 */
import { convertToParamMap } from '@angular/router';
import type { ScheduleEventModel } from '../../../company/models/schedule.model';
import type { WorkorderModel } from '../../../company/models/workorder.model';
import { changedEvents } from '../event-changes';
import { NEW_EVENT, pullSide, readRequest, saveFault, Side } from './appointment-plan';

const workorder = { _id: 60014 } as WorkorderModel;
/**
 * `times` is like "09:00-10:00", and both ends get the same date. `more` is spread last, so that a
 * case can replace the work order with undefined.
 */
const event = (_id: number, times: string, servicesId = [1], more = {}): ScheduleEventModel => {
  const [start, end] = times.split('-').map((clock) => `2026-03-05 ${clock}`);
  return { _id, startDate: start, endDate: end, servicesId, workorder, ...more } as never;
};
const timesOf = ({ startDate, endDate }: ScheduleEventModel) =>
  `${startDate!.slice(11)}-${endDate!.slice(11)}`;

it('reads an address as messages and screens write it, and nothing that is no time', () => {
  const read = (query: object) => readRequest(convertToParamMap(query));
  const full = {
    team_id: '3',
    date: '2026-03-18',
    workorder_id: '60001',
    event_id: '1766750000000',
  };
  // The pattern for the start time isn't anchored at its end, so the seconds of "08:00:00" are cut
  // off.
  expect(read({ ...full, start_time: '08:00:00', select_services: '7,8' })).toEqual({
    ...{ teamId: 3, date: '2026-03-18', workorderId: 60001, eventId: 1766750000000 },
    ...{ startTime: '08:00', services: [7, 8] },
  });
  // Ids that are no numbers become 0. Splitting an empty list gives one empty text, which turns
  // into 0 and is filtered out.
  expect(read({ team_id: 'x', date: 'today', start_time: '25:00', select_services: '' })).toEqual({
    ...{ teamId: 0, date: undefined, workorderId: 0, eventId: 0 },
    ...{ startTime: undefined, services: [] },
  });
});

// The event lasts from 09:00 to 10:00. Pulling its end to 08:00 passes the fixed start, so 08:00
// becomes the start, 09:00 the end, and the user goes on pulling the start.
it.each<[Side, string, string, Side]>([
  ['start', '08:15', '08:15-10:00', 'start'],
  ['end', '10:45', '09:00-10:45', 'end'],
  // an event never gets empty
  ['end', '09:00', '09:00-10:00', 'end'],
  ['start', '10:30', '10:00-10:30', 'end'],
  ['end', '08:00', '08:00-09:00', 'start'],
])('the %s is pulled to %s', (side, clock, times, next) => {
  const pulled = pullSide(event(1, '09:00-10:00'), side, clock);
  expect([timesOf(pulled.event), pulled.side]).toEqual([times, next]);
});

const [first, second] = [event(1, '07:00-08:00'), event(2, '09:00-10:00', [2, 3])];
/**
 * These overlap from 07:30 to 08:00. That is accepted only while both keep their saved times.
 */
const twins = [event(1, '07:00-08:00'), event(2, '07:30-08:30')];
const OVERLAP = 'a.chooseAnotherTimeForEvents';
const NO_SERVICE = 'a.chooseServiceMakeEvent';
/**
 * It had no lines when it was saved either, so `lacksServices` doesn't hold it against the day.
 */
const lost = event(3, '12:00-13:00', [], { workorder: undefined });

// Each row has a name, the saved events, those to save, `canLeaveOut` and the expected fault. The
// new event on the full day overlaps the first one, but is taken out before overlaps are looked
// for.
it.each<[string, ScheduleEventModel[], ScheduleEventModel[], boolean, string | undefined]>([
  ['events that touch', [first, second], [event(1, '08:00-09:00'), second], true, undefined],
  ['an overlap', [first, second], [event(1, '08:00-09:15'), second], true, OVERLAP],
  ['an overlap that was there before', twins, twins, true, undefined],
  ['… and one of them is pulled', twins, [twins[0], event(2, '07:45-08:30')], true, OVERLAP],
  ['an end before its start', [first], [event(1, '08:00-07:00')], true, OVERLAP],
  ['booked work without a line', [first], [event(1, '07:00-08:00', [])], true, NO_SERVICE],
  ['work that was deleted', [lost], [lost], true, undefined],
  ['a new event without a line', [], [event(NEW_EVENT, '07:00-08:00', [])], true, NO_SERVICE],
  [
    'a new event without work on a full day, which is left out',
    [first],
    [first, event(NEW_EVENT, '07:00-07:15', [], { workorder: undefined })],
    true,
    undefined,
  ],
  [
    'a new event that needs work',
    [],
    [event(NEW_EVENT, '07:00-08:00', [], { workorder: undefined })],
    false,
    'a.chooseWorkorderMakeEvent',
  ],
])('before a day is saved: %s', (_, saved, events, canLeaveOut, fault) => {
  expect(saveFault(events, saved, canLeaveOut)).toBe(fault);
});

it('only events with other times or lines are sent, and the new one by itself', () => {
  const later = event(1, '07:15-08:00');
  // The same lines in another order are no change.
  const same = event(2, '09:00-10:00', [3, 2]);
  const made = event(NEW_EVENT, '11:00-12:00');
  expect(changedEvents([later, same, made], [first, second])).toEqual([later]);
  const fewer = event(2, '09:00-10:00', [2]);
  expect(changedEvents([first, fewer], [first, second])).toEqual([fewer]);
});
