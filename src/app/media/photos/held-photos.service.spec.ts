/*
 * Runs the picker's service against a simulated device without network. A form's picture is held
 * first, then one of the estimate made from it, and each must keep its own upload request.
 */
import { TestBed } from '@angular/core/testing';
import type { UploadPath } from '../../offline/calls';
import { HeldFilesService } from '../../offline/files/held-files.service';
import { ImageBackupService } from '../../offline/files/image-backup.service';
import { pickedFile } from '../../offline/files/uploads.testing';
import { Device } from '../../offline/offline.testing';
import { HeldPhotosService } from './held-photos.service';

it('a new picture of an estimate waits for no save, although the form in which the estimate was made had pictures', async () => {
  vi.spyOn(URL, 'createObjectURL').mockReturnValue('blob:shown');
  const device = new Device([HeldPhotosService]);
  await device.online(false);
  const [photos, backups] = [TestBed.inject(HeldPhotosService), TestBed.inject(ImageBackupService)];
  const request = (requestUrl: UploadPath, estimate_id?: number) => ({
    requestUrl,
    requestPayload: { lead_id: 20001, ...(estimate_id && { estimate_id }) },
    filesAttachedAlias: 'files',
    parseFilesSeparately: true,
  });
  const draw = async (name: string, key: string) => {
    const url = `data:image/png;base64,${btoa(name)}`;
    await backups.saveTmpImageState(pickedFile(name, { fileName: name, url, editedUrl: url }), key);
  };
  const branch = (key: string) => backups.getOfflineStoredImagesNamesBranch(key);

  const form = photos.open(request('/estimates/preupload'), 'estimate20001');
  // The service adds the branch without making its caller wait, so the picture is saved only once
  // the branch is there.
  await vi.waitFor(async () => expect(await branch(form)).toBeDefined());
  // This picture keeps the branch from being empty, so the next open, which closes the form and
  // removes an empty branch, leaves it in place.
  await draw('form.png', form);
  const key = photos.open(request('/estimates/upload', 30001), 'estimate30001');
  await vi.waitFor(async () =>
    expect((await branch(key))?.uploadRequest.requestUrl).toBe('/estimates/upload'),
  );
  await draw('estimate.png', key);
  const held = await TestBed.inject(HeldFilesService).uploadRequests();
  // The form's picture still goes to preupload; only the one drawn after the switch goes to
  // upload.
  expect(held.map(({ uploadRequest }) => uploadRequest.requestUrl)).toEqual([
    '/estimates/preupload',
    '/estimates/upload',
  ]);
});
