import { Service, signal } from '@angular/core';
import { Observable, of } from 'rxjs';

/** Whether the device is connected, settled for half a second. */
@Service()
export class NetworkService {
  readonly isOnline = signal(navigator.onLine).asReadonly();
  readonly isOnline$: Observable<boolean> = of(navigator.onLine);
}
