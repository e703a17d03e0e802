/*
 * Takes a rendered photo strip through the upload of one PDF and checks which files it lists,
 * which it reports and which tiles are busy. `show` does the setup and returns while the upload
 * request is still open. A test can therefore change the strip's inputs first and let the server
 * reply later through `answer`, which settles once the file input has nothing left to upload.
 */
import type { Provider } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import 'fake-indexeddb/auto';
import { PLATFORM } from '../../core/platform/platform';
import { getUploadRequest } from '../../offline/queue/sync-endpoints';
import { COMPANY, signedIn, startApp } from '../../signin/session.testing';
import { CameraPreviewService } from '../capture/camera-preview.service';
import type { FileInputComponent } from '../file-input/file-input.component';
import { PhotosComponent } from './photos.component';

describe('a strip with a file on its way', () => {
  async function show(providers: Provider[] = []) {
    localStorage.clear();
    const company = { ...signedIn(), base_url: 'https://oak.example/' };
    const server = startApp(company, providers);
    const fixture = TestBed.createComponent(PhotosComponent);
    const give = (inputs: object) => {
      for (const [name, value] of Object.entries(inputs))
        fixture.componentRef.setInput(name, value);
      // Runs the strip's effects and redraws it, so the next step already sees the new inputs.
      TestBed.tick();
    };
    give({ upload: true, uploadRequest: getUploadRequest('lead'), requestPayload: { lead_id: 5 } });
    const [strip, heard] = [fixture.componentInstance, [] as string[]];
    // The strip reports one file per event, so the first entry is enough.
    strip.wChangePhotos.subscribe(([{ name }]) => heard.push(name));
    const input: FileInputComponent = fixture.debugElement.query(
      ({ name }) => name === 'app-file',
    ).componentInstance;
    await input.addFromOutside(new File(['a'], 'a.pdf', { type: 'application/pdf' }));
    // The request may go out only after the file is added; `expectOne` throws until then, and
    // `waitFor` tries again.
    const upload = await vi.waitFor(() => server.expectOne(`${COMPANY}/leads/upload`));
    const answer = async (entry: object) => {
      upload.flush({ status: true, data: [entry] });
      await vi.waitFor(() => expect(input.isFilesUploading()).toBe(false));
    };
    return { strip, give, heard, answer, names: () => strip.files().map(({ name }) => name) };
  }
  const stored = { id: 1, filepath: 'uploads/lead/0/1/a.pdf' };

  it.each([
    [stored, ['a.pdf']],
    [{ error: 'Too large' }, ['a.pdf']],
  ])('follows the upload when the screen lists its own copy of it (%o)', async (entry, left) => {
    const { strip, give, heard, answer, names } = await show();
    const [{ uuid, name, ext, storedUrl }] = strip.files();
    // The copy shares only the `uuid` with the running upload. The strip matches on that and shows
    // the upload in its place: one busy tile, not two.
    give({ photos: [{ uuid, name, ext, file: storedUrl }] });
    expect(document.querySelectorAll('photo-tile [aria-busy]').length).toBe(1);
    await answer(entry);
    expect([names(), heard]).toEqual([left, left]);
  });

  it('shows it as busy until the device has the record that names it', async () => {
    const { give, answer } = await show();
    let keep!: () => void;
    const kept = new Promise<void>((resolve) => (keep = resolve));
    const recordKept = vi.fn(() => kept);
    give({ recordKept });
    const busy = () => (TestBed.tick(), document.querySelectorAll('photo-tile [aria-busy]').length);
    // Not awaited here: `answer` waits for the upload to end, which needs `keep()` further down,
    // so the test would hang.
    const done = answer(stored);
    await vi.waitUntil(() => recordKept.mock.calls.length);
    expect(busy()).toBe(1);
    keep();
    await done;
    expect(busy()).toBe(0);
  });

  it("doesn't give it to the next record", async () => {
    const { give, heard, answer, names } = await show();
    // With `lead_id` 6 the request differs from the one the file was sent with, and the new list
    // lacks its `uuid`, so the strip drops the upload and reports nothing.
    give({ requestPayload: { lead_id: 6 }, photos: ['uploads/lead/0/2/b.pdf'] });
    await answer(stored);
    expect([names(), heard]).toEqual([['b.pdf'], []]);
  });

  it("takes a photo with the phone's own camera button", async () => {
    const taken = new File(['b'], 'b.mp4', { type: 'video/mp4' });
    const getPhoto = (callback: (photo: File) => void) => callback(taken);
    const { names } = await show([
      { provide: PLATFORM, useValue: 'android' },
      { provide: CameraPreviewService, useValue: { getPhoto } },
    ]);
    // The PDF's upload is still unanswered, so the video has to line up behind a running one.
    document.querySelector<HTMLElement>('#photosCamera')!.click();
    await vi.waitFor(() => expect(names()).toEqual(['a.pdf', 'b.mp4']));
  });
});
