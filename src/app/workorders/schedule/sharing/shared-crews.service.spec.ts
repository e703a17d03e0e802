/*
 * Plays two changes of a crew's man-hours, made offline one after the other, against a server that
 * holds different hours by the time the device is online again. One entry comes back refused, with
 * a text that compares both values, and settling it sends the user's hours.
 */
import { TestBed } from '@angular/core/testing';
import { ModalService } from '../../../core/modal/modal.service';
import { ChangesService } from '../../../offline/changes.service';
import { SHARED_RECORDS } from '../../../offline/merge/shared-record';
import { Device } from '../../../offline/offline.testing';
import { sharedRecords } from '../../../shell/shared-records';

it('two lengths of a day that waits for the network are asked about, with the crew', async () => {
  // Answers the dialog at once with no choices; the last assertion shows that the user's own 10
  // hours are sent then.
  const show = ({ decide }: { decide: (choices: object) => void }) => decide({});
  const device = new Device([
    { provide: SHARED_RECORDS, useValue: () => Promise.resolve(sharedRecords) },
    { provide: ModalService, useValue: { show } },
  ]);
  const [path, day] = [
    '/schedule/change_team_man_hours',
    '/schedule/teams/get/2026-03-05',
  ] as const;
  const crew = { crew: { crew_name: 'CL1' }, team_leader: { full_name: 'Diego Ramos' } };
  device.server.answer = (asked) =>
    asked === day
      ? { status: true, teams: [{ team_id: 7, team_man_hours: 12, ...crew }] }
      : { status: asked === path };

  await device.online(false);
  const hours = (team_man_hours: number) => ({ team_id: 7, team_man_hours });
  const seen = { ...hours(8), date: '2026-03-05' };
  await TestBed.inject(ChangesService).update(path, { body: hours(9), seen });
  // By now the screen shows 9, so that is what this change has seen. The server says 12, neither 8
  // nor 9, hence the question about 10 and 12.
  await TestBed.inject(ChangesService).update(path, {
    body: hours(10),
    seen: { ...seen, ...hours(9) },
  });
  await device.online(true);
  const [entry, ...others] = device.replay.refused();
  expect(others).toEqual([]);
  const text = 'CL1, Diego Ramos: e.mh: x.yours 10, x.savedMeanwhile 12';
  expect(entry.note.refusal).toContain(text);
  await device.replay.settleClash(entry);
  expect(device.server.bodiesOf(path)).toEqual([expect.objectContaining(hours(10))]);
});
