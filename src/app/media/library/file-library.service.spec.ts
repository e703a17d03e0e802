/*
 * Checks that a sheet whose code failed to load appears when it is opened once more.
 */
import { TestBed } from '@angular/core/testing';
import 'fake-indexeddb/auto';
import { loadWhen } from '../../core/ui/load-when';
import { signedIn, startApp } from '../../signin/session.testing';
import { FrameService } from '../../core/frame.service';
import { FileLibraryComponent } from './file-library.component';
import { FileLibraryService, UploadAlertData } from './file-library.service';

it("a sheet whose code couldn't be fetched is fetched again at the next tap", async () => {
  startApp(signedIn());
  vi.spyOn(console, 'error').mockReturnValue();
  const load = vi.fn(async () => FileLibraryComponent).mockRejectedValueOnce(new Error('Offline'));
  const { showUploadAlert } = TestBed.inject(FrameService);
  const sheet = TestBed.runInInjectionContext(() => loadWhen(showUploadAlert, load));
  const data: UploadAlertData = { entityType: 'lead', pickFiles: vi.fn(), addFromLibrary: vi.fn() };
  // Nothing closes the sheet between the rounds, so `showUploadAlert` is still true at the second
  // tap. `openSheet` sets it to false and then to true, which gives `loadWhen` a change to react
  // to; this time `load` resolves.
  for (const isThere of [false, true]) {
    TestBed.inject(FileLibraryService).openSheet({}, data);
    TestBed.tick();
    await vi.waitFor(() => expect(!!sheet()).toBe(isThere));
  }
  vi.restoreAllMocks();
});
