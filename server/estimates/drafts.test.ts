/*
 * Drives the draft calls over HTTP as the estimate editor would and checks each result by reading
 * the draft back. `begin` gives each test a fresh server and a set of helpers that add the ids of
 * one lead to every body. From there the tests follow a draft through its life: fields and lines
 * are sent, files and a scheme are attached, and saving turns it into an estimate, after which
 * late changes are ignored.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { png } from '../seeding.ts';
import { start } from '../testing.ts';
import type { Line } from './records.ts';

const draftOf = { client_id: 10021, lead_id: 20068 }; // a lead without an estimate
/**
 * Another shade gives other bytes, so a test can tell which picture a stored file holds.
 */
const picture = (shade: number) => Buffer.from(png(2, 2, () => [shade, 0, 0]));
const dataUrl = (shade: number) => `data:image/png;base64,${picture(shade).toString('base64')}`;

/** Signs in Diego, a field worker, who makes estimates on jobs. */
async function begin() {
  const server = await start();
  const diego = await server.as('diego.ramos');
  // The client's id is read from the server, because a draft call finds its lead only when lead
  // and client belong together.
  const { lead } = await (await server.as('olivia.hart')).data(`/leads/fetch/${draftOf.lead_id}`);
  const own = { client_id: lead.client_id, lead_id: lead.id };
  // The body is spread last, so a test can override the ids of the lead.
  const ask = (path: string, body: object = {}) =>
    diego.data(`/estimates/${path}`, { ...own, ...body });
  return {
    server,
    diego,
    own,
    ask,
    // This is undefined while the lead has no draft, since the answer then holds an empty `lead`.
    draft: async () => (await ask('getDraftEstimate')).lead.estimate,
    put: (line: object) => ask('setEstimateDraftService', { estimates_service: line }),
    fetchFile: async (path: string) =>
      Buffer.from(await (await fetch(server.url + path)).arrayBuffer()),
  };
}

/**
 * A bundle appears as the list of its contents instead of its name, so `['A', ['B']]` means the
 * line A followed by a bundle that holds B.
 */
const names = (lines: Line[]): unknown[] =>
  lines.map(({ service_name, items }) => (items ? names(items) : service_name));

test('a draft gives back what was sent, and nothing else', async () => {
  const { diego, own, ask, draft, put } = await begin();
  assert.deepEqual(await ask('getDraftEstimate'), { lead_id: own.lead_id, lead: {} });
  // Deleting from a draft that does not exist must not leave an empty one behind.
  await ask('deleteEstimateDraftItem', { criteria: { serviceIndex: 0 } });
  assert.equal(await draft(), undefined);

  // The phone is sent as a number and has to come back as text.
  await ask('setEstimateDraftField', { estimate_crew_notes: 'Bring mats', phones: [7055550101] });
  // The second call has to keep the notes of the first. `x` is not a field of a draft and is
  // ignored.
  await ask('setEstimateDraftField', { estimate_tax_value: 5, estimate_tax_name: 'GST', x: 1 });
  const files = [{ filepath: 'uploads/a.png' }];
  // The editor's names and gaps are evened out on the way back: `mhr_old` is read as `mhr`, and
  // `expenses` of null as an empty list.
  await put({
    ...{ service_name: 'A', tempId: 1, mhr_old: 90, serviceimages: files, expenses: null },
    equipments: [{ equipment_item_id: 1 }],
  });
  const now = await draft();
  assert.partialDeepStrictEqual(now, {
    ...{ ...own, estimate_id: null, estimate_crew_notes: 'Bring mats', phones: ['7055550101'] },
    ...{ tax_value: 5, tax_name: 'GST', lead: { id: own.lead_id } },
    estimates_service: [
      {
        ...{ tempId: 1, mhr: 90, expenses: [], serviceimages: files },
        equipments: [{ name: 'Bucket truck' }],
      },
    ],
  });
  // Fields that were never sent have to be absent, not null or empty, so the editor can tell them
  // from cleared ones.
  for (const name of ['x', 'emails', 'pre_uploaded_client_files', 'estimate_brand_id']) {
    assert.equal(name in now, false, name);
  }

  // No lead has this id. Reading then gives an empty answer, while a change is refused with 409.
  const unknown = { ...own, lead_id: 1766750000001 };
  const path = '/estimates/getDraftEstimate';
  assert.deepEqual((await diego.data(path, unknown)).lead, {});
  const late = await diego.post('/estimates/setEstimateDraftField', unknown);
  assert.equal(late.status, 409);
});

test('lines are found by their tempId, else by their place', async () => {
  const { diego, own, ask, draft, put } = await begin();
  const line = (service_name: string, tempId: number | undefined, serviceIndex: number) => ({
    ...{ service_name, tempId, serviceIndex },
  });
  const inSet = (...[name, tempId, place]: Parameters<typeof line>) => ({
    ...line(name, tempId, place),
    parentIndex: 1,
  });
  const set = { ...line('Set', 2, 1), is_bundle: true };
  // Each step starts from the draft that the one before it left, so their order matters. The place
  // 9 of the first line lies beyond the end and therefore appends it.
  const steps: [string, object, unknown[]][] = [
    ['appended', line('A', 1, 9), ['A']],
    ['a bundle with its own', { ...set, items: [line('B', 3, 0)] }, ['A', ['B']]],
    ['into the bundle', inSet('C', 4, 1), ['A', ['B', 'C']]],
    ['changed in it', inSet('B2', 3, 0), ['A', ['B2', 'C']]],
    ['another at a taken place', line('D', 5, 0), ['D', 'A', ['B2', 'C']]],
    ['known, though its place is old', line('A2', 1, 0), ['D', 'A2', ['B2', 'C']]],
    ['without a tempId', line('D2', undefined, 0), ['D2', 'A2', ['B2', 'C']]],
    ['the bundle again', { ...set, bundles_services: [line('E', 6, 0)] }, ['D2', 'A2', ['E']]],
  ];
  for (const [step, sent, expected] of steps) {
    await put(sent);
    assert.deepEqual(names((await draft()).estimates_service), expected, step);
  }
  // By now the bundle has moved to place 2. Place 1 holds A2, which has no contents, so a new line
  // for it is refused.
  const lost = { ...own, estimates_service: inSet('F', 7, 0) };
  assert.equal((await diego.post('/estimates/setEstimateDraftService', lost)).status, 409);

  // The first deletion empties the bundle at place 2 but keeps the bundle, the second points
  // beyond the end and removes nothing, and the third removes D2.
  for (const [criteria, expected] of [
    [{ serviceIndex: 0, parentIndex: 2 }, ['D2', 'A2', []]],
    [{ serviceIndex: 7 }, ['D2', 'A2', []]],
    [{ serviceIndex: 0 }, ['A2', []]],
  ] as const) {
    await ask('deleteEstimateDraftItem', { criteria });
    assert.deepEqual(names((await draft()).estimates_service), expected);
  }
});

test('a draft has its files until it is saved, and then it is gone for good', async () => {
  const { diego, own, ask, draft } = await begin();
  const files: [string, Buffer<ArrayBuffer>][] = [1, 2].map((n) => [`${n}.png`, picture(n)]);
  const [yard, gate] = (await diego.upload('/estimates/preupload', own, files)).body.data;
  const shown = [yard.filepath, gate.filepath];
  await ask('setEstimateDraftField', {
    pre_uploaded_client_files: [yard, gate],
    estimate_pdf_files: shown,
  });
  const { id } = await diego.data(
    `/files/80001/copyDraft/${own.client_id}/${own.lead_id}`, // the first of the library
    {},
  );
  const uploaded = async () =>
    (await draft()).pre_uploaded_client_files.map((file: { id: number }) => file.id);
  assert.deepEqual(await uploaded(), [yard.id, gate.id, id]);

  // The file is named by its URL, yet it has to vanish from both lists, one of which holds objects
  // and the other plain paths.
  await ask('deleteDraftFile', { file: yard.url });
  assert.deepEqual(
    [await uploaded(), (await draft()).estimate_pdf_files],
    [[gate.id, id], [gate.filepath]],
  );
  // Here the file is deleted through the calls for files, not those for drafts, and the draft must
  // still lose it.
  await diego.data(`/files/${id}/delete`);
  assert.deepEqual(await uploaded(), [gate.id]);
  // This file was uploaded but never put into the draft, so the draft's own call may not delete
  // it.
  const [stray] = (await diego.upload('/estimates/preupload', own, [['3.png', picture(3)]])).body
    .data;
  const foreign = await diego.post('/estimates/deleteDraftFile', { ...own, file: stray.url });
  assert.equal(foreign.status, 404);

  const { estimate_id } = await ask('save', {
    estimates_service: [{ service_name: 'A' }],
    pre_uploaded_client_files: (await draft()).pre_uploaded_client_files,
  });
  assert.equal((await diego.data(`/estimates/fetch/${estimate_id}`)).files.length, 1);
  // The lead has its estimate now. The late call succeeds, but must not bring the draft back.
  await ask('setEstimateDraftField', { estimate_crew_notes: 'Late' });
  assert.equal(await draft(), undefined);
});

test('a colleague who saves a draft keeps the photos that others have added to it', async () => {
  const { server, diego, own, ask, put, draft } = await begin();
  const files: [string, Buffer<ArrayBuffer>][] = [1, 2].map((n) => [`${n}.png`, picture(n)]);
  const [yard, limb] = (await diego.upload('/estimates/preupload', own, files)).body.data;
  // One photo hangs on the draft as a whole and the other on a line, as the two take different
  // ways into the estimate.
  await ask('setEstimateDraftField', { pre_uploaded_client_files: [yard] });
  await put({ service_name: 'A', tempId: 1, pre_uploaded_files: [limb] });

  const marcus = await server.as('marcus.lind');
  // Marcus sends back the draft as he read it, with photos that Diego uploaded.
  const { estimate_id } = await marcus.data('/estimates/save', { ...own, ...(await draft()) });
  const saved = await marcus.data(`/estimates/fetch/${estimate_id}`);
  assert.deepEqual(saved.files, [yard.filepath]);
  assert.equal(saved.estimates_service[0].files[0].id, limb.id);
});

test('a scheme is drawn on, saved with the estimate, drawn on again and removed', async () => {
  const { diego, own, ask, fetchFile } = await begin();
  const send = async (fields: object) => {
    // The form carries the id as JSON text, so it arrives with quotation marks around it.
    const all = { ...fields, lead_id: JSON.stringify(`${own.lead_id}`) };
    return (await diego.upload('/estimates/presave_scheme', all, [])).body;
  };
  const scheme = async () => (await diego.post('/estimates/scheme', own)).body.data;
  assert.equal(await scheme(), undefined);

  // With `source` the picture is stored as the original to draw on. The next call, without it,
  // stores the result.
  const original = (await send({ source: 'true', image: dataUrl(1) })).data.path;
  assert.match(original, /^uploads\/(?!.*tmp).*scheme/);
  const { path: result } = (await send({ elements: '{"a":1}', image: dataUrl(2) })).data;
  assert.deepEqual(await scheme(), { original, elements: '{"a":1}' });
  // An empty image changes only the elements, and the result keeps its path.
  assert.equal((await send({ elements: '{"a":2}', image: '' })).data.path, result);
  // A path in place of picture data is refused. The refusal shows in the `status` of the body.
  assert.equal(
    (await send({ elements: '', image: 'uploads/x/1/80001-x/scheme.png' })).status,
    false,
  );

  const save = async (body: object) => {
    const { estimate_id } = await ask('save', body);
    const { files, estimates_service } = await diego.data(`/estimates/fetch/${estimate_id}`);
    return { files, update: { estimate_id, estimates_service } };
  };
  // The result is sent with a query after its path, which must not keep the file from being found.
  const { files, update } = await save({
    estimates_service: [{ service_name: 'A' }],
    presave_scheme: { original, result: `${result}?1`, elements: '{"a":2}' },
  });
  assert.equal(files.length, 1);
  assert.deepEqual(await fetchFile(files[0]), picture(2));
  // Sending the saved file back as the result must neither copy nor replace it.
  assert.deepEqual((await save({ ...update, presave_scheme: { result: files[0] } })).files, files);

  // the second time it was drawn without network
  const offline = { result: dataUrl(3), elements: { a: 3 } };
  // The new drawing takes the place of the old one, so there is still one file, now with the third
  // picture. Its elements were sent as an object and come back as JSON text.
  const again = (await save({ ...update, presave_scheme: offline })).files;
  assert.equal(again.length, 1);
  assert.deepEqual(await fetchFile(again[0]), picture(3));
  assert.deepEqual(await scheme(), { original, elements: '{"a":3}' });

  // Removing the picture from the estimate removes the scheme as well, so the editor starts again
  // without one.
  const removed_images = [{ file: again[0], estimate_id: update.estimate_id }];
  assert.deepEqual((await save({ ...update, removed_images })).files, []);
  assert.equal(await scheme(), undefined);
});
