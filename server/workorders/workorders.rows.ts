/** Work orders in the form in which replies contain them. */
import { clients } from '../clients/tables.ts';
import { daysSince } from '../core/clock.ts';
import type { Store } from '../core/store.ts';
import { shownPaths, singleLines } from '../estimates/lines.rows.ts';
import type { Estimate } from '../estimates/records.ts';
import { counts, estimateSums, sumOf } from '../estimates/sums.ts';
import { estimates } from '../estimates/tables.ts';
import { workorderNo } from '../leads/project.ts';
import { leads } from '../leads/tables.ts';
import { crewTypes } from '../company/catalogue.ts';
import { workorderStatuses } from '../company/statuses.ts';
import type { Workorder, WorkorderRow } from './records.ts';
import type { StoredWorkorder } from './tables.ts';

/**
 * A work order for a reply, without client, estimate and schedules. `estimate` is the row of the work order's estimate.
 */
export function workorderRow(store: Store, one: StoredWorkorder, estimate: Estimate): Workorder {
  // `status` is only an id here. The reply carries it twice: bare as `wo_status_id`, and within
  // `status` together with the name from the store's list of statuses.
  const { id, status, created } = one;
  // Address and coordinates are those of the lead, not of the client. The other nested values must
  // already be in the `estimate` row, whose sums, user and files are read below.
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

/** A short form of a work order, for maps and pickers. */
export function flatWorkorderRow(store: Store, one: StoredWorkorder): WorkorderRow {
  // Takes just the stored work order and follows its ids to estimate, lead and client, so no
  // estimate row has to be built first.
  const estimate = store.need(estimates, one.estimate);
  const { id: lead, client, place } = store.need(leads, estimate.lead);
  // Crews and time are both taken from these same lines. Lines of 3 and 1 hours with 0.5 of travel
  // each give a `total_time` of 5.
  const work = singleLines(store, estimate.id).filter(counts);
  // The set names a crew once even if several lines need it: lines with crews [6, 2] and [2] give
  // 6 and 2. An id without a crew type is left out of `crew_name` instead of failing the reply.
  const crews = new Set(work.flatMap((line) => line.crews));
  return {
    id: one.id,
    workorder_no: workorderNo(lead),
    lead_id: lead,
    client_id: client,
    client_name: store.need(clients, client).name,
    lead_address: place.address,
    lead_city: place.city,
    lead_add_info: place.info,
    latitude: place.lat,
    longitude: place.lng,
    sum_actual_without_tax: estimateSums(store, estimate).sum_for_services,
    total_time: sumOf(work.map(({ kept }) => kept.service_time + kept.service_travel_time)),
    crew_name: [...crews].flatMap((crew) => store.get(crewTypes, crew)?.crew_name ?? []),
    days_from_creation: daysSince(one.created),
  };
}
