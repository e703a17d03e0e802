import { inject } from '@angular/core';
import { NetworkService } from '../../core/network.service';
import { everyMinute } from '../../core/every-minute';
import { onReturn } from '../../core/on-return';
import { ReplayService } from '../replay/replay.service';

/**
 * Has a screen load its records again when the user returns to the app, as colleagues may have changed them meanwhile.
 * `refresh` does that unnoticed. It isn't called while the last call is under way, nor without network or while work waits
 * to be sent: the screen loads then anyway, when the network is back or the signal "sync" comes. With `whileOpen`, it is
 * also called each minute.
 */
export function refreshOnReturn(refresh: () => Promise<unknown>, { whileOpen = false } = {}): void {
  const network = inject(NetworkService);
  const replay = inject(ReplayService);
  let isUnderWay = false;
  const refreshUnnoticed = async () => {
    if (isUnderWay || replay.hasUnsent() || !network.isOnline()) return;
    isUnderWay = true;
    await refresh().finally(() => (isUnderWay = false));
  };
  onReturn(refreshUnnoticed);
  if (whileOpen) everyMinute(refreshUnnoticed);
}
