import { inject, Service } from '@angular/core';
import { HeldCallsService } from './held-calls.service';
import { RequestQueueService } from './request-queue.service';

/** What works with stored requests, so that it is loaded in one go. */
@Service()
export class OfflineWorkService {
  readonly calls = inject(HeldCallsService);
  readonly queue = inject(RequestQueueService);
}
