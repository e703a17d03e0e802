/*
 * Runs the estimate routes against a freshly started server and checks both the replies and the
 * state behind them. Each test gets its server and a signed-in user from `company`, posts bodies
 * put together by the small builders below, and mostly compares the estimate as fetched again, not
 * the reply to the save. Expected values lean on the seeded company, with its fixed ids and its 46
 * estimates. Inside a test the steps build on one another, so their order matters.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { addDays, today } from '../core/clock.ts';
import { png } from '../seeding.ts';
import { start } from '../testing.ts';
import type { Estimate, Line } from './records.ts';

const lead_id = 20068; // without an estimate
/**
 * Ids of the kind that a device gives out while offline. They stand in requests where the server's
 * own ids would be.
 */
const [tmpClient, tmp_lead_id, tmpEstId] = [1766750000001, 1766750000002, 1766750000003];
/**
 * A real, if tiny, picture: the signature test shows that bytes which are no picture are refused
 * with 400.
 */
const signature = `data:image/png;base64,${png(2, 2, () => [0, 0, 0]).toString('base64')}`;

/**
 * Lines share one `service_id` unless `more` replaces it, so the tests tell them apart by name.
 */
const line = (service_name: string, service_price: number, more: object = {}) => ({
  service_id: 101,
  service_name,
  service_price,
  ...more,
});
/**
 * The price of 9999 matches no contents used here. If a bundle were ever counted by its own price,
 * the expected sums would be far off.
 */
const bundle = (contents: object[], more: object = {}) =>
  line('Set', 9999, { is_bundle: true, bundles_services: contents, items: contents, ...more });
/**
 * A second argument of 1 turns the amount into a percentage; left out, it is money.
 */
const off = (discount_amount: number, discount_percents = 0) => ({
  discount: { discount_amount, discount_percents },
});
/**
 * A bundle becomes a nested list, so one comparison covers both order and nesting: [['A'], 'B'] is
 * a bundle holding A, followed by B.
 */
const names = (lines: Line[]): unknown[] =>
  lines.map(({ service_name, items }) => (items ? names(items) : service_name));

async function company() {
  const server = await start();
  const olivia = await server.as('olivia.hart');
  const fetch = (id: number): Promise<Estimate> => olivia.data(`/estimates/fetch/${id}`);
  // Saves through any route whose reply names an estimate, then returns that estimate as fetched.
  // Refusals are tested with `post` instead, which exposes status and body.
  const save = async (body: object, path = '/estimates/save') =>
    fetch((await olivia.data(path, body)).estimate_id);
  return { server, olivia, fetch, save };
}

test('sums: discount, tax and total', async () => {
  const { save } = await company();
  // With the tax of 13 percent, only A is taxed. A discount is shared by price, so A carries three
  // quarters of it.
  const two = [line('A', 150), line('B', 50, { non_taxable: true })];
  // Expected are discount, tax and total. Ten percent takes 20 off, 15 of it from A, so the tax is
  // 13 percent of 135, or 17.55, and the total 180 + 17.55. With the tax contained, 150 already
  // includes 17.26 and the total stays 200. Half a cent rounds up: 5 percent of 20.10 is 1.005 and
  // becomes 1.01.
  const cases: [string, object, number[]][] = [
    ['a percentage, shared out', off(10, 1), [20, 17.55, 197.55]],
    ['money', off(40), [40, 15.6, 175.6]],
    ['never more than the sum', off(500), [200, 0, 0]],
    ['tax contained', { estimate_hst_disabled: 2 }, [0, 17.26, 200]],
    [
      'half a cent',
      { estimates_service: [line('A', 20.1)], estimate_tax_value: 5 },
      [0, 1.01, 21.11],
    ],
    ['no tax', { estimate_tax_name: '', estimate_tax_value: 0 }, [0, 0, 200]],
    [
      'a bundle by its lines, nothing that is declined',
      {
        estimates_service: [
          bundle([line('A', 100), line('B', 7, { service_status: '1' })]),
          bundle([line('C', 30)], { optional: '1', service_status: 1 }),
        ],
      },
      [0, 13, 113],
    ],
    [
      'nothing counts',
      { estimates_service: [line('A', 9, { service_status: 1 })], ...off(5) },
      [0, 0, 0],
    ],
  ];
  const { estimate_id } = await save({ lead_id, estimates_service: two });
  for (const [name, change, expected] of cases) {
    // The cases update one and the same estimate, so the usual lines and tax are sent first and
    // then overridden. The discount isn't reset here: the case after the discount of 500 expects
    // 0, so a save without a discount has to clear it.
    const { calculate: sums } = await save({
      ...{ estimate_id, estimates_service: two, estimate_tax_value: 13, estimate_hst_disabled: 0 },
      ...change,
    });
    assert.deepEqual([sums.discount_total, sums.total_tax, sums.total_with_tax], expected, name);
  }
});

test('a line comes back as it was saved, and keeps its id through an update', async () => {
  const { olivia, save } = await company();
  // Mixes the forms in which values may arrive: numbers as strings, null for an empty list, a tag
  // by its name, and a crew and equipment by id.
  const made = await save({
    lead_id,
    lead_tags: ['Permit'],
    estimates_service: [
      bundle([line('A', 1), line('B', 2, { is_product: true, tempId: 77 })]),
      line('C', 3, {
        optional: '1',
        mhr_old: '85.5',
        service_markup_rate: 40,
        estimate_service_class_id: 3,
        expenses: null,
        crews: [{ crew_id: 18 }],
        equipments: [{ equipment_item_id: 1, equipment_item_option: ['55 ft'] }],
      }),
    ],
  });
  // `position` counts through the contents of bundles, so C stands at 3 behind the set and its two
  // lines. `serviceIndex` starts again on each level, which makes C number 1 beside the set and B
  // number 1 within it.
  assert.partialDeepStrictEqual(made, {
    estimate_no: '20068-E',
    user: { id: 1 },
    lead: { lead_status_name: 'Estimated', tags: [{ name: 'Permit' }] },
    client: { estimates_totals: { declined_total: 0 } },
    estimates_service: [
      { position: 0, items: [{ position: 1 }, { position: 2, serviceIndex: 1, parentIndex: 0 }] },
      {
        position: 3,
        serviceIndex: 1,
        isOptional: 'Opt. selected',
        mhr: 85.5,
        service: { service_markup: 40, optional: 1, is_bundle: 0 },
        classes: { class_name: 'Commercial and municipal' },
        crews: [{ crew_name: 'GM' }],
        equipments: [{ name: 'Bucket truck', equipment_item_option: ['55 ft'], attachment: null }],
      },
    ],
  });
  const [set, c] = made.estimates_service as [Line, Line];
  // Null expenses come back as an empty list. A plain line has no `items` key at all, and that is
  // how `names` recognises a bundle.
  assert.deepEqual([c.expenses, 'items' in c], [[], false]);

  const { estimate_id } = made;
  // Three ways to point at a line: C by its id, B by the `tempId` from the first save, and D by an
  // id that belongs to another estimate.
  const { estimates_service: changed } = await save({
    estimate_id,
    estimates_service: [
      line('C2', 3, { id: c.id }),
      line('B', 2, { tempId: 77 }),
      line('D', 4, { id: 40001 }),
    ],
  });
  assert.deepEqual(names(changed), ['C2', 'B', 'D']);
  // B keeps its id although it has moved out of the bundle.
  assert.deepEqual([changed[0]?.id, changed[1]?.id], [c.id, set.items?.[1]?.id]);
  assert.notEqual(changed[2]?.id, 40001, "another estimate's line isn't taken");

  // A lead holds one estimate; without an `estimate_id` this counts as a second one and not as an
  // update.
  const second = await olivia.post('/estimates/save', {
    lead_id,
    estimates_service: [line('X', 1)],
  });
  assert.partialDeepStrictEqual(second, {
    status: 409,
    body: { message: 'Estimate Already Exists', lead_id },
  });
  // A rejected body is answered with HTTP 200 and `status: false`, so the HTTP status alone
  // doesn't tell whether a save worked.
  const empty = await olivia.post('/estimates/save', { estimate_id, estimates_service: [] });
  assert.deepEqual([empty.status, empty.body.status, empty.body.errors.length], [200, false, 1]);
});

test('a save shows, hides and removes only the files that it names, and only its own', async () => {
  const { fetch, save } = await company();
  // `other` takes no part in the save except that two of its files are named there, and it has to
  // come out untouched.
  const [before, other] = [await fetch(30043), await fetch(30002)];
  const [shown, hidden] = before.client_files;
  const [first, ...rest] = before.estimates_service;
  // Files are named in each accepted form: by path, by URL, by URL with a query behind it, and as
  // an object with `file`. The last two lists also name files of the other estimate.
  const after = await save({
    estimate_id: 30043,
    // the first line has lost its id on the way
    estimates_service: [{ ...first, id: 0, files: [first?.files[0]?.filepath] }, ...rest],
    estimate_pdf_files: [hidden?.filepath],
    hidden_photos: [`${first?.files[0]?.url}?1`, other.files[0]],
    removed_images: [{ file: shown?.url }, { file: other.files[1] }],
  });
  // The file that was hidden is now listed because the save put it into the PDF, and the one that
  // was shown is gone.
  assert.deepEqual(
    [after.files, after.estimate_pdf_files],
    [[hidden?.filepath], [hidden?.filepath]],
  );
  // The line's photo is found even though the line came without its id. It was named both as a
  // file of the line and as hidden, and hidden wins.
  assert.equal(after.estimates_service[0]?.files[0]?.checked, false);
  assert.deepEqual(await fetch(30002), other);
});

test('a save claims what was uploaded ahead, for the estimate or for its line', async () => {
  const { olivia, save } = await company();
  // The shade gives each picture different bytes, so no two uploads are alike.
  const pictures = ['yard', 'limb', 'gate'].map((name, shade): [string, Buffer<ArrayBuffer>] => [
    `${name}.png`,
    Buffer.from(png(1, 1, () => [shade, 0, 0])),
  ]);
  const [yard, limb, gate] = (await olivia.upload('/estimates/preupload', {}, pictures)).body.data;
  // Claims the uploads in three ways: for the estimate, by path on a line, and as an object on a
  // line that also says whether the client sees it.
  const made = await save({
    lead_id,
    pre_uploaded_client_files: [yard],
    estimates_service: [
      bundle([
        line('A', 1, {
          files: [limb.filepath],
          pre_uploaded_files: [{ ...gate, show_client: false }],
        }),
      ]),
    ],
  });
  assert.deepEqual(made.files, [yard.filepath]);
  // Both files belong to the line inside the bundle, not to the bundle or the estimate.
  assert.deepEqual(
    made.estimates_service[0]?.items?.[0]?.files.map(({ id }) => id),
    [limb.id, gate.id],
  );
  // Gate is missing here because it was claimed with `show_client: false`.
  assert.deepEqual(made.estimate_pdf_files, [yard.filepath, limb.filepath]);
});

test('saves made offline find their lead and their estimate, and make nothing twice', async () => {
  const { server, olivia, fetch, save } = await company();
  // There is no real lead yet, and the client is known by its temporary id alone.
  const offline = { client_id: tmpClient, lead_id: false, tmp_client: true };
  const first = { ...offline, tmp_lead_id, estimates_service: [line('A', 1)] };
  // 409 here means that something the save refers to hasn't arrived yet. The same body goes
  // through further down, once the client exists.
  assert.equal((await olivia.post('/estimates/save', first)).status, 409, 'the client is to come');

  const client = await olivia.data('/clients/create', {
    client_id: tmpClient,
    new_client_name: 'Ada',
    pending: true,
  });
  // Creating the client also made a lead. It has no estimate yet, so the save uses it instead of
  // opening another.
  const made = await olivia.data('/estimates/save', first);
  assert.equal(made.lead_id, client.lead_id, "the client's first lead is free");
  const linesNow = async () => names((await fetch(made.estimate_id)).estimates_service);

  // The temporary lead id leads to the saved estimate, which makes this an update from A to B. It
  // also brings in `tmpEstId`, by which the estimate is fetched below.
  await olivia.data('/estimates/save', { ...first, tmpEstId, estimates_service: [line('B', 1)] });
  // The first save arrives again after the update. It gets the same reply as before, yet the line
  // must stay B.
  assert.deepEqual(await olivia.data('/estimates/save', first), made);
  assert.deepEqual(await linesNow(), ['B'], 'a late repeat changes nothing');

  // the user returns to an earlier state; a colleague's change isn't undone by a repeated save
  const { id } = (await fetch(tmpEstId)).estimates_service[0]!;
  // Carries no estimate id. The lead together with the id of one of its lines shows that an update
  // is meant.
  const edit = (name: string) => ({
    ...offline,
    lead_id: made.lead_id,
    estimates_service: [line(name, 1, { id })],
  });
  // The third body equals the first, but D was saved in between, so it is a real change and not a
  // repeat.
  for (const name of ['C', 'D', 'C']) await olivia.data('/estimates/save', edit(name));
  assert.deepEqual(await linesNow(), ['C']);
  await (await server.as('marcus.lind')).data('/estimates/save', edit('E'));
  // The same body as this user's last save, so it counts as a repeat, and the colleague's E stays.
  await olivia.data('/estimates/save', edit('C'));
  assert.deepEqual(await linesNow(), ['E']);

  // Without the id of a known line, the save looks like a second estimate for the lead and is
  // refused.
  const stranger = { ...edit('F'), estimates_service: [line('F', 1)] };
  assert.equal((await olivia.post('/estimates/save', stranger)).status, 409);

  // A new temporary lead id for the same client means a new project. The first lead is taken, so
  // the next one is opened, and this route makes the work order along with it.
  const next = await save({ ...first, tmp_lead_id: tmp_lead_id + 10 }, '/workorder/create_force');
  assert.equal(next.lead_id, client.lead_id + 1, 'a lead of its own');
  assert.equal((await olivia.data(`/workorders/fetch/${tmp_lead_id + 10}`)).id, next.workorder_id);
  // An existing client's id works together with the offline fields too.
  const known = await save({ ...first, client_id: 10047, tmp_lead_id: tmp_lead_id + 20 });
  assert.equal(known.lead_id, client.lead_id + 2);
});

test('a signature confirms once, whether it comes before, within or after the save', async () => {
  const { server, olivia, fetch, save } = await company();
  const confirm = async (body: object) => (await olivia.post('/estimates/confirm', body)).status;
  const signed = { data: signature, is_email: 1, emails: ['ada@example.com'] };
  // A lead without an estimate, or an unknown temporary lead, gives 409, since the save may still
  // be on its way. An unknown ordinary id gives 404, and data that is no picture 400.
  assert.equal(await confirm({ ...signed, lead_id }), 409);
  assert.equal(await confirm({ ...signed, lead_id: tmp_lead_id }), 409);
  assert.equal(await confirm({ ...signed, lead_id: 29999 }), 404);
  assert.equal(await confirm({ lead_id: 20047, data: 'data:image/png;base64,AAAA' }), 400);

  // The signature travels within the save, which confirms the estimate and creates its work order
  // in one step.
  const made = await save({
    lead_id,
    tmp_client: true,
    estimates_service: [line('A', 1)],
    ...signed,
  });
  assert.deepEqual([made.status, made.workorder?.wo_status_id], [6, 2]);
  assert.match(made.files.join(), /^[^,]*signature[^,]*\.png$/);
  // The same signature sent again is answered with 200 under either lead id, but the comparison
  // below finds the estimate unchanged, with no second signature file.
  assert.equal(await confirm({ ...signed, lead_id: tmp_lead_id }), 200);
  assert.equal(await confirm({ ...signed, lead_id }), 200);
  assert.deepEqual(await fetch(made.estimate_id), made);

  // Here the signature comes on its own, for a seeded estimate that was saved long before.
  assert.equal(await confirm({ ...signed, lead_id: 20047 }), 200);
  assert.equal((await fetch(30046)).workorder?.workorder_no, '20047-W');
  // One mail in all, although the address went along with the save and with every confirmation.
  assert.deepEqual(
    (await server.outbox()).map(({ to }) => to),
    ['ada@example.com'],
  );
});

test('what is invoiced stays; what is added later gets an invoice of its own', async () => {
  const { olivia, fetch, save } = await company();
  const path = '/invoices/create_force';
  const declined = line('X', 5, { service_status: 1 });
  // When nothing can be billed, the route saves nothing either: afterwards the lead still has no
  // estimate.
  const nothing = await olivia.post(path, { lead_id, estimates_service: [declined] });
  assert.deepEqual([nothing.status, nothing.body.errors], [200, ['There is nothing to invoice']]);
  assert.equal((await olivia.data(`/project/details/${lead_id}`)).estimate, undefined);

  // A and B make 100 and the declined line doesn't count, so 100 of the discount of 130 is used
  // and 30 stays free for a later invoice.
  const made = await save(
    { lead_id, ...off(130), estimates_service: [bundle([line('A', 60), declined]), line('B', 40)] },
    path,
  );
  assert.partialDeepStrictEqual(made, {
    workorder: { status: { wo_status_name: 'Finished' } },
    invoice: { invoice_no: '20068-I', due_date: addDays(today(), 30), discount_total: 100 },
  });
  assert.deepEqual(names(made.invoice!.services), [['A'], 'B']);
  const [set, b] = made.estimates_service as [Line, Line];
  assert.deepEqual([set.service_status, set.invoice_no], [2, '20068-I']);

  const { estimate_id } = made;
  // Leaves out the invoiced bundle and sends the invoiced B with a price of 1. Neither may have an
  // effect; C is the one new line.
  const update = {
    estimate_id,
    ...off(130),
    estimates_service: [line('C', 230), line('B', 1, { id: b.id })],
  };
  // Other terms are refused as well, because the tax of the estimate is already part of an
  // invoice.
  const taxed = await olivia.post(path, { ...update, estimate_tax_value: 5 });
  assert.match(taxed.body.errors[0], /cannot be changed/);
  const after = await save(update, path);
  // The bundle that was left out is still there, behind the lines that were sent.
  assert.deepEqual(names(after.estimates_service), ['C', 'B', ['A']]);
  // The second invoice bills C alone, with the 30 left of the discount: 200 plus 13 percent is
  // 226.
  assert.deepEqual(
    after.invoices.map((one) => [one.invoice_no, one.discount_total, one.total_with_tax]),
    [
      ['20068-I', 100, 0],
      ['20068-I-1', 30, 226],
    ],
  );
  // The total shows that B kept its price: 60 + 40 + 230 less 130 is 200, and with tax 226.
  assert.deepEqual([after.free_discount, after.calculate.total_with_tax], [0, 226]);

  // The status of an invoiced line can't be set back to open.
  const reopen = { estimates_services_id: b.id, estimates_services_status_id: '0' };
  assert.equal((await olivia.post('/estimatesservices/update_status', reopen)).body.status, false);

  // no longer confirmed, it has neither work order nor invoices; what is done stays done
  await olivia.post('/estimates/update_status', { estimate_id, status_id: 1 });
  const { workorder, invoices, estimates_service } = await fetch(estimate_id);
  assert.deepEqual([workorder, invoices], [undefined, []]);
  assert.deepEqual(
    estimates_service.map((one) => [one.service_status, one.invoice_id]),
    [
      [2, null],
      [2, null],
      [2, null],
    ],
  );
});

test('in a closed financial period tax and discount stay', async () => {
  const { olivia, fetch, save } = await company();
  const { lock_financial_period_date: lock } = (await olivia.get('/configurations')).body;
  // Reaches up to the day before the lock date, which is sent with dots and needs hyphens for
  // `addDays`.
  const filters = { date_to: addDays(lock.replaceAll('.', '-'), -1), status_ids: [1, 2, 3] };
  const [{ estimate_id }] = await olivia.data('/estimates/get_with_filters/1', { filters });
  const before = await fetch(estimate_id);
  const { discount, estimates_service } = before;

  // The lines go back unchanged, so the discount is the one thing that can cause the refusal.
  const changed = await olivia.post('/estimates/save', {
    ...{ estimate_id, estimates_service },
    ...off(discount.discount_amount + 50),
  });
  assert.match(changed.body.errors[0], /closed/);
  // The routes for a single change answer with 409, where the save reports the same rule in
  // `errors`.
  const replies = [
    await olivia.post('/estimates/updateDiscount', { estimate_id, discount_amount: 5 }),
    await olivia.post('/estimates/updateTax', { estimate_id, disabled: 'GST (5%)' }),
  ];
  assert.deepEqual(
    replies.map(({ status }) => status),
    [409, 409],
  );
  // Sending the old discount again is no change, so notes can still be saved in a closed period.
  const noted = { estimate_id, discount, estimates_service, estimate_crew_notes: 'Gate code 12' };
  const after = await save(noted);
  assert.deepEqual(
    [after.estimate_crew_notes, after.calculate],
    [noted.estimate_crew_notes, before.calculate],
  );
});

test("statuses carry through the project and into the client's totals", async () => {
  const { olivia, fetch, save } = await company();
  // No lead is named; the save finds or opens one for the client and returns its id.
  const { estimate_id, lead_id, estimates_service } = await save({
    client_id: 10048,
    estimates_service: [bundle([line('A', 60), line('B', 40)])],
  });
  // In order: in progress, confirmed, declined, number of work orders, and sales, which come from
  // invoices.
  const totals = async () => {
    const client = await olivia.data('/clients/details/10048');
    const { inprogress_total, confirmed_total, declined_total } = client.estimates_totals;
    return [
      inprogress_total,
      confirmed_total,
      declined_total,
      client.workorders_count,
      client.sales_totals.total,
    ];
  };
  // `reason_id` goes along every time but is checked for the decline alone.
  const setStatus = async (status_id: number) =>
    (await olivia.post('/estimates/update_status', { estimate_id, status_id, reason_id: 2 })).body;
  assert.deepEqual(await totals(), [100, 0, 0, 0, 0]);
  const first = (await setStatus(6)).lead.estimate.workorder.id;
  // Confirming twice keeps the same work order.
  assert.equal((await setStatus(6)).lead.estimate.workorder.id, first);
  assert.deepEqual(await totals(), [0, 100, 0, 1, 0]);
  assert.equal((await setStatus(4)).lead.estimate.estimate_reason_decline, 2);
  assert.deepEqual(await totals(), [0, 0, 100, 0, 0]);
  // Declining removes the work order, so confirming again below gives one whose id has to be read
  // anew.
  assert.equal((await olivia.get(`/workorders/fetch/${first}`)).body.status, false);

  const workorder_id = (await setStatus(6)).lead.estimate.workorder.id;
  const [set] = estimates_service as [Line];
  // Returns whether unfinished lines remain, then the status of the set followed by those of its
  // contents.
  const setLine = async ({ id }: Line, status: number) => {
    const body = { estimates_services_id: id, estimates_services_status_id: status };
    const reply = (await olivia.post('/estimatesservices/update_status', body)).body;
    const [now] = (await fetch(estimate_id)).estimates_service as [Line];
    return [reply.exists_unfinished, ...[now, ...now.items!].map((one) => one.service_status)];
  };
  // Declining the set declines both contents. Reopening A reopens the set around it and leaves B
  // declined, so from here on 60 counts instead of 100.
  assert.deepEqual(await setLine(set, 1), [false, 1, 1, 1]);
  assert.deepEqual(await setLine(set.items![0]!, 0), [true, 0, 0, 1]);

  const setWork = async (workorder_status_id: string) =>
    (await olivia.post('/workorders/update_status', { workorder_id, workorder_status_id })).body;
  const finish = () => setWork('0');
  // The first finish makes an invoice. The repeat succeeds without an `invoice_id`, so nothing is
  // billed twice.
  assert.ok((await finish()).invoice_id);
  assert.deepEqual(await finish(), { status: true });
  // The sales are the 60 of A plus 13 percent tax, 67.80.
  assert.deepEqual(await totals(), [0, 60, 0, 1, 67.8]);
  // Taking the work back from finished withdraws the invoice from the sales, while A stays
  // completed. Finishing once more therefore has something to bill again.
  assert.deepEqual(await setWork('2'), { status: true });
  assert.deepEqual(await totals(), [0, 60, 0, 1, 0]);
  assert.equal((await fetch(estimate_id)).estimates_service[0]!.items![0]!.service_status, 2);
  assert.ok((await finish()).invoice_id);

  await olivia.data('/leads/update_status', { lead_id, status_id: 2 });
  assert.deepEqual(await totals(), [0, 0, 0, 0, 0]);
});

test('the list narrows by each filter, and shows its own to whoever may see no more', async () => {
  const { server, olivia } = await company();
  const ask = async (filters: object, user = olivia, page = 1) =>
    (await user.post(`/estimates/get_with_filters/${page}`, { filters })).body;
  const first = await ask({});
  assert.deepEqual([first.total, first.last_page, first.data.length], [46, 3, 20]);
  assert.equal((await ask({}, olivia, 3)).data.length, 6);
  // Gathered page by page in the server's order. Filtering this list in the test gives the
  // expected result for each case, order included.
  const all: Estimate[] = [];
  for (const page of [1, 2, 3]) all.push(...(await ask({}, olivia, page)).data);

  // Tag, item and brand are read from a listed estimate, so that those filters are sure to have a
  // match.
  const [sample] = all.filter(({ lead }) => lead?.tags.length) as [Estimate];
  const tag = sample.lead!.tags[0]!.id;
  const item = sample.estimates_service[0]!.service_id;
  const from = addDays(today(), -20);
  // An item inside a bundle counts as well as one on a line of its own.
  const hasItem = ({ estimates_service }: Estimate) =>
    estimates_service.some((line) =>
      [line, ...(line.items ?? [])].some((l) => l.service_id === item),
    );
  // Ids may come as strings. An estimator id that nobody has, 99999, brings in the estimates
  // without a user.
  const cases: [object, (estimate: Estimate) => boolean][] = [
    [{ status_ids: [1, '2'] }, ({ status }) => status <= 2],
    [{ estimator_id: [2] }, ({ user }) => user?.id === 2],
    [{ estimator_id: [2, 99999] }, ({ user }) => !user || user.id === 2],
    [{ service_id: [item] }, hasItem],
    [{ lead_tags: [tag] }, ({ lead }) => !!lead?.tags.some(({ id }) => id === tag)],
    [
      { brands: [sample.estimate_brand_id] },
      (e) => e.estimate_brand_id === sample.estimate_brand_id,
    ],
    [{ date_from: from, date_to: from }, ({ date_created }) => date_created.startsWith(from)],
    [{ date_from: from }, ({ date_created }) => date_created >= from],
    [
      { total_from: 300, total_to: 900, status_ids: [6] },
      ({ calculate: { sum_for_services: sum }, status }) =>
        sum >= 300 && sum <= 900 && status === 6,
    ],
  ];
  for (const [filters, fits] of cases) {
    const expected = all.filter(fits);
    const { total, data } = await ask(filters);
    // A filter that matches nothing would prove little, so a match is required, except for the
    // single day, on which there may be no estimate.
    assert.ok(total > 0 || 'date_to' in filters, JSON.stringify(filters));
    // The total covers all matches, whereas the data holds the first page of at most 20.
    assert.deepEqual(
      [total, data.map((e: Estimate) => e.estimate_id)],
      [expected.length, expected.slice(0, 20).map((e) => e.estimate_id)],
      JSON.stringify(filters),
    );
  }

  const marcus = await server.as('marcus.lind');
  // Marcus is user 2 and sends no filter, yet gets his own estimates and no others.
  const own = all.filter(({ user }) => user?.id === 2).length;
  assert.equal((await ask({}, marcus)).total, own);
});

test('a deleted estimate takes all below along, and its lead is open again', async () => {
  const { olivia, save } = await company();
  const { estimate_id: id, workorder_id } = await save(
    { lead_id, estimates_service: [line('A', 1)] },
    '/workorder/create_force',
  );
  // Deleting twice gives the same answer, so a repeated request does no harm.
  for (let time = 0; time < 2; time++) {
    assert.equal((await olivia.post('/estimates/delete', { id })).body.status, 'ok');
  }
  const { lead } = await olivia.data(`/leads/fetch/${lead_id}`);
  assert.deepEqual([lead.lead_status_name, lead.estimate], ['New', undefined]);
  assert.equal((await olivia.get(`/workorders/fetch/${workorder_id}`)).body.status, false);
});

test('tax and discount of a saved estimate change until a line is invoiced', async () => {
  const { olivia, fetch, save } = await company();
  // The two make 530, and a discount of 100 leaves 430. A's share of that is 180 * 430 / 530 =
  // 146.04, and 13 percent of it is the 18.99 expected first.
  const lines = [line('A', 180), line('B', 350, { non_taxable: true })];
  const { estimate_id } = await save({ lead_id, estimates_service: lines });
  const sums = async () => {
    const { calculate, tax_label } = await fetch(estimate_id);
    return [calculate.discount_total, calculate.total_tax, calculate.total_with_tax, tax_label];
  };
  const tax = (body: object) => olivia.post('/estimates/updateTax', { estimate_id, ...body });
  const discount = { estimate_id, discount_amount: 100, discount_percents: 0 };
  await olivia.data('/estimates/updateDiscount', discount);
  assert.deepEqual(await sums(), [100, 18.99, 448.99, 'HST (13%)']);
  // With the tax contained, the total stays at 430, and 6.95 is the part of 146.04 that is tax at
  // 5 percent.
  await tax({ disabled: 'GST (5%)', inclTax: 1 });
  assert.deepEqual(await sums(), [100, 6.95, 430, 'GST (5%)']);
  await tax({ disabled: 'Sales tax (8.25%)', inclTax: 0, recommendationValue: 8.25 });
  assert.deepEqual(await sums(), [100, 12.05, 442.05, 'Sales tax (8.25%)']);
  // This label was accepted above along with its `recommendationValue`; without the rate it is
  // refused, while the GST label needs none.
  assert.equal((await tax({ disabled: 'Sales tax (8.25%)' })).status, 400);

  // Invoicing the lines locks both tax and discount, and the two calls below get 409.
  await save({ estimate_id, ...{ discount }, estimates_service: lines }, '/invoices/create_force');
  assert.equal((await tax({ disabled: 'GST (5%)' })).status, 409);
  assert.equal((await olivia.post('/estimates/updateDiscount', discount)).status, 409);
});

test('a field worker adds work behind the other lines', async () => {
  const { server, fetch, save } = await company();
  const { estimate_id } = await save({ lead_id, estimates_service: [line('A', 1), line('B', 2)] });
  const diego = await server.as('diego.ramos');
  const add = (estimates_service: object[]) =>
    diego.post('/estimatesservices/add_additional_services', { estimate_id, estimates_service });
  assert.equal((await add([])).status, 400);
  // The new lines go behind the existing ones in the order sent, and the flag for additional work
  // is stored as given.
  await add([bundle([line('C', 3)]), line('D', 4, { is_additional_work: true })]);
  const { estimates_service: now } = await fetch(estimate_id);
  assert.deepEqual(names(now), ['A', 'B', ['C'], 'D']);
  assert.deepEqual([now[0]?.is_additional_work, now[3]?.is_additional_work], [false, true]);
});

test('a copy is a new project, with all that was asked for or one of its invoices', async () => {
  const { olivia, fetch } = await company();
  const source = await fetch(30017); // two parts, a signature, photos, a discount in money
  // Gives the bare HTTP status when the copy is refused, otherwise the new project with the
  // `invoice_id` from the reply.
  const copy = async (body: object) => {
    const sent = { estimate_id: 30017, new_client_id: 10021, ...body };
    const reply = await olivia.post('/estimates/copyFast', sent);
    if (reply.status !== 200) return reply.status;
    const { lead_id, invoice_id } = reply.body.result;
    return { ...(await olivia.data(`/project/details/${lead_id}`)), invoice_id };
  };
  // The copy goes to another client and takes that client's address. Lines, notes and discount
  // come along; files and invoices don't.
  const whole = await copy({ to_status: 'estimate', est_status: 5 });
  assert.deepEqual(names(whole.estimate.estimates_service), names(source.estimates_service));
  assert.partialDeepStrictEqual(whole, {
    client: { id: 10021 },
    lead: { address: whole.client.client_address, lead_status_name: 'Estimated' },
    estimate: {
      ...{ status: 5, files: [], invoices: [], discount: source.discount },
      estimate_crew_notes: source.estimate_crew_notes,
    },
  });

  const [part] = source.invoices;
  // Copying one invoice brings just its lines and arrives at the same total. As the client stays
  // the same, the address of the source project is kept.
  const billed = await copy({
    ...{ to_status: 'invoices', invoices_status: 2, invoice_id: part!.id },
    new_client_id: source.client_id,
  });
  assert.deepEqual(names(billed.estimate.estimates_service), names(part!.services));
  assert.partialDeepStrictEqual(billed, {
    lead: { address: source.lead!.address },
    estimate: { invoice: { id: billed.invoice_id, total_with_tax: part!.total_with_tax } },
  });
  // An unknown status is a bad request, while an unknown invoice is not found.
  assert.equal(await copy({ to_status: 'workorders', wo_status: 77 }), 400);
  assert.equal(await copy({ to_status: 'invoices', invoice_id: 59999 }), 404);
});
