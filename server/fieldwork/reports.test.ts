/*
 * Runs the field reports from the outside: a test starts its own server, signs in as users and
 * sends the calls that the app would send. The first test follows a photo from upload to report to
 * office mail. The second follows a repair request to its effect on the equipment the schedule
 * offers.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { today } from '../core/clock.ts';
import { drawTree } from '../seeding.ts';
import { start } from '../testing.ts';
import type { IncidentJob } from './records.ts';

const photo = new Uint8Array(drawTree(2));
/**
 * The drawn tree serves as photo and as signature, since a report is refused unless its `sign`
 * decodes to a PNG.
 */
const sign = `data:image/png;base64,${Buffer.from(photo).toString('base64')}`;

test('anybody reports an incident, and a report that lacks something is refused', async () => {
  const server = await start();
  const hugo = await server.as('hugo.berg');
  const jobs: IncidentJob[] = await hugo.data(`/safety/incident_jobs/${today()}`);
  assert.equal(jobs.length, 8, 'of all crews, without the one whose work order was deleted');

  const uploaded = await hugo.upload('/safety/upload', {}, [['branch.png', photo]]);
  const report = {
    ...{ type: 'Near Miss', on_site: 'Yes', date: today(), time: '08:30', job_id: jobs[0]!.id },
    ...{ location: jobs[0]!.lead_address, injury: 'Nobody', preIdentified_hazard: 'No' },
    ...{ recurring: 'No', uploads: [uploaded.body.data[0].filepath], sign, request_mark: 'a' },
  };
  // Blanks one field at a time, so a 400 can only come from that field.
  for (const lacking of ['type', 'date', 'time', 'location', 'injury', 'sign']) {
    const reply = await hugo.post('/safety/incident', { ...report, [lacking]: '' });
    assert.deepEqual([reply.status, !!reply.body.message], [400, true], lacking);
  }
  // Both taps carry the same `request_mark`, and only one mail may result. reportIncident doesn't
  // read the mark itself.
  for (let tap = 0; tap < 2; tap++) await hugo.data('/safety/incident', report);
  const mails = (await server.outbox()).filter(({ subject }) => subject.startsWith('Near Miss'));
  // The count is 1 although a signature was sent too, because that is filed after the mail is
  // written.
  assert.deepEqual(
    mails.map(({ text }) => /Photos: \d/.exec(text)?.[0]),
    ['Photos: 1'],
  );
});

test('a machine that cannot be used leaves the free ones of the crew schedule', async () => {
  const server = await start();
  const [nia, olivia] = [await server.as('nia.brooks'), await server.as('olivia.hart')];
  const equipment = async (query: string, page: number) =>
    (await nia.post('/equipment/ajax_get_equipment', { query, page })).body;
  const [first, second] = [await equipment('', 1), await equipment('', 2)];
  // 34 machines at 20 a page: 20, then 14.
  assert.deepEqual([first.data.length, second.data.length, first.last_page], [20, 14, 2]);
  const [pickup] = (await equipment('pickup 3', 1)).data;

  const isFree = async (): Promise<boolean> => {
    const { free_items } = (await olivia.get(`/schedule/teams/get/${today()}`)).body;
    return free_items.some(({ eq_id }: { eq_id: number }) => eq_id === pickup.eq_id);
  };
  const types = await nia.data('/equipment/ajax_get_types', { query: '', page: 1 });
  // `more` is spread last, so it can replace the machine's id.
  const ask = (eq_repair: string, more = {}) =>
    nia.post('/equipment/repairs/ajax_create_repair', {
      ...{ eq_id: pickup.eq_id, repair_type_id: types[4].repair_type_id, repair_priority: 1 },
      ...{ repair_description: 'Flat tire', eq_repair, ...more },
    });
  assert.equal((await ask('off')).body.status, true);
  assert.equal((await ask('on', { eq_id: 1 })).status, 400);
  // Neither the request with "off" nor the refused one may have taken the pickup away.
  assert.equal(await isFree(), true);
  assert.equal((await ask('on')).body.status, true);
  assert.equal(await isFree(), false);
});
