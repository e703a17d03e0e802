import type { LocalStorageService } from '../core/local-storage.service';
import { rememberScreen } from '../core/over-restart';
import { reloadIfReachable } from '../core/reload';
import { hasUnsavedWork } from '../core/unsaved';
import { uploadedFilesAmount } from '../offline/upload-amount';

const KEY = 'lastTimeUsed';
const LONG_PAUSE = 10 * 60_000;

/**
 * Starts the app anew when the user comes back after more than ten minutes, unless a browser has no network then, or
 * that would end an upload or lose what the user has typed. They find the screen as they left it.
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
    const isBusy = uploadedFilesAmount().totalFilesToUpload > 0 || hasUnsavedWork();
    if (isActive && pause > LONG_PAUSE && !isBusy) restart();
  });
}
