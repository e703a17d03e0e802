/*
 * Runs the browser's device files against an in-memory IndexedDB, which the first import installs
 * as a global.
 */
import 'fake-indexeddb/auto';
import { TestBed } from '@angular/core/testing';
import { DEVICE_FILES } from './device-files';

describe("a browser's device files", () => {
  const start = () => TestBed.resetTestingModule().inject(DEVICE_FILES);

  it('outlast a restart, and go with their own folder only', async () => {
    // The last two only share a prefix with the folder: "u/lead1.pdf" sorts before "u/lead1/", and
    // "u/lead10/a.pdf" after the excluded end "u/lead10".
    const paths = ['u/lead1/a.pdf', 'u/lead1/old/b.pdf', 'u/lead10/a.pdf', 'u/lead1.pdf'];
    const before = start();
    for (const path of paths) await before.write(path, new Blob([path]));

    const files = start();
    await files.removeFolder('u/lead1');
    const left = await Promise.all(paths.map(async (path) => (await files.read(path))?.text()));
    expect(left).toEqual([undefined, undefined, 'u/lead10/a.pdf', 'u/lead1.pdf']);
  });
});
