import { inject, Service } from '@angular/core';
import { firstValueFrom, takeUntil } from 'rxjs';
import { CoreService } from '../core/core.service';
import { HttpService } from '../core/http.service';
import { NetworkService } from '../core/network.service';

/** Reads the signed-in user's data from the server. */
@Service()
export class SessionReaderService {
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  private readonly network = inject(NetworkService);

  /**
   * Reads from the server. Returns null without network, after a failure, and when the user signs out before the answer
   * comes.
   */
  async get<T>(path: string): Promise<T | null> {
    if (!this.network.isOnline() || !this.http.header('authorization')) return null;
    const answer = this.http.get<T>(path).pipe(takeUntil(this.core.on('logout')));
    return firstValueFrom<T | null, null>(answer, { defaultValue: null }).catch(() => null);
  }
}
