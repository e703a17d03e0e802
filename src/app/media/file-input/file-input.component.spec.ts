/*
 * Drives the file input through real services, with a fake IndexedDB and a mocked server, and
 * watches what it reports. Online, the spec answers each upload itself; offline, files end up in
 * the device's queue, which is read back through FileService. The last case reaches the input
 * through the photo strip that contains it.
 */
import { TestBed } from '@angular/core/testing';
import 'fake-indexeddb/auto';
import { NetworkService } from '../../core/network.service';
import { hasUnsavedWork } from '../../core/unsaved';
import { FileService } from '../../offline/files/file.service';
import { getUploadRequest } from '../../offline/queue/sync-endpoints';
import { COMPANY, signedIn, startApp } from '../../signin/session.testing';
import { PhotosComponent } from '../photos/photos.component';
import { FileInputComponent } from './file-input.component';

const pdf = (name: string) => new File([name], name, { type: 'application/pdf' });
const uploadRequest = { ...getUploadRequest('estimate')!, requestPayload: { lead_id: 5 } };
const start = () => startApp({ ...signedIn(), base_url: 'https://oak.example/' });

/**
 * Returns once the service reports the loss of network, so that files read afterwards are held and
 * not sent.
 */
async function goOffline(): Promise<void> {
  const network = TestBed.inject(NetworkService);
  network.handleStatusChange({ connected: false });
  await vi.waitFor(() => expect(network.isOnline()).toBe(false), 3000);
}

/**
 * The callbacks write to one list, so that a test can check their order as well as their number.
 */
function show(requestUrl = uploadRequest.requestUrl) {
  const heard: string[] = [];
  const fixture = TestBed.createComponent(FileInputComponent);
  const inputs = {
    uploadRequest: { ...uploadRequest, requestUrl },
    multiple: true,
    fileUploadedCallback: ({ name }: File) => heard.push(`uploaded ${name}`),
    fileDeletedCallback: () => heard.push('deleted'),
    uploadErrorCallback: () => heard.push('error'),
  };
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  return { input: fixture.componentInstance, heard };
}

describe('a file input', () => {
  beforeEach(() => localStorage.clear());

  it('sends one file after the other, and reports how each ends, but not one that was removed', async () => {
    const server = start();
    const path = '/estimates/preupload';
    const { input, heard } = show(path);
    const reading = input.readFiles(['a.pdf', 'b.pdf', 'c.pdf'].map(pdf));
    // The count of unread files rises before readFiles first awaits, so this holds without
    // waiting.
    expect(hasUnsavedWork()).toBe(true);
    await reading;
    expect(hasUnsavedWork()).toBe(false);
    // Without notify the removal itself adds nothing to the list. The upload of a.pdf still runs
    // and needs its reply below.
    await input.removeFile(0, undefined, false);
    const stored = { status: true, data: [{ id: 1, filepath: 'uploads/a.pdf' }] };
    // expectOne throws if two requests are open, so each reply must be given before the next file
    // is sent.
    for (const reply of [stored, stored, { status: false, message: 'No room' }])
      (await vi.waitFor(() => server.expectOne(COMPANY + path))).flush(reply);
    await vi.waitFor(() => expect(input.isFilesUploading()).toBe(false));
    // Here "deleted" comes from the failed c.pdf, whose error handler calls the deletion callback
    // before the error callback.
    expect(heard).toEqual(['uploaded b.pdf', 'deleted', 'error']);
  });

  it('takes a removed file out of the queue, and leaves a cleared one there', async () => {
    start();
    const { input, heard } = show();
    await goOffline();
    await input.readFiles([pdf('a.pdf'), pdf('b.pdf')]);
    // A held file is reported as uploaded too, so two entries mean that both are in the queue.
    await vi.waitFor(() => expect(heard.length).toBe(2));
    await input.removeFile(0);
    input.clearInput();
    const held = await TestBed.inject(FileService).uploadRequests();
    expect(held.map(({ files }) => files[0].name)).toEqual(['b.pdf']);
    // The last entry stems from removeFile; clearInput emits the output but doesn't call the
    // callback.
    expect([input.files(), heard.at(-1)]).toEqual([[], 'deleted']);
  });

  it("in the estimate editor's strip gives the key of held files, and withdraws it with the last", async () => {
    start();
    await goOffline();
    const fixture = TestBed.createComponent(PhotosComponent);
    const inputs = {
      uploadRequest,
      requestPayload: { lead_id: 6 },
      upload: true,
      hostComponent: 'estimateCreate',
    };
    for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
    const [strip, keys] = [fixture.componentInstance, [] as string[]];
    strip.setDelayedBackupImagesKey.subscribe((key) => keys.push(key));
    await fixture.whenStable();
    const { componentInstance: input } = fixture.debugElement.query(
      ({ name }) => name === 'app-file',
    );
    await (input as FileInputComponent).addFromOutside(pdf('a.pdf'));
    // The key ends in 6, the strip's own lead_id, and not in the 5 of the upload request.
    await vi.waitFor(() => expect(keys).toEqual(['/estimates/upload_6']));
    strip.removePhoto(strip.files()[0].uuid);
    expect(keys.at(-1)).toBe('');
  });
});
