import { TestBed } from '@angular/core/testing';
import { COMPANY, signedIn, startApp } from '../../signin/session.testing';
import { UploadSenderService } from './upload-sender.service';

afterEach(() => vi.restoreAllMocks());

it.each([
  [200, 'unreached'],
  [404, 'refused'],
])('an upload answered by a web page with status %i ends as %s', async (status, end) => {
  vi.spyOn(console, 'error').mockReturnValue();
  localStorage.clear();
  const server = startApp(signedIn());
  const outcome = TestBed.inject(UploadSenderService).send('/leads/upload', new FormData());
  // The XHR backend reports a body that isn't JSON as an error, whatever the status.
  server.expectOne(`${COMPANY}/leads/upload`).error(new ProgressEvent('error'), { status });
  expect((await outcome).end).toBe(end);
});
