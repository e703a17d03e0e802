import type { Line } from '../../../../server/estimates/records';
import type { Reply } from '../../core/http.service';
import type { Payload } from '../queue/offline-request';
import { listIn } from '../queue/save-body';
import { LINE_STATUS } from '../queue/temporary-ids';
import type { Entry } from '../queue/waiting-work';
import type { CourierService } from './courier.service';
import { hasRefused, MARK } from './outcome';

/** Statuses of a line. */
const NEW = 0;
const COMPLETED = 2;

/**
 * A crew may complete a line while the call that adds it is still queued. This sets such lines to "completed" on the
 * server. A crew adds "Stump grinding", the answer is lost, and the crew completes the line, which changes the queued
 * call. The server knows that call when it is sent again, and ignores the new status.
 */
export async function completeAddedLines(
  courier: CourierService,
  { note: { owner, mark } }: Entry<'post_requests'>,
  { estimate_id, estimates_service }: Payload,
): Promise<void> {
  const added = listIn<Payload>(estimates_service);
  const done = added.filter((line) => line.tempId && line.service_status === COMPLETED);
  if (!done.length) return;
  try {
    const path = `/estimates/fetch/${estimate_id}`;
    const { data } = await courier.get<Reply<{ estimates_service: Line[] }>>(owner, path);
    for (const { id, tempId, service_status } of data.estimates_service) {
      if (service_status !== NEW || !done.some((line) => line.tempId === tempId)) continue;
      const status = { estimates_services_id: id, estimates_services_status_id: COMPLETED };
      await courier.post(owner, LINE_STATUS, { ...status, [MARK]: `${mark} ${id}` });
    }
  } catch (failure) {
    // the office may have invoiced the line or deleted the estimate meanwhile
    if (!hasRefused(failure)) throw failure;
  }
}
