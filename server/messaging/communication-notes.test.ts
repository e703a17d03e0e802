/*
 * Adds a communication note through the server's calls and checks that it is cleaned, comes first
 * in the list, and is refused when blank or sent with an unsuitable lead.
 */
import assert from 'node:assert/strict';
import test from 'node:test';
import { start } from '../testing.ts';
import type { Note } from './records.ts';

test("a project's communication notes come newest first, and without script", async () => {
  const olivia = await (await start()).as('olivia.hart');
  const project = { client_id: 10003, lead_id: 20003, log_name: 'client_info' };
  const read = async (): Promise<Note[]> =>
    (await olivia.post('/clientsNotes/getNotes', project)).body.notes.data;
  const before = await read();
  assert.ok(before.length > 1);

  // The cleaner reads "<scr<b>" as one tag with an unknown name and drops it, which leaves
  // "ipt>alert(1)". The closing script tag and the image vanish too.
  const description =
    '<b onclick="x()">Call</b> 5 < 6 <scr<b>ipt>alert(1)</script><img src=x onerror=x()>';
  const added: Note = await olivia.data('/clientsNotes/addNote', { ...project, description });
  assert.equal(added.description, '<b>Call</b> 5 &lt; 6 ipt>alert(1)');
  assert.deepEqual([added.user?.firstname, added.lead_id], ['Olivia', 20003]);
  assert.deepEqual(await read(), [added, ...before]);

  for (const wrong of [{ description: ' ' }, { description: 'x', lead_id: 20004 }]) {
    const reply = await olivia.post('/clientsNotes/addNote', { ...project, ...wrong });
    assert.equal(reply.status, 400);
  }
});
