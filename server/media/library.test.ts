/*
 * Runs the company's library through a started server, as a signed-in user would. Each test gets a
 * fresh lead from `withLibrary`, copies the picture to it, and then checks what the lead or the
 * estimate lists. The recurring question is which file a request means, since copies can be named
 * by the library's own path. The tests therefore make several copies and check that the right one
 * changes while the original stays as it was.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { start } from '../testing.ts';
import type { FileRow } from './records.ts';

const contentAt = async (url: string) => Buffer.from(await (await fetch(url)).arrayBuffer());

/** Signs Olivia in, and returns the library and a lead that she has created without network. */
async function withLibrary() {
  const olivia = await (await start()).as('olivia.hart');
  // The app's own id for a lead made offline. The server must accept it later in place of
  // `lead_id`.
  const tmp_lead_id = 1766750000000;
  const { lead_id } = await olivia.data('/leads/create_lead', { client_id: 10001, tmp_lead_id });
  const library: FileRow[] = await olivia.data('/files/library');
  const picture = library.find(({ name }) => name === 'Crew at work.png')!;
  const copy = (to: string, body = {}): Promise<FileRow> =>
    olivia.data(`/files/${picture.id}/${to}`, body);
  const leadFiles = async (id = lead_id): Promise<FileRow[]> =>
    (await olivia.data(`/leads/fetch/${id}`)).files;
  return { olivia, lead_id, tmp_lead_id, library, picture, copy, leadFiles };
}

// Copies once by the temporary id and once by the real one; both must land on the same lead.
// Sending the same `request_mark` again returns the earlier copy, so the lead ends up with two
// files, not three.
test('each call makes a copy of its own, and a repeat makes none', async () => {
  const { olivia, lead_id, tmp_lead_id, library, picture, copy, leadFiles } = await withLibrary();
  // The list is sorted by name, from 'Aftercare.txt' to 'Stump grinder.png', not in the order of
  // seeding.
  assert.deepEqual(
    library.map(({ extension }) => extension),
    ['txt', 'png', 'pdf', 'pdf', 'pdf', 'png'],
  );
  assert.match(picture.filepath, /^uploads\/file_library\/0\//);

  const first = await copy(`copy/lead/${tmp_lead_id}`);
  const second = await copy(`copy/lead/${lead_id}`, { request_mark: 'a' });
  assert.deepEqual(await copy(`copy/lead/${lead_id}`, { request_mark: 'a' }), second);
  assert.deepEqual(await leadFiles(), [first, second]);
  assert.deepEqual(await contentAt(first.url), await contentAt(picture.url));

  // In turn: a copy can't be the source of another, two owners that can't receive one, a client to
  // whom the lead doesn't belong, and the deletion of a library file.
  const refusals: [string, number][] = [
    [`${first.id}/copy/lead/${lead_id}`, 404],
    [`${picture.id}/copy/invoice/1`, 404],
    [`${picture.id}/copy/library/0`, 404],
    [`${picture.id}/copyDraft/10002/${lead_id}`, 404],
    [`${picture.id}/delete`, 403],
  ];
  for (const [path, status] of refusals) {
    assert.equal((await olivia.post(`/files/${path}`)).status, status, path);
  }
});

test("the library's path means the copy, and the library's file never changes", async () => {
  const { olivia, lead_id, picture, copy, leadFiles } = await withLibrary();
  const original = await contentAt(picture.url);
  // The first three bytes are enough for `kindOf` to take this for a JPEG.
  const edited = Buffer.from('\xff\xd8\xff\xe0edited', 'latin1');
  const paint = () =>
    olivia.upload('/paint/save', { file_url: picture.filepath }, [['a.jpg', edited]]);
  // The comparison with `original` below covers this save as well as the next one.
  await paint(); // there is no copy yet

  const own = await copy(`copy/lead/${lead_id}`);
  await paint();
  assert.deepEqual(await contentAt(own.url), edited);
  assert.deepEqual(await contentAt(picture.url), original);

  // This copy is newer, so the latest copy alone would be the wrong one to hide: the `lead_id` in
  // the request has to decide.
  await copy('copy/lead/20002');
  await olivia.data('/leads/hide_photo', { lead_id, show: false, path: picture.filepath });
  assert.equal((await leadFiles())[0]!.checked, false);
  assert.equal((await leadFiles(20002)).at(-1)!.checked, true);
});

test("a draft's copy joins the estimate by its save, or at once when that is saved already", async () => {
  const { olivia, lead_id, picture, copy } = await withLibrary();
  const toDraft = () => copy(`copyDraft/10001/${lead_id}`);
  const named = await toDraft();
  // This copy is the later of two unclaimed ones. The save must therefore go by the `id` that is
  // sent with the path, and leave this one out of the estimate.
  await toDraft(); // taken out of the draft again
  const { estimate_id } = await olivia.data('/estimates/save', {
    lead_id,
    estimates_service: [{ service_id: 1, service_name: 'Pruning', service_price: 100 }],
    pre_uploaded_client_files: [{ filepath: picture.filepath, id: named.id, show_client: false }],
  });
  // The estimate exists by now, so this copy needs no further save, and it is shown to the client
  // by default.
  const late = await toDraft();
  const { client_files } = await olivia.data(`/estimates/fetch/${estimate_id}`);
  assert.deepEqual(
    client_files.map(({ id, checked }: FileRow) => [id, checked]),
    [
      [named.id, false],
      [late.id, true],
    ],
  );
});
