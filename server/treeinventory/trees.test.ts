/*
 * Drives the tree calls through a started server as the user olivia.hart and checks what later
 * replies show. The first test follows two trees of client 10030 into a draft, then a saved
 * estimate, then the tree's history. The second copies a project of client 10026, changes a tree
 * of the copy and deletes both again. Each test starts its own server and relies on the seeded
 * projects, so changes to the seed can break them.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { drawTree } from '../seeding.ts';
import { start } from '../testing.ts';
import type { Tree, TreeProject } from './records.ts';

/**
 * Real image bytes, because uploads are judged by their content.
 */
const picture = new Uint8Array(drawTree(1));

test('trees become the lines of an estimate, which they are found in once it is saved', async () => {
  const olivia = await (await start()).as('olivia.hart');
  const projects = async (): Promise<TreeProject[]> =>
    (await olivia.data('/Treeinventory/fetch/10030')).client.schemes;
  const [project] = await projects();
  const chosen = project!.points.slice(0, 2);
  // The ids travel as one string in the form "[1, 2]", from which the server picks the numbers.
  const ti_ids = `[${chosen.map(({ ti_id }) => ti_id).join(', ')}]`;
  const screen_map = `data:image/png;base64,${Buffer.from(picture).toString('base64')}`;
  const asked = { lead_id: 'new', ti_tis_id: project!.tis_id, ti_ids, screen_map };
  const names = await olivia.data('/treeinventory/create_estimate', asked);

  const readDraft = async () =>
    (await olivia.data('/estimates/getDraftEstimate', names)).lead.estimate;
  // the same trees again change nothing
  await olivia.data('/treeinventory/create_estimate', { ...asked, lead_id: names.lead_id });
  // Read only after the second request, so trees added twice would show up as four prices where
  // two are expected.
  const draft = await readDraft();
  assert.deepEqual(
    draft.estimates_service.map((line: { service_price: number }) => line.service_price),
    chosen.map(({ ti_cost, ti_stump_cost }) => ti_cost + ti_stump_cost),
  );
  assert.match(draft.client_files[0].filepath, /tree_inventory_map\.png$/);

  const { estimates_service } = draft;
  const saved = await olivia.data('/estimates/save', { ...names, estimates_service });
  const estimate = await olivia.data(`/estimates/fetch/${saved.estimate_id}`);
  // The map was stored with the lead's draft and must still be there once the estimate is saved.
  assert.match(estimate.client_files[0].filepath, /tree_inventory_map\.png$/);
  // This call expects the id of a tree under the name `tis_id`.
  const { body } = await olivia.post('/treeinventory/get_tree_history_data', {
    tis_id: chosen[0]!.ti_id,
  });
  assert.equal(body.list[0].estimate[0].lead_id, names.lead_id);
  const again = { ...asked, lead_id: names.lead_id };
  // The lead has an estimate by now, so no more trees can be drafted for it.
  assert.equal((await olivia.post('/treeinventory/create_estimate', again)).status, 409);
});

test('a project is copied with its trees, and a tree keeps its photos', async () => {
  const olivia = await (await start()).as('olivia.hart');
  const projects = async (): Promise<TreeProject[]> =>
    (await olivia.data('/Treeinventory/fetch/10026')).client.schemes;
  const [source] = await projects();
  const { tis_name, tis_address, tis_city, tis_client_id } = source!;
  const fields = { tis_name, tis_address, tis_city, tis_client_id };
  const copying = { ...fields, tis_copy_id: source!.tis_id, tis_copy: 1 };
  // No file is sent along, which is the case in which the copy takes over the source's overlay.
  const { body } = await olivia.upload('/treeinventory/save_project', copying, []);
  const copy = (await projects()).at(-1)!;
  assert.equal(copy.tis_id, body.tis_id);
  assert.ok(copy.tis_overlay_path && copy.points.length === source!.points.length);

  const [first, second] = copy.points as [Tree, Tree];
  // Strips the members that exist only in replies; the rest can be sent back as the fields of a
  // tree.
  const { ti_file: _, ti_files: _files, tree_type: _type, work_types: _work, ...tree } = first;
  // An empty `work_types` chooses nothing, since only names that begin with "work_types[" are
  // read.
  const save = (change: object, files: [string, Uint8Array<ArrayBuffer>][] = []) =>
    olivia.upload('/treeinventory/save', { ...tree, work_types: '', ...change }, files);
  assert.equal((await save({ ti_tree_number: second.ti_tree_number })).status, 409);
  const text = new TextEncoder().encode('no picture');
  // The name says PNG but the content is text, so it must be refused.
  assert.equal((await save({}, [['photo.png', text]])).status, 400);
  const added = await save({ 'work_types[0]': 3 }, [['new.png', picture]]);
  assert.equal(added.body.data.ti_files.length, first.ti_files.length + 1);
  assert.deepEqual(added.body.data.work_types, [{ tiwt_work_type_id: 3 }]);
  // Saving without files must leave the earlier photos alone.
  assert.equal((await save({})).body.data.ti_files.length, first.ti_files.length + 1);

  // the second time there is nothing left to delete
  for (const ti_id of [first.ti_id, first.ti_id]) {
    await olivia.data('/treeinventory/delete', { ti_id });
    await olivia.data('/treeinventory/delete_project', { tis_id: copy.tis_id });
  }
  // The source must keep all its trees after its copy is deleted.
  assert.deepEqual(
    (await projects()).map(({ tis_id, points }) => [tis_id, points.length]),
    [[source!.tis_id, source!.points.length]],
  );
});
