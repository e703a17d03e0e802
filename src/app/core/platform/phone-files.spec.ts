/*
 * Writes a file and reads it back through the plugin's web version, which keeps its files in
 * IndexedDB, here a fake.
 */
import 'fake-indexeddb/auto';
import { readFile, writeFile } from './phone-files';

// the plugin's own stand-in for browsers plays the phone
describe("a phone's files", () => {
  it('are written in pieces that join to the whole, also over a former file', async () => {
    // 1,638,896 bytes: two pieces of 786,432 and a rest of 66,032.
    const film = Array.from({ length: 250_001 }, (_, frame) => frame).join(' ');
    await writeFile('quorvin/lead1/film.mp4', new Blob(['former']));
    await writeFile('quorvin/lead1/film.mp4', new Blob([film]));
    const read = await readFile('quorvin/lead1/film.mp4', 'video/mp4');
    expect([read?.type, (await read?.text()) === film]).toEqual(['video/mp4', true]);
  });
});
