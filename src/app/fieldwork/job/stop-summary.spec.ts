import { summaryOf, type SummaryValues, timeFault, valuesOf } from './stop-summary';

const at = (rideTime: string, startWork: string, finishWork: string): SummaryValues => ({
  ...{ rideTime, startWork, finishWork, details: '' },
});

it.each([
  ['08:00', '07:55', '16:00', 'a.startTravelTimeMustLessWorkTime'],
  ['08:00', '08:30', '08:29', 'a.startWorkTimeMustLessFinishTime'],
  ['08:00', '08:00', '08:00', undefined],
])('a ride at %s, work from %s to %s: %s', (ride, start, finish, fault) => {
  expect(timeFault(at(ride, start, finish))).toBe(fault);
});

it('starts from the report, and sends what an untouched form holds as it was', () => {
  const report = {
    ev_start_travel: '2026-05-04 07:05:30',
    ev_start_work: '',
    ev_description: 'Raked',
  };
  const values = valuesOf(report);
  expect(values).toEqual({ ...at('07:05', '', ''), details: 'Raked', workIsDone: undefined });
  expect(summaryOf({ date: '2026-05-04', services: [] }, values)).toMatchObject({
    ev_start_travel: '2026-05-04 07:05',
    ev_description: 'Raked',
    work_done: '',
  });
});

it("sends the used amounts in the order of the lines, a bundle's own first", () => {
  const addon = (id: number, used: number) => ({ id, used });
  const services = [
    { id: 1, service_status: 0, addons: [addon(1, 2), addon(2, 0)] },
    { id: 2, service_status: 0, items: [{ id: 3, service_status: 0, addons: [addon(1, 5)] }] },
  ];
  const { addons } = summaryOf({ date: '2026-05-04', services }, at('', '', ''));
  expect(addons).toEqual([addon(1, 2), addon(2, 0), addon(1, 5)]);
});
