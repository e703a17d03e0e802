import type { LocalStorageService } from '../core/local-storage.service';
import { rememberScreen } from '../core/over-restart';
import { reloadIfReachable } from '../core/reload';
import { hasUnsavedWork } from '../core/unsaved';
import { uploadedFilesAmount } from '../offline/queue/upload-amount';

const KEY = 'lastTimeUsed';
const LONG_PAUSE = 10 * 60_000;

/** Whether a restart would interrupt an upload, or lose unsaved input. */
export const isBusy = () => uploadedFilesAmount().totalFilesToUpload > 0 || hasUnsavedWork();

/**
 * Restarts the app when the user returns after more than ten minutes, and restores the screen. It doesn't restart
 * during an upload, with unsaved input, or in a browser without network.
 */
export function restartAfterLongPause(
  onActive: (listener: (isActive: boolean) => void) => void,
  storage: LocalStorageService,
  restart: () => unknown = () => reloadIfReachable(rememberScreen),
): void {
  const remember = () => storage.setUnprefixed(KEY, Date.now());
  remember();
  onActive((isActive) => {
    const pause = Date.now() - Number(storage.getUnprefixed(KEY));
    remember();
    if (isActive && pause > LONG_PAUSE && !isBusy()) restart();
  });
}
