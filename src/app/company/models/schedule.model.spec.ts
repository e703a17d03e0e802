/*
 * Checks how schedule events, teams and members are converted from the server's records. Each
 * group passes a sample record and a table of cases to `cases`, with the fields that a case sets
 * and the members it expects. Many rows pin down which empty values disappear and which stay, a
 * rule that differs between the three models.
 */
import { cases, exactly } from './formatters.testing';
import { event, member, team } from './records.testing';

describe('Events of the schedule', () => {
  // Takes day and time, as in '08 07:00', with or without seconds, since the converter cuts both
  // forms to minutes.
  const times = (start: string, end: string) => ({
    event_date_time: `2026-05-${start}`,
    event_end_date_time: `2026-05-${end}`,
  });

  // Both ends are rounded down to steps of 15 minutes before subtracting: 08:10 is step 32 and
  // 10:30 is step 42, hence 10 blocks. Ending at 07:14:59 gives 0, which is left out, as is the
  // NaN from a missing end. Midnight is step 0, below step 88 for 22:00, so a day's 96 steps are
  // added: 96 - 88 = 8.
  cases(event, (models, raw) => models.getFormattedEvent(raw), [
    [
      'a job to come',
      {},
      {
        teamId: 5,
        workorderId: 60001,
        startDate: '2026-05-08 08:10',
        endDate: '2026-05-08 10:30',
        blocks: 10,
        state: undefined,
        note: undefined,
        client: { name: 'O’Neill & Sons' },
        workorder: { lead: { address: '9 Lake Road' } },
        scheduleEventService: [{ _id: 40001 }],
      },
    ],
    [
      'its work order is deleted',
      { client: null, workorder: null },
      { _id: event.id, client: undefined, workorder: undefined },
    ],
    ['less than a quarter of an hour', times('08 07:00:00', '08 07:14:59'), { blocks: undefined }],
    [
      'a quarter of an hour',
      times('08 07:00', '08 07:15'),
      { blocks: 1, endDate: '2026-05-08 07:15' },
    ],
    ['until midnight', times('08 22:00:00', '09 00:00:00'), { blocks: 8 }],
    ['no time', { event_end_date_time: null }, { blocks: undefined }],
  ]);
});

describe('Teams', () => {
  // Numbers survive in a team, so `amount` and `team_closed` stay at 0 while a false `isClosed`
  // vanishes. Null `tools` and `events` become empty lists, which are truthy and therefore stay.
  cases(team, (models, raw) => models.getFormattedTeam(raw), [
    [
      'an open day',
      {},
      {
        _id: 5,
        team_closed: 0,
        isClosed: undefined,
        amount: 0,
        note: undefined,
        crew: { name: 'Climbers' },
        leader: { name: 'Diego Ramos' },
        events: [{ blocks: 10 }],
        tools: [{ _id: 12, name: 'Saw' }],
        members: [{ pivot: { teamId: 5, userId: 4, weight: 0 } }],
        equipments: [{ _id: 9, group: { name: 'Chippers' }, pivot: { teamId: 5 } }],
        items: [
          exactly({ _id: 4, type: 'user', name: 'Diego Ramos', driverId: undefined }),
          { _id: 9, driverId: 4 },
        ],
      },
    ],
    ['a locked day', { team_closed: '1' }, { team_closed: 1, isClosed: true }],
    ['locked by a number', { team_closed: 1 }, { team_closed: 1, isClosed: true }],
    [
      'nobody and nothing',
      { team_closed: undefined, team_leader: null, tools: null, events: null, members: [] },
      { team_closed: 0, leader: undefined, tools: [], events: [], members: [] },
    ],
  ]);
});

describe('Members', () => {
  // The password is dropped because `emp_pass` has no entry in `employeeNames`; spreading the raw
  // employee into the model would let it through.
  cases(member, (models, raw) => models.getFormattedMember(raw), [
    [
      'only what is set stays',
      {},
      {
        _id: 4,
        isPayrollUser: true,
        isTracked: undefined,
        rate: undefined,
        employee: { _id: 14, fieldWorkrder: '1', ground: 0 },
      },
    ],
    [
      'a password is never kept',
      { employee: { employee_id: 14, emp_pass: 'secret' } },
      { employee: expect.not.toSatisfy((employee) => JSON.stringify(employee).includes('secret')) },
    ],
  ]);
});
