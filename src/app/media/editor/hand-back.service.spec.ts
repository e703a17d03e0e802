/*
 * Checks what the caller gets back when edited pictures are saved. Both tests go through `save`,
 * which runs a real HandBackService against plain fakes, so nothing is drawn or written to a
 * device. The mocks `error` and `saveTmpImageState` are shared, so they are reset before each
 * test.
 */
import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';
import { Subject } from 'rxjs';
import { AlertService } from '../../core/alert/alert.service';
import type { MediaFile } from '../../core/media-file';
import { NetworkService } from '../../core/network.service';
import { FileService } from '../../offline/files/file.service';
import { ImageBackupService } from '../../offline/files/image-backup.service';
import type { EditedPicture } from './edited-picture';
import { HandBackService } from './hand-back.service';

const canvas = { objects: { objects: [{ type: 'Path' }] }, deg: 90 };

/**
 * The fields are put on a real File, whose `name` comes from its class and isn't copied by
 * spreading. With `allowRewriteOrigin` set, storing under a key merges the drawing into the
 * picture.
 */
function picture(name: string, render = async () => 'drawn'): EditedPicture {
  const fields = { uuid: name, fileName: name, url: 'plain', allowRewriteOrigin: true };
  const file: Partial<MediaFile> = Object.assign(new File([], name), fields);
  return { file, canvas, render } as unknown as EditedPicture;
}

describe('saving in the editor', () => {
  const [error, saveTmpImageState] = [vi.fn(), vi.fn()];
  const save = (pictures: EditedPicture[], key?: string) =>
    TestBed.inject(HandBackService).processImagesBeforeUploading(pictures, key, () => true);

  beforeEach(() => {
    error.mockReset();
    // Storing fails by default, so the `lead_7` cases also show that a full device doesn't stop
    // the picture from being returned.
    saveTmpImageState.mockReset().mockRejectedValue(new Error('The device is full'));
    vi.spyOn(console, 'error').mockReturnValue();
    const fakes = new Map<unknown, object>([
      [AlertService, { error }],
      [TranslateService, { instant: (key: string) => key }],
      [NetworkService, { isOnline: () => true }],
      [FileService, { loadedEditedImageUrl$: new Subject() }],
      [ImageBackupService, { editeImages: [], saveTmpImageState }],
    ]);
    TestBed.configureTestingModule({
      providers: [...fakes].map(([provide, useValue]) => ({ provide, useValue })),
    });
  });
  afterEach(() => vi.restoreAllMocks());

  // Without a key the store is skipped, but a single picture is still copied. With `lead_7`, `url`
  // becomes 'drawn' and the objects are emptied, or they would be drawn twice. A chat attachment
  // keeps both and is returned as the same object.
  it.each([
    { key: undefined, url: 'plain', objects: canvas, isCopy: true, stores: 0 },
    { key: 'lead_7', url: 'drawn', objects: { objects: [] }, isCopy: true, stores: 1 },
    { key: 'chatAttachment', url: 'plain', objects: canvas, isCopy: false, stores: 0 },
  ])('with the key $key never has a drawing both in and over a picture', async (row) => {
    const oak = picture('oak.jpg');
    const [saved] = await save([oak], row.key);
    expect([saved.name, saved.editedUrl]).toEqual(['oak.jpg', 'drawn']);
    expect([saved.url, saved.objects]).toEqual([row.url, row.objects]);
    expect(saved !== oak.file).toBe(row.isCopy);
    expect(saveTmpImageState).toHaveBeenCalledTimes(row.stores);
  });

  it('reports a picture that fails, and goes on with the others', async () => {
    const broken = picture('elm.jpg', () => Promise.reject(new Error('No memory')));
    const saved = await save([broken, picture('oak.jpg')], 'lead_7');
    expect(saved.map(({ url }) => url)).toEqual(['plain', 'drawn']);
    expect(error).toHaveBeenCalledExactlyOnceWith('x.editNotSaved elm.jpg');
    // Alone, the broken picture leaves nothing rendered, so the list is empty rather than holding
    // the unchanged picture.
    expect(await save([broken])).toEqual([]);
  });
});
