/*
 * Runs the photo calls and the PDF papers of jobs against a started server. withJobs signs in a
 * member of the crew and a member of another one, and loads today's agenda, from which the tests
 * take jobs by position. One test uploads and deletes photos, the other fills in a form, reports
 * the job and opens the papers. The job is fetched again after the changes, so the checks see what
 * the server has stored.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { today } from '../core/clock.ts';
import { drawTree } from '../seeding.ts';
import { start } from '../testing.ts';
import type { AgendaEntry, FormDescriptor } from './records.ts';

const date = today();
const photo = new Uint8Array(drawTree(1));

async function withJobs() {
  const server = await start();
  const [diego, tomasz] = [await server.as('diego.ramos'), await server.as('tomasz.wolny')];
  const jobs: AgendaEntry[] = (await diego.data(`/jobs/agenda/${date}/${date}`)).jobs.events;
  const job = async (id: number): Promise<AgendaEntry> => diego.data(`/jobs/fetch/${id}/${date}`);
  return { server, diego, tomasz, jobs, job };
}

test('a photo joins the job or one of its lines, and leaves only that job', async () => {
  const { diego, tomasz, jobs, job } = await withJobs();
  const [other, { id, estimate_services }] = jobs as [AgendaEntry, AgendaEntry];
  // Takes the first item if the line is a bundle, so deleting also has to find lines inside
  // bundles.
  const line = estimate_services[0]!.items?.[0] ?? estimate_services[0]!;
  const upload = async (fields: object, user = diego) =>
    user.upload('/jobs/upload', fields, [['stump.png', photo]]);
  const own = (await upload({ id })).body.data[0].filepath;
  const ofLine = (await upload({ id, service: line.id })).body.data[0].filepath;

  const filled = await job(id);
  assert.deepEqual(filled.files, [own]);
  assert.ok(JSON.stringify(filled.estimate_services).includes(ofLine));
  assert.equal((await upload({ id }, tomasz)).status, 403);

  // The file exists, but the named job doesn't own it, so this is a 404 although the crew may see
  // both jobs.
  assert.equal((await diego.post('/jobs/delete_file', { id: other.id, file: own })).status, 404);
  for (const file of [own, ofLine]) await diego.data('/jobs/delete_file', { id, file });
  const emptied = await job(id);
  assert.deepEqual(emptied.files, []);
  assert.ok(!JSON.stringify(emptied.estimate_services).includes(ofLine));
});

test('the papers of a job are there once it has what they show', async () => {
  const { server, diego, tomasz, jobs, job } = await withJobs();
  const { id } = jobs[2]!;
  const pdf = async (kind: string, user = diego) => user.get(`/jobs/pdf/${id}/${kind}`);
  assert.equal((await pdf('safety')).status, 404);

  const forms = jobs[0]!.formsConfig!.event;
  const { form_id }: FormDescriptor = forms.find(({ used_as }) => used_as === 'safety')!;
  const { token } = (await diego.get('/formio_config')).body;
  const data = { likelihood: 2, severity: 5, risk: 10, signature: 'data:image/png;base64,AAAA' };
  const headers = { 'x-jwt-token': token, 'content-type': 'application/json' };
  // The form is filled in at the form service first, as the start of the job stores only its two
  // ids.
  const filled = await server.ask(
    'POST',
    `forms/form/${form_id}/submission`,
    headers,
    JSON.stringify({ data }),
  );
  await diego.data(`/jobs/start/${id}`, { form_id, submission_id: filled.body._id });
  // The summary is what makes the report available. Equal times for ride and work count as being
  // in order.
  await diego.data(`/jobs/stop_summary/${id}`, {
    ...{ ev_start_travel: `${date} 00:00`, ev_start_work: `${date} 00:00` },
    ...{ ev_end_work: `${date} 23:59`, work_done: 'yes' },
  });

  const { pdfs } = await job(id);
  assert.deepEqual(Object.keys(pdfs), ['safety', 'report']);
  for (const [kind, address] of Object.entries(pdfs)) {
    const reply = await server.get(
      new URL(address).pathname.slice(1),
      await server.tokenOf('diego.ramos'),
    );
    assert.match(reply.body, /^%PDF-/, kind);
    // The same rule holds for both papers: a user of another crew gets a 403.
    assert.equal((await pdf(kind, tomasz)).status, 403);
  }
});
