/*
 * Runs uploads, downloads, edits and deletions against a started server, through the same calls
 * that a device makes. `withLead` prepares a lead without files, and `withProject` builds on it to
 * get an estimate, a work order and an invoice. The tests then send small made-up files and
 * compare the replies with what the records and the file addresses return afterwards. Several
 * tables of cases run in order against one server, so a case can depend on the files that earlier
 * ones left.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Estimate } from '../estimates/records.ts';
import { start } from '../testing.ts';
import type { FileRow } from './records.ts';

/**
 * Latin-1 turns each character up to \xff into one byte. UTF-8 would make two bytes of \xff and
 * spoil the signatures by which files are recognised.
 */
const bytes = (content: string) => Buffer.from(content, 'latin1');
/**
 * Starts with the signature of a JPEG, which is enough to be taken as one; the content after it
 * tells two pictures apart.
 */
const jpeg = (content = '') => bytes(`\xff\xd8\xff\xe0\0${content}`);
const names = (rows: FileRow[]) => rows.map(({ name }) => name);
const contentAt = async (url: string) => Buffer.from(await (await fetch(url)).arrayBuffer());

/** Signs Olivia in, with a lead that she has created without network and that has no files yet. */
async function withLead() {
  const server = await start();
  const olivia = await server.as('olivia.hart');
  const tmp_lead_id = 1766750000000;
  const { lead_id } = await olivia.data('/leads/create_lead', { client_id: 10001, tmp_lead_id });
  // Reads the files back through the lead itself, so a test sees what was stored and not just what
  // the upload replied.
  const leadFiles = async (id = lead_id): Promise<FileRow[]> =>
    (await olivia.data(`/leads/fetch/${id}`)).files;
  const add = async (name: string, content = jpeg()): Promise<FileRow> =>
    (await olivia.upload('/leads/upload', { lead_id }, [[name, content]])).body.data[0];
  return { server, olivia, lead_id, tmp_lead_id, leadFiles, add };
}

test('each file of an upload is taken or refused by its content, in the order sent', async () => {
  const { olivia, lead_id, leadFiles } = await withLead();
  // Name, content and expected type; a case without a type must be refused. The name has no say:
  // oak.png is taken as a JPEG, and virus.jpg is refused. huge.jpg holds 20480 KB plus the five
  // bytes of the signature.
  const cases: [string, Buffer<ArrayBuffer>, string?][] = [
    ['oak.png', jpeg(), 'image/jpeg'],
    ['virus.jpg', bytes('MZ\x90\0\x03')],
    ['page.html', bytes('<script>alert(1)</script>'), 'text/plain'],
    ['empty.txt', bytes('')],
    ['plan.pdf', bytes('%PDF-1.7\0'), 'application/pdf'],
    ['huge.jpg', Buffer.concat([jpeg(), Buffer.alloc(20480 * 1024)])],
    ['clip.mov', bytes('\0\0\0\x14ftypqt  '), 'video/quicktime'],
    ['voice.webm', bytes('\x1aE\xdf\xa3\x01'), 'video/webm'],
    ['archive.docx', bytes('PK\x03\x04anything.exe')],
  ];
  const sent = cases.map(([name, content]): [string, Buffer<ArrayBuffer>] => [name, content]);
  // A form can send the word "undefined" for a missing client, which must not count as a conflict
  // with the lead's client.
  const fields = { lead_id, client_id: 'undefined' };
  const rows: FileRow[] = (await olivia.upload('/leads/upload', fields, sent)).body.data;
  // One request carries all the cases, so a refused file must neither stop the ones after it nor
  // shift their entries.
  assert.deepEqual(
    rows.map((row) => [row.original_filename, row.type, !!row.id, !!row.error]),
    cases.map(([name, , type]) => [name, type, !!type, !type]),
  );
  const taken = rows.filter(({ id }) => id);
  // The refused files have left nothing on the lead.
  assert.deepEqual(await leadFiles(), taken);
  // The page with a script is served as plain text, so a browser shows it and doesn't run it.
  assert.equal((await fetch(rows[2]!.url)).headers.get('content-type'), 'text/plain');
});

test('a name is made fit for a path, and the file can be read at its address', async () => {
  const { add } = await withLead();
  // The name sent and the name in the path. The long one is cut to 96 letters, which makes 100
  // characters with its extension.
  const cases = [
    ['../../etc/oak.jpg', 'oak.jpg'],
    ['...', 'file.jpg'],
    ['Signature.jpg', 'file.jpg'],
    ['my scschemeheme map.jpg', 'my  map.jpg'],
    ['100% dead #2?.jpg', '100 dead 2.jpg'],
    ['شجرة é+&.jpg', 'شجرة é+&.jpg'],
    [`${'a'.repeat(200)}.jpg`, `${'a'.repeat(96)}.jpg`],
  ] as const;
  for (const [sent, name] of cases) {
    const row = await add(sent, jpeg(sent));
    // The folder is the file's id, a hyphen and 32 letters that the test can't foresee, so they
    // are taken out before comparing.
    const withoutKey = row.filepath.replace(/-[a-z]{32}\//, '/');
    assert.equal(withoutKey, `uploads/clients_files/10001/${row.id}/${name}`);
    assert.equal(row.original_filename, sent);
    // The content is the name as sent, so an address that led to another case's file would show.
    // The query after the path must be ignored.
    assert.deepEqual(await contentAt(`${row.url}?17`), jpeg(sent));
  }
});

test("one file's address doesn't lead to the next one", async () => {
  const { add } = await withLead();
  const [mine, next] = [await add('oak.jpg', jpeg('1')), await add('oak.jpg', jpeg('2'))];
  // Ids are consecutive and the names are equal, so the two addresses differ only in the id and
  // the letters after it.
  assert.equal(next.id, mine.id + 1);
  // Has the next file's id but still the first one's letters, so nothing may be found.
  assert.equal((await fetch(mine.url.replace(`/${mine.id}`, `/${next.id}`))).status, 404);
});

test('a recording is served in pieces', async () => {
  const { url } = await (await withLead()).add('voice.mp3', bytes('ID3456789'));
  // The file has nine bytes, numbered 0 to 8. An end beyond the last byte is cut to 8, `-3` means
  // the last three bytes, and a start at 9 lies outside the file, hence 416.
  const cases = [
    ['bytes=2-4', 206, 'bytes 2-4/9', '345'],
    ['bytes=7-99', 206, 'bytes 7-8/9', '89'],
    ['bytes=-3', 206, 'bytes 6-8/9', '789'],
    ['bytes=9-', 416, 'bytes */9', ''],
  ] as const;
  for (const [range, ...expected] of cases) {
    const reply = await fetch(url, { headers: { range } });
    assert.deepEqual(
      [reply.status, reply.headers.get('content-range'), await reply.text()],
      expected,
    );
  }
});

test('an upload finds its lead by a temporary id, and a repeat adds nothing', async () => {
  const { olivia, lead_id, tmp_lead_id, leadFiles, add } = await withLead();
  // Both spellings of the field must work. An unknown temporary id gives 409, as does a client
  // that isn't the lead's; an unknown real id gives 404.
  const cases: [object, number][] = [
    [{ Lead_id: tmp_lead_id }, 200],
    [{ lead_id: tmp_lead_id, client_id: 10001 }, 200],
    [{ Lead_id: tmp_lead_id + 1 }, 409],
    [{ lead_id, client_id: 10002 }, 409],
    [{ lead_id: 29999 }, 404],
    [{ Lead_id: null }, 404],
  ];
  for (const [fields, status] of cases) {
    // Name and content stay the same in all cases, so the second accepted upload is a repeat of
    // the first.
    const reply = await olivia.upload('/leads/upload', fields, [['image.jpg', jpeg('oak')]]);
    assert.equal(reply.status, status, JSON.stringify(fields));
  }
  await add('image.jpg', jpeg('elm')); // a phone calls all its photos the same
  // One picture from the two accepted uploads, and the elm: an equal name with other content is
  // not a repeat.
  assert.deepEqual(names(await leadFiles()), ['image.jpg', 'image.jpg']);
});

test('a pre-uploaded file is claimed once, by its own user, within 30 days', async (t) => {
  const { server, olivia, leadFiles } = await withLead();
  const preupload = async (user: typeof olivia, name: string): Promise<FileRow> =>
    (await user.upload('/leads/preupload', {}, [[name, jpeg()]])).body.data[0];
  const own = await preupload(olivia, 'old oak.jpg');
  const forgotten = await preupload(olivia, 'forgotten.jpg');
  const others = await preupload(await server.as('marcus.lind'), 'his.jpg');

  // A file can be named by its full address, even with a query, or by its path. The second one is
  // another user's and must not be claimed.
  const pre_uploaded_files = [{ file: `${new URL(own.url)}?17` }, { filepath: others.filepath }];
  // The second lead names the same files but gets none, because the first has already claimed the
  // only one that Olivia may use.
  for (const expected of [['old oak.jpg'], []]) {
    const made = await olivia.data('/leads/create_lead', { client_id: 10002, pre_uploaded_files });
    assert.deepEqual(names(await leadFiles(made.lead_id)), expected);
  }

  // Moves the clock past the 30 days that an unclaimed file is kept.
  t.mock.timers.enable({ apis: ['Date'], now: Date.now() + 32 * 86_400_000 });
  // Old files are removed at the start of an upload, not by a timer, so one more upload is needed
  // before looking.
  await preupload(await server.as('olivia.hart'), 'new.jpg');
  // The claimed file is just as old but belongs to a lead, so it stays.
  const statuses = [(await fetch(own.url)).status, (await fetch(forgotten.url)).status];
  assert.deepEqual(statuses, [200, 404]);
});

test('a file is hidden through its own project only, and can be deleted twice', async () => {
  const { olivia, lead_id, leadFiles, add } = await withLead();
  const { id, url } = await add('oak.jpg');
  const hide = (lead_id: number) =>
    olivia.post('/leads/hide_photo', { lead_id, show: false, path: url });

  // The address is right but the lead is not the file's own, so the photo must stay visible.
  assert.equal((await hide(20072)).status, 404);
  assert.equal((await leadFiles())[0]!.checked, true);
  await hide(lead_id);
  assert.equal((await leadFiles())[0]!.checked, false);

  await olivia.data(`/files/${id}/delete`);
  // A device that got no answer deletes again, and that must succeed too.
  await olivia.data(`/files/${id}/delete`, {});
  assert.deepEqual([await leadFiles(), (await fetch(url)).status], [[], 404]);
});

test('an edited picture keeps its address, its first form and its latest drawing', async () => {
  const { server, olivia, leadFiles, add } = await withLead();
  const { id, url, filepath } = await add('oak.jpg', jpeg('plain'));
  const source = () => olivia.data('/paint/source', { file: filepath });
  // The drawing also serves as the picture's content unless other content is given, so each save
  // can be recognised in both places.
  const save = (file_url: string, drawing: string, content = jpeg(drawing)) =>
    olivia.upload('/paint/save', { file_url, objects: drawing }, [['oak.jpg', content]]);
  assert.equal((await source()).paint_source_path, null);

  await save(filepath, 'arrow');
  // The first save names the picture by its path, this one by its full address; both must reach
  // the same file.
  await save(url, 'circle');
  // Refused before anything is written: the checks below still find the circle.
  assert.equal((await save(filepath, 'cross', bytes('no picture'))).status, 422);
  // This name is no address of a stored file, so the picture is stored as a new one, without a
  // lead.
  const unattached = (await save('oak.jpg', 'star')).body.data.filepath;

  const paint = await source();
  assert.equal(paint.paint_source_data, 'circle');
  // Still the picture from before the first save, not the arrow that the second save replaced.
  assert.deepEqual(await contentAt(server.url + paint.paint_source_path), jpeg('plain'));
  assert.deepEqual(await contentAt(url), jpeg('circle'));
  assert.deepEqual(await contentAt(server.url + unattached), jpeg('star'));
  assert.deepEqual(names(await leadFiles()), ['oak.jpg']);

  await olivia.data(`/files/${id}/delete`);
  // Deleting the picture takes its stored original along.
  assert.equal((await fetch(server.url + paint.paint_source_path)).status, 404);
  assert.equal((await olivia.post('/paint/source', { file: filepath })).status, 404);
});

/** Creates an invoiced project that was saved without network; two of its lines wait for pictures. */
async function withProject() {
  const { olivia, tmp_lead_id } = await withLead();
  // A second temporary id, as the device gives the lead and the estimate one each.
  const tmpEstId = tmp_lead_id + 1;
  const line = (tempId: number, backupImagesKey = '') => ({
    service_id: 101,
    service_name: `Line ${tempId}`,
    service_price: 100,
    tempId,
    backupImagesKey,
  });
  const estimates_service = [line(1), line(2, 'held_2'), line(3, 'held_3')];
  const ids = await olivia.data('/invoices/create_force', {
    tmp_lead_id,
    tmpEstId,
    estimates_service,
  });
  const estimate = (): Promise<Estimate> => olivia.data(`/estimates/fetch/${ids.estimate_id}`);
  return { olivia, ids, tmp_lead_id, tmpEstId, estimate };
}

test('an upload joins the part of the project that it names', async () => {
  const { olivia, ids, tmp_lead_id, tmpEstId, estimate } = await withProject();
  const { estimate_id, invoice_id, workorder_id } = ids;
  const firstLine = (await estimate()).estimates_service[0]!.id;
  const toLine = '/estimates/services/upload';
  // Name, path, fields and expected status. The order matters: an upload that names no line goes
  // to the first waiting line without files, and to the estimate once none is left.
  const cases: [string, string, object, number?][] = [
    ['estimate', '/estimates/upload', { estimate_id: tmpEstId, workorder_id, invoice_id: null }],
    ['invoice', '/estimates/upload', { estimate_id, invoice_id }],
    ['workorder', '/workorders/upload', { id: workorder_id, estimate_id }],
    ['by id', toLine, { estimate_service_id: firstLine }],
    ['by tempId', toLine, { serviceId: 1, lead_id: tmp_lead_id }],
    ['held first', toLine, { estimate_id, estimate_service_id: null }],
    ['held first', toLine, { estimate_id }], // the answer was lost
    ['held second', toLine, { estimate_id }],
    ['left over', toLine, { estimate_id }],
    ['no such line', toLine, { serviceId: 4, estimate_id }, 404],
    ["another's line", toLine, { estimate_service_id: firstLine, estimate_id: 30001 }, 409],
    ["another's lead", '/estimates/upload', { estimate_id, lead_id: 20001 }, 409],
  ];
  for (const [name, path, fields, status = 200] of cases) {
    // Each file bears the name of its case, so the lists below show where it ended up. The
    // repeated "held first" must appear once, on the line that already has it.
    assert.equal((await olivia.upload(path, fields, [[name, jpeg()]])).status, status, name);
  }

  const now = await estimate();
  assert.deepEqual([now.client_files, now.client_files_invoices, now.payment_files].map(names), [
    ['estimate', 'left over'],
    ['invoice'],
    ['workorder'],
  ]);
  assert.deepEqual(
    now.estimates_service.map(({ files }) => names(files)),
    [['by id', 'by tempId'], ['held first'], ['held second']],
  );
});

test("a line's hidden photo stays out of the client's documents until it is shown again", async () => {
  const { olivia, tmpEstId, estimate } = await withProject();
  const fields = { serviceId: 1, estimate_id: tmpEstId };
  const upload = () => olivia.upload('/estimates/services/upload', fields, [['oak.jpg', jpeg()]]);
  const path = (await upload()).body.data[0].filepath;
  for (const show of [false, true]) {
    await olivia.data('/estimates/hide_photo', { estimate_id: tmpEstId, show, path });
    // The same file again: it must neither be added twice nor become visible once hidden.
    await upload(); // a late repeat changes nothing
    assert.deepEqual((await estimate()).estimate_pdf_files, show ? [path] : []);
  }
});
