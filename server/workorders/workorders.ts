/** Calls for work orders, which are estimates that the client has accepted. */
import { forFieldWorkers } from '../core/access.ts';
import { type CallRequest, type Domain, existing, reading, Reply, text } from '../core/domain.ts';
import { idOf, idsOf, ifSent, isGiven, isOn, objectOf } from '../core/fields.ts';
import { anyOf, searchedText, inDays, inRange, narrow, paged, saying } from '../core/listing.ts';
import { setCertifiedJob } from '../estimates/estimates.changes.ts';
import { estimateSums } from '../estimates/sums.ts';
import { estimates, lines, lineStatus } from '../estimates/tables.ts';
import { leadTexts } from '../leads/leads.ts';
import { workorderNo } from '../leads/project.ts';
import { removeWorkorderOf } from '../leads/removal.ts';
import { leads } from '../leads/tables.ts';
import { realId } from '../offline/temporary-ids.ts';
import { workorderStatuses } from '../company/statuses.ts';
import { events, type StoredWorkorder, workorders } from './tables.ts';
import { noteOnWorkorder, setWorkorderStatus } from './workorders.changes.ts';
import { wholeWorkorder } from './workorders.nesting.ts';
import { flatWorkorderRow } from './workorders.rows.ts';

/** Id with which a filter asks for work orders without an estimator. */
const nobody = 9999;

/**
 * Joins each work order with its estimate and lead, then narrows the list by the filters in the
 * body. Filters that aren't sent leave it as it is, so an empty body finds all work orders.
 */
function found(request: CallRequest) {
  const { store, body } = request;
  const all = store.list(workorders).map((workorder) => {
    const estimate = store.need(estimates, workorder.estimate);
    return { workorder, estimate, lead: store.need(leads, estimate.lead) };
  });
  type Project = (typeof all)[number];
  // Declined lines are left out, so a work order isn't found by a crew, item, description or date
  // that occurs only in work the client has turned down.
  const workOf = ({ estimate }: Project) =>
    store.list(lines, { estimate: estimate.id }).filter((l) => l.status !== lineStatus.declined);
  // Services, products and bundles all stand in a line's `item`, so the three filters for them
  // search the same ids.
  const itemsOf = (project: Project) => workOf(project).map(({ item }) => item);
  // The same sum that the short row shows as `sum_actual_without_tax`, so users filter by the
  // figure they see.
  const totalOf = ({ estimate }: Project) => estimateSums(store, estimate).sum_for_services;
  const price = objectOf(body.filter_estimate_price);
  // Collected once, so that the events aren't searched again for each work order. One event is
  // enough to count as scheduled, whatever its date.
  const planned = new Set(store.list(events).map(({ workorder }) => workorder));

  // The price can be limited in two ways, and both apply together: a `totalFrom` of 500 with a
  // `filter_estimate_price.to` of 500 finds only sums of exactly 500. Within one filter, a single
  // match is enough: `status_ids` of [3, 4] finds work orders in either status.
  return narrow(all, [
    isGiven(body.filter_schedules) ? ({ workorder }) => planned.has(workorder.id) : undefined,
    anyOf(idsOf(body.status_ids), ({ workorder }) => workorder.status),
    inDays(body.date_from, body.date_to, ({ workorder }) => workorder.created),
    anyOf(idsOf(body.filter_estimator), ({ estimate }) => estimate.estimator ?? nobody),
    anyOf(idsOf(body.brands), ({ estimate }) => estimate.brand),
    anyOf(idsOf(body.search_tags), ({ lead }) => lead.tags),
    anyOf(idsOf(body.filter_service), itemsOf),
    anyOf(idsOf(body.filter_product), itemsOf),
    anyOf(idsOf(body.filter_bundle), itemsOf),
    anyOf(idsOf(body.filter_crew), (project) => workOf(project).flatMap(({ crews }) => crews)),
    inDays(body.suggest_date_from, body.suggest_date_to, (project) =>
      workOf(project).map(({ suggested }) => suggested),
    ),
    saying(body.service_description, (project) =>
      searchedText(...workOf(project).map((line) => line.description)),
    ),
    saying(body.search_input, ({ lead }) =>
      searchedText(workorderNo(lead.id), ...leadTexts(store, lead)),
    ),
    inRange(body.totalFrom, body.totalTo, totalOf),
    inRange(price.from, price.to, totalOf),
  ]);
}

/**
 * Whole work orders are costly to build, so this is done only for the rows of the requested page,
 * after filtering.
 */
const list = (request: CallRequest): Reply =>
  paged(request, found(request), (page) =>
    page.map(({ workorder }) => wholeWorkorder(request, workorder)),
  );

/**
 * Accepts a temporary id, which `realId` turns into the stored one. Callers need no check of their
 * own, as `existing` ends the call when there is no such work order.
 */
const namedWorkorder = (request: CallRequest, id: unknown): StoredWorkorder =>
  existing(request.store.get(workorders, realId(request, 'workorder', id)), 'work order');

export const workordersDomain: Domain = {
  calls: {
    'POST /workorders/get/:page': reading(list),
    'POST /workorders/get/:page/:size': reading(list),
    'POST /workorders/list/:page/:size': reading((request) =>
      paged(request, found(request), (page) =>
        page.map(({ workorder }) => flatWorkorderRow(request.store, workorder)),
      ),
    ),

    'GET /workorders/fetch/:workorder_id': forFieldWorkers((request) => {
      const workorder = request.store.get(workorders, idOf(request.params.workorder_id));
      return wholeWorkorder(request, existing(workorder, 'work order', 200));
    }),

    'POST /workorders/update_status': forFieldWorkers((request) => {
      const { store, body } = request;
      const workorder = existing(store.get(workorders, idOf(body.workorder_id)), 'work order', 200);
      // A status of 0, sent as a number or as text, stands for the first status of the finished
      // kind. Other values are taken as the id of a status.
      const status =
        String(body.workorder_status_id) === '0'
          ? workorderStatuses(store).first('finished')
          : idOf(body.workorder_status_id);
      // Not each change of status yields an invoice. Without one, `invoice_id` is undefined and so
      // is missing from the JSON.
      const invoice = setWorkorderStatus(request, workorder, status);
      return new Reply({ status: true, invoice_id: invoice?.id });
    }),

    'POST /workorders/update_notes': forFieldWorkers((request) => {
      const { store, body } = request;
      const workorder = namedWorkorder(request, body.id);
      // The notes belong to the estimate, so the replies for both estimate and work order show the
      // change. `ifSent` keeps the notes that the body doesn't mention.
      store.change(estimates, workorder.estimate, {
        crewNotes: ifSent(body.estimate_crew_notes, text),
        officeNotes: ifSent(body.estimate_office_notes, text),
      });
      noteOnWorkorder(request, workorder, 'has other notes');
      return new Reply({ status: true, message: 'Saved successfully' });
    }),

    'POST /workorders/change_require_forms': (request) => {
      const { store, body } = request;
      const workorder = namedWorkorder(request, body.workorder_id);
      const isNeeded = isOn(body.require_form);
      // Gives the change for each type of form. A type such as "middle" has no entry, and is
      // answered with 400 before anything is stored.
      const forms: Record<string, Partial<StoredWorkorder>> = {
        start: { needsStartForm: isNeeded },
        finish: { needsFinishForm: isNeeded },
      };
      store.change(workorders, workorder.id, existing(forms[text(body.form_type)], 'form', 400));
    },

    'POST /workorders/change_pw_certified_job': (request) => {
      const { store, body } = request;
      const { estimate } = namedWorkorder(request, body.workorder_id);
      // The job is kept on the estimate, so this call leads to the same field as the one for
      // estimates.
      setCertifiedJob(request, store.need(estimates, estimate), body.pw_certified_job_id);
    },

    'POST /workorders/delete': (request) => {
      const { store, body } = request;
      // A missing work order is no error here: a repeated deletion skips the removal and gets the
      // same reply as the first.
      const workorder = store.get(workorders, realId(request, 'workorder', body.id));
      if (workorder) {
        // Removal starts from the lead, which a work order knows only through its estimate.
        const { lead } = store.need(estimates, workorder.estimate);
        removeWorkorderOf(request, store.need(leads, lead));
      }
      return new Reply({ status: 'ok' });
    },
  },
};
