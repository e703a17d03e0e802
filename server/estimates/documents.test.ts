/*
 * Starts the whole server for each test and reads its documents the way a user would, over HTTP.
 * `wordsOf` turns a PDF into one line of text, so that patterns can check the content, order and
 * amounts of what is printed. The tests compare several readers of the same paper: an office user
 * sees prices on a work order, a field worker does not, and a client opens the portal pages with
 * no token.
 */
import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { test } from 'node:test';
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { addDays, longDay, today } from '../core/clock.ts';
import { png } from '../seeding.ts';
import { start } from '../testing.ts';
import type { Team } from '../workorders/records.ts';
import type { Estimate } from './records.ts';

/**
 * Gives the status as text, such as '404', when the reply is not a success, so the same helper
 * serves for refusals and for contents.
 */
async function wordsOf(url: string): Promise<string> {
  const reply = await fetch(url);
  if (!reply.ok) return `${reply.status}`;
  const { promise } = getDocument({
    data: new Uint8Array(await reply.arrayBuffer()),
    verbosity: 0,
  });
  const pdf = await promise;
  const texts = [];
  for (let page = 1; page <= pdf.numPages; page++) {
    const { items } = await (await pdf.getPage(page)).getTextContent();
    // Marked content in a PDF has no `str`. It becomes an empty text here and is dropped by the
    // filter below.
    texts.push(...items.map((item) => ('str' in item ? item.str : '')));
  }
  // The bar shows where one piece of text ends, so a pattern like `Total\|\$ 210.00` matches only
  // an amount printed directly after its label.
  return texts.filter((text) => text.trim()).join('|');
}

test('an estimate and a draft can be read as PDF, with a token only', async () => {
  const server = await start();
  const diego = await server.as('diego.ramos');
  const authorization = await server.tokenOf('diego.ramos');
  const { lead_id, client_id } = await diego.data('/estimates/fetch/30017');
  const digest = (text: string) => createHash('md5').update(text).digest('hex');
  const address = (text: string) => `${server.url}payments/estimate/${digest(text)}`;

  const saved = await wordsOf(
    `${address(`${lead_id}-E${client_id}`)}?authorization=${authorization}`,
  );
  assert.match(
    saved,
    /Estimate 20017-E.*Tree removal\|.*Discount\|-\$ 100.00\|.*Total\|\$ 2,192.20/,
  );
  // The digest of the ids without `-E` between them has to lead to the same document.
  assert.equal(
    await wordsOf(`${address(`${lead_id}${client_id}`)}?authorization=${authorization}`),
    saved,
  );
  assert.equal(await wordsOf(`${address('no such')}?authorization=${authorization}`), '404');
  assert.equal(await wordsOf(address(`${lead_id}-E${client_id}`)), '401');

  const olivia = await server.as('olivia.hart');
  const { client } = await olivia.data('/leads/fetch/20068');
  const own = { client_id: client.id, lead_id: 20068 };
  const query = `client_id=${client.id}&lead_id=20068&brand_id=2&authorization=${authorization}`;
  const preview = `${server.url}app/estimates/get_preview_draft_estimate?${query}&clear=cache`;
  // The lead has no draft yet, so there is nothing to preview.
  assert.equal(await wordsOf(preview), '404');
  const line = {
    service_name: 'Shape the yew',
    service_description: 'By *hand*, 2*3*4 ft',
    service_price: 200,
    quantity: 2,
  };
  // The chips are not declined themselves. They must still be missing from the PDF, because the
  // contents of a declined bundle are declined with it.
  const chips = { service_name: 'Chips', service_price: 50, service_status: 0 };
  const unwanted = { service_name: 'Mulch', service_status: 1, is_bundle: true, items: [chips] };
  for (const estimates_service of [line, unwanted]) {
    await diego.data('/estimates/setEstimateDraftService', { ...own, estimates_service });
  }
  // The price is that of the whole line, not of one piece: 200 plus 5 percent tax gives the 210.00
  // below, although the quantity is 2.
  await diego.data('/estimates/setEstimateDraftField', { ...own, estimate_tax_value: 5 });
  const draft = await wordsOf(preview);
  assert.match(
    draft,
    /^Millrace Plant Health.*2 × Shape the yew.*By hand, 2\*3\*4 ft.*Total\|\$ 210.00/,
  );
  assert.doesNotMatch(draft, /Mulch|Chips/);
});

test('an invoice and a work order can be read as PDF, and the client reads without signing in', async () => {
  const server = await start();
  const olivia = await server.as('olivia.hart');
  const pdf = async (path: string, username = 'olivia.hart') =>
    wordsOf(`${server.url}app${path}?authorization=${await server.tokenOf(username)}`);
  const estimate: Estimate = await olivia.data('/estimates/fetch/30017');
  const [first] = estimate.invoices;
  // Only the first 40 bytes of a picture are kept, so it cannot be decoded. The invoice has to
  // come out as a PDF all the same.
  const damaged = png(9, 9, () => [0, 0, 0]).subarray(0, 40);
  const owner = { estimate_id: estimate.estimate_id, invoice_id: first?.id };
  await olivia.upload('/estimates/upload', owner, [['damaged.png', Buffer.from(damaged)]]);

  const invoice = await pdf(`/invoices/showpdf/${first?.id}`);
  assert.match(invoice, /Invoice 20017-I-1\|.*Due on\|.*Total\|\$ /);
  assert.equal(await pdf('/invoices/showpdf/59999'), '404');

  const address = `/workorders/showpdf/${estimate.workorder_id}/`;
  assert.match(await pdf(address), /Work order 20017-W.*Total\|\$ .*Leave the chips/);
  const forCrew = await pdf(address, 'diego.ramos');
  assert.match(forCrew, /Work order 20017-W.*Leave the chips/);
  // No dollar sign at all may reach the crew, while the notes for the work still do.
  assert.doesNotMatch(forCrew, /\$/);

  for (const [link = '', title] of [
    [estimate.portal_link, 'Estimate 20017-E'],
    [first?.portal_link, 'Invoice 20017-I-1'],
  ]) {
    // `server.get` takes a path without its leading slash, so the host and that slash are cut off
    // the link.
    const page = await server.get(new URL(link).pathname.slice(1));
    // `[^]*` also matches line breaks, which `.` would not, and the page is HTML of many lines.
    assert.match(page.body, new RegExp(`<h1>${title}</h1>[^]*Total`));
    assert.doesNotMatch(page.body, /damaged/);
  }
  assert.equal((await server.get('portal/estimates/guessed')).status, 404);
});

test("a job's paper holds its own work, and a crew's plan a page for each day", async () => {
  const server = await start();
  const olivia = await server.as('olivia.hart');
  const { teams } = (await olivia.get(`/schedule/teams/get/${today()}`)).body as { teams: Team[] };
  const [first, , planters] = teams as [Team, Team, Team];
  const job = first.events.find(({ event_wo_id }) => event_wo_id === 60014)!;
  const pdf = async (path: string, username: string) =>
    wordsOf(`${server.url}${path}?authorization=${await server.tokenOf(username)}`);

  const address = `app/workorders/showpdf/60014/${job.id}`;
  const forLeader = await pdf(address, 'diego.ramos');
  assert.match(forLeader, /Planned for\|.*, 13:00\|.*Hedge trimming\|.*Subtotal\|\$ 175.00/);
  assert.doesNotMatch(forLeader, /Cedar mulch/);
  assert.doesNotMatch(await pdf(address, 'nia.brooks'), /\$/);
  // The job exists but belongs to work order 60014, so asking for it under 60015 finds nothing.
  assert.equal(await pdf(address.replace('60014', '60015'), 'olivia.hart'), '404');

  const plan = await pdf(`schedule/workorder_overview/${planters.team_id}`, 'olivia.hart');
  const days = [-1, 0, 1].map((count) => longDay(addDays(today(), count)));
  // Joining the days with the crew's line makes a pattern that needs yesterday, today and tomorrow
  // in this order, with the crew named between one day and the next.
  assert.match(plan, new RegExp(`${days.join('.*Sana Okafor, Pickup 1.*')}.*Cedar mulch`));
});
