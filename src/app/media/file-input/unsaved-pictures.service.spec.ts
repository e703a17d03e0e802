/*
 * Picks four photos one after another for one place, and checks that a later pick neither
 * overwrites nor hands out those left before it.
 */
import { TestBed } from '@angular/core/testing';
import { Device } from '../../offline/offline.testing';
import { UnsavedPicturesService } from './unsaved-pictures.service';

const PLACE = '/leads/upload 5';
/**
 * `readLeft` skips files without a data URL, so each photo needs one.
 */
const photo = (uuid: string) => ({
  ...{ uuid, name: `${uuid}.png`, ext: 'png', type: 'image/png' },
  url: `data:image/png;base64,${btoa(uuid)}`,
});

it('a photo that was left in the editor outlasts those that are picked for the same lead after it', async () => {
  const device = new Device();
  const pick = async (uuid: string) => {
    const unsaved = TestBed.inject(UnsavedPicturesService);
    const batch = { place: PLACE, files: [] };
    unsaved.keep(batch, [photo(uuid)]);
    await unsaved.settled();
    return batch;
  };
  await pick('oak');
  device.start();
  // picked before the screen has asked for what was left
  const elm = await pick('elm');
  // Elm's batch is open and oak isn't saved, so oak stays put.
  expect(await TestBed.inject(UnsavedPicturesService).find([PLACE])).toEqual([]);
  TestBed.inject(UnsavedPicturesService).leave(elm);
  TestBed.inject(UnsavedPicturesService).drop(await pick('ash'));
  await pick('fir');
  device.start();
  // None was saved, so all three come back in one batch.
  const [found] = await TestBed.inject(UnsavedPicturesService).find([PLACE]);
  expect(found.files.map(({ uuid }) => uuid).sort()).toEqual(['elm', 'fir', 'oak']);
});
