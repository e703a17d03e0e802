/*
 * Follows two steps of work on a job that the server answers with 404, from the refusal to either
 * way out: redirected to another job, or discarded. The setup queues both steps offline and then
 * connects, so each test starts with the first one refused and the second still behind it. The
 * last test needs no device: it hands lostJobs entries made by hand, to tell a lost job from a
 * lost form or line.
 */
import { TestBed } from '@angular/core/testing';
import { anyPath } from '../calls';
import { ChangesService } from '../changes.service';
import { Device } from '../offline.testing';
import { ServerIdsService } from '../replay/server-ids.service';
import { LINE_STATUS } from '../queue/temporary-ids';
import type { Entry } from '../queue/waiting-work';
import { lostJobs } from './lost-jobs';

const [OLD, NEW] = [1700000000001, 1700000000002];

describe('work on a job that the office has deleted', () => {
  let device: Device;
  beforeEach(async () => {
    device = new Device();
    await device.online(false);
    const changes = TestBed.inject(ChangesService);
    await changes.send(anyPath(`/jobs/ride/${OLD}`), {});
    await changes.send(anyPath(`/jobs/start/${OLD}`), { entity_id: `${OLD}` });
    // Only paths that end with the old id are refused, so the same work succeeds once it goes to
    // the new one.
    device.server.answer = (path) => (path.endsWith(`${OLD}`) ? 404 : { status: true });
    await device.online(true);
  });

  it('goes to the job that was planned in its place', async () => {
    const [lost] = lostJobs(device.replay.waiting());
    expect(lost).toMatchObject({ id: `${OLD}`, isOffPlan: true });
    // The new id has to reach the bodies as well as the paths: entity_id is expected as NEW below.
    await TestBed.inject(ServerIdsService).redirect(`job_${OLD}`, NEW);
    device.server.isAway = true;
    await device.replay.tryAgain();
    device.server.isAway = false;
    // Empties the log while the work still waits, so that what is compared below are only the
    // calls made after the server is back.
    device.server.log.length = 0;
    // by itself: the user has agreed already
    await expect.poll(() => device.replay.waiting(), { timeout: 10_000 }).toEqual([]);
    expect(device.server.log).toMatchObject([
      ['ann', `/jobs/ride/${NEW}`, {}],
      ['ann', `/jobs/start/${NEW}`, { entity_id: NEW }],
    ]);
  });

  it('is given up as a whole, and none of it is sent', async () => {
    const [{ entries }] = lostJobs(device.replay.waiting());
    await device.replay.discard(...entries);
    // The start was never sent: the refused ride before it held it back.
    expect(device.server.paths).toEqual([`/jobs/ride/${OLD}`]);
    expect(device.replay.waiting()).toEqual([]);
  });
});

it('a form or a line that is gone says nothing about the job', () => {
  const note = { refusal: 'There is no such thing', status: 404 };
  const form = { list: 'formSubmitted', item: { job_id: OLD }, path: `/jobs/start/${OLD}`, note };
  const line = { list: 'post_requests', path: LINE_STATUS, body: { job_id: OLD }, note };
  // A 404 for a form that wasn't submitted may mean the form itself, and one for a line's status
  // the line. Neither marks the job as lost.
  expect(lostJobs([form, line] as unknown as Entry[])).toEqual([]);
  // Once the form counts as submitted, its 404 is put down to the job. The line is then listed
  // too, as it belongs to the same job, though its own refusal proves nothing.
  const taken = { ...form, note: { ...note, submitted: { id: '1', sent: '' } } };
  expect(lostJobs([taken, line] as unknown as Entry[])).toMatchObject([{ entries: [taken, line] }]);
});
