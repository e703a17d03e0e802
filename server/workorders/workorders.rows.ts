/** Work orders as they go out. */
import { daysSince } from '../core/clock.ts';
import type { Store } from '../core/store.ts';
import { shownPaths } from '../estimates/lines.rows.ts';
import type { Estimate } from '../estimates/records.ts';
import { workorderNo } from '../leads/project.ts';
import { leads } from '../leads/tables.ts';
import { workorderStatuses } from '../signin/company/statuses.ts';
import type { Workorder } from './records.ts';
import type { StoredWorkorder } from './tables.ts';

/** Without client, estimate and schedules. `estimate` is the row of the one that it follows from. */
export function workorderRow(store: Store, one: StoredWorkorder, estimate: Estimate): Workorder {
  const { id, status, created } = one;
  const { place } = store.need(leads, estimate.lead_id);
  return {
    id,
    workorder_no: workorderNo(estimate.lead_id),
    date_created: created,
    days_from_creation: daysSince(created),
    wo_status_id: status,
    status: { wo_status_id: status, wo_status_name: workorderStatuses(store).nameOf(status) },
    client_id: estimate.client_id,
    lead_id: estimate.lead_id,
    estimate_id: estimate.estimate_id,
    address: place.address,
    city: place.city,
    state: place.state,
    latitude: place.lat,
    longitude: place.lng,
    estimator: estimate.user?.full_name ?? '',
    total_due: estimate.calculate.total_due,
    estimate_crew_notes: estimate.estimate_crew_notes,
    estimate_office_notes: estimate.estimate_office_notes,
    require_start_form: one.needsStartForm,
    require_finish_form: one.needsFinishForm,
    files_array: estimate.payment_files.map(({ filepath }) => filepath),
    wo_pdf_files: JSON.stringify([
      ...estimate.estimate_pdf_files,
      ...shownPaths(estimate.payment_files),
    ]),
  };
}
