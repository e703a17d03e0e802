/*
 * Checks when `restartAfterLongPause` restarts the app, by moving a fake clock and telling the
 * captured listener first that the app is left, then that it is active again. The upload amount
 * and the report of unsaved work feed `isBusy`, which holds back a restart that is otherwise due.
 */
import { TestBed } from '@angular/core/testing';
import { LocalStorageService } from '../core/local-storage.service';
import { reportUnsavedWork } from '../core/unsaved';
import { setUploadedFilesAmount } from '../offline/queue/upload-amount';
import { restartAfterLongPause } from './resume';

const minutes = 60_000;

afterEach(() => {
  vi.useRealTimers();
  setUploadedFilesAmount(0);
});

// The pause must exceed 600,000 ms: `away: 10` gives exactly that and no restart, while 10.1 gives
// 606,000 ms and one.
it.each([
  { used: 60, away: 0.1, restarts: 0 },
  { used: 0, away: 10, restarts: 0 },
  { used: 0, away: 10.1, restarts: 1 },
  { used: 0, away: 10.1, restarts: 0, uploads: 1 },
  { used: 0, away: 10.1, restarts: 0, typed: true },
])(
  '$used minutes in use, $away away: $restarts restarts',
  ({ used, away, restarts, uploads = 0, typed = false }) => {
    setUploadedFilesAmount(uploads);
    const endReport = reportUnsavedWork(() => typed);
    vi.useFakeTimers();
    localStorage.clear();
    const restart = vi.fn();
    let tell: (isActive: boolean) => void = vi.fn();
    restartAfterLongPause(
      (listener) => (tell = listener),
      TestBed.inject(LocalStorageService),
      restart,
    );
    vi.advanceTimersByTime(used * minutes);
    // Leaving stores the time anew, so the first row's 60 minutes in use don't count as a pause.
    tell(false);
    vi.advanceTimersByTime(away * minutes);
    tell(true);
    expect(restart).toHaveBeenCalledTimes(restarts);
    endReport();
  },
);
