/** Calls for estimates, which are offers for the work of a lead. */
import { wholeClient } from '../clients/clients.nesting.ts';
import { clientRow } from '../clients/clients.rows.ts';
import { clients } from '../clients/tables.ts';
import { forFieldWorkers } from '../core/access.ts';
import {
  type CallRequest,
  digestOf,
  type Domain,
  existing,
  making,
  reading,
  Refusal,
  Reply,
  text,
} from '../core/domain.ts';
import { idOf, idsOf, isGiven, isOn, listOf, numberOf, objectOf } from '../core/fields.ts';
import { anyOf, inDays, inRange, isListedFor, narrow, paged } from '../core/listing.ts';
import type { Store } from '../core/store.ts';
import { nameOfEstimator, sentEstimator, setLeadStatus } from '../leads/leads.changes.ts';
import { wholeLead } from '../leads/leads.nesting.ts';
import { leadRow } from '../leads/leads.rows.ts';
import { leads } from '../leads/tables.ts';
import { ownId, realId, recall } from '../offline/temporary-ids.ts';
import { company } from '../company/company.ts';
import type { Tax } from '../company/records.ts';
import { leadStatuses } from '../company/statuses.ts';
import { localTax, tax, taxTitle } from '../company/taxes.ts';
import {
  noteOnEstimate,
  setCertifiedJob,
  setEstimateStatus,
  signEstimate,
} from './estimates.changes.ts';
import { events, workorders } from '../workorders/tables.ts';
import { copyEstimate } from './estimates.copy.ts';
import { wholeEstimate } from './estimates.nesting.ts';
import { fixedTerms, type Goal, saveEstimate, sentDiscount } from './estimates.save.ts';
import { addLines, sentLineStatus, setLineStatus } from './lines.changes.ts';
import { counts, estimateSums } from './sums.ts';
import { estimates, lines, lineStatus, type StoredEstimate } from './tables.ts';

/**
 * Narrows all estimates by the filters in the request and hands the result to paged with a
 * callback, so that whole records are built per page and not for everything that was found.
 */
function list(request: CallRequest) {
  const { store, user, body } = request;
  const filters = objectOf(body.filters);
  // Tags belong to the lead and not to the estimate, so the tag filter looks up the lead of each
  // estimate it tests.
  const leadOf = ({ lead }: StoredEstimate) => store.need(leads, lead);
  // The first test applies whatever filters were sent, because it depends on the user and the
  // assigned estimator. The filter on totals uses sum_for_services, which is worked out per
  // estimate from the store and isn't a field of the row.
  const found = narrow(store.list(estimates), [
    ({ estimator }) => isListedFor(user, estimator),
    anyOf(idsOf(filters.status_ids), ({ status }) => status),
    anyOf(
      listOf(filters.estimator_id).map((id) => sentEstimator(store, id)),
      ({ estimator }) => estimator,
    ),
    anyOf(idsOf(filters.brands), ({ brand }) => brand),
    inDays(filters.date_from, filters.date_to, ({ created }) => created),
    anyOf(idsOf(filters.lead_tags), (estimate) => leadOf(estimate).tags),
    anyOf(idsOf(filters.service_id), ({ id }) =>
      store.list(lines, { estimate: id }).map(({ item }) => item),
    ),
    inRange(
      filters.total_from,
      filters.total_to,
      (estimate) => estimateSums(store, estimate).sum_for_services,
    ),
  ]);
  return paged(request, found, (page) => page.map((one) => wholeEstimate(request, one)));
}

/**
 * The calls that change a discount or a tax start here. A reason from fixedTerms becomes the
 * message of a 409 refusal, and since it is thrown before anything is changed, a refused estimate
 * keeps its terms.
 */
function withOpenTerms({ store, body }: CallRequest): StoredEstimate {
  const estimate = existing(store.get(estimates, idOf(body.estimate_id)), 'estimate');
  const reason = fixedTerms(store, estimate);
  if (reason) throw new Refusal(409, reason);
  return estimate;
}

/**
 * Finds one of the company's taxes by its title, such as "HST (13%)". An unknown one is created from the title and the
 * value.
 */
function titledTax(store: Store, title: string, value: unknown): Tax {
  // The whole title has to match, rate included, so "HST (15%)" doesn't find a known "HST (13%)".
  const known = company(store).taxes.find((tax) => taxTitle(tax) === title);
  if (known) return known;
  // The value is needed for an unknown title only. A known tax keeps its own rate, whatever value
  // came with the request.
  if (!isGiven(value)) throw new Refusal(400, 'There is no such tax');
  // Cuts the rate off the end of the title: "HST (13%)" with the value 13 gives a tax named "HST"
  // at 13. The pattern allows no brackets inside the last pair, so "HST (BC) (13%)" keeps its
  // "(BC)". A title without a rate at its end stays whole.
  return tax(title.replace(/ *\([^()]*%\)$/, ''), numberOf(value));
}

/**
 * Binds the goal ahead, so that three calls share one way of saving and differ in nothing but the
 * goal that saveEstimate gets.
 */
const save = (goal: Goal) =>
  making(['client', 'lead', 'estimate', 'workorder', 'invoice'], (request) =>
    saveEstimate(request, request.body, goal),
  );

/**
 * Confirms an estimate by a signature. If this was made offline, the request may lack the lead; then the estimate is
 * found by the same signature, which was sent with its save.
 */
function confirm(request: CallRequest): void {
  const { store, body } = request;
  if (!isGiven(body.data)) throw new Refusal(400, 'The signature is missing');
  // Tries the id as it was sent first, then what the request can recall for it. If both give
  // nothing, the signature decides below.
  const lead = ownId(body.lead_id) || recall(request, 'lead', body.lead_id);
  // A lead id that was resolved must belong to a stored lead, or the call is refused; it doesn't
  // fall back to the signature. The other branch compares digests, so it needs exactly the same
  // signature data as the save had.
  const estimate = lead
    ? store.find(estimates, { lead: existing(store.get(leads, lead), 'lead').id })
    : store.find(estimates, { signature: digestOf(body.data) });
  if (!estimate) throw new Refusal(409, 'This lead has no estimate yet');
  signEstimate(request, estimate, body.data);
}

function project(request: CallRequest) {
  const { store, params } = request;
  const lead = existing(store.get(leads, idOf(params.lead_id)), 'project', 200);
  // A project may have no estimate yet. The reply then lacks the estimate key altogether, as
  // spreading undefined adds nothing.
  const estimate = store.find(estimates, { lead: lead.id });
  return {
    client: wholeClient(request, store.need(clients, lead.client)),
    lead: leadRow(request, lead),
    ...(estimate && { estimate: wholeEstimate(request, estimate) }),
  };
}

/**
 * Each key is an HTTP method and a path, and a part such as :lead_id reaches the handler in
 * params. Handlers that change an estimate's terms or estimator look it up first, then change the
 * store, and write the note last, so a refusal leaves no note behind.
 */
export const estimatesDomain: Domain = {
  calls: {
    'POST /estimates/save': forFieldWorkers(save('estimate')),
    'POST /workorder/create_force': forFieldWorkers(save('workorder')),
    'POST /invoices/create_force': forFieldWorkers(save('invoice')),
    'POST /estimates/confirm': forFieldWorkers(making(['lead'], confirm)),
    'GET /project/details/:lead_id': project,
    'POST /project/details/:lead_id': reading(project),

    'GET /estimates/fetch/:estimate_id': forFieldWorkers((request) => {
      const { store, params } = request;
      const estimate = existing(store.get(estimates, idOf(params.estimate_id)), 'estimate', 200);
      // The local tax follows from the state where the lead's work is. It is reported whether or
      // not the estimate has that tax already, and as null if there is none for the state.
      const tax = localTax(store.need(leads, estimate.lead).place.state);
      return new Reply({
        status: true,
        data: wholeEstimate(request, estimate),
        IsTaxRecomendationWarning: tax ? { name: tax.name, value: tax.value } : null,
      });
    }),

    'POST /estimates/get_with_filters/:page': reading(list),

    'POST /estimates/delete': (request) => {
      const { store, body } = request;
      const estimate = store.get(estimates, realId(request, 'estimate', body.id));
      // a lead whose estimate is gone is open again
      const status = leadStatuses(store).first('default');
      // If the store has no such estimate, no status changes and the reply is ok all the same.
      if (estimate) setLeadStatus(request, store.need(leads, estimate.lead), status);
      return new Reply({ status: 'ok' });
    },

    'POST /estimates/updateDiscount': (request) => {
      const estimate = withOpenTerms(request);
      request.store.change(estimates, estimate.id, { discount: sentDiscount(request.body) });
      noteOnEstimate(request, estimate, 'has another discount');
    },

    'POST /estimates/updateTax': (request) => {
      const { store, body } = request;
      // Comes before the tax is looked up, so fixed terms are reported even if the sent tax is
      // unknown too.
      const estimate = withOpenTerms(request);
      // The title of the tax arrives in the field named disabled, and the rate for a new one in
      // recommendationValue.
      store.change(estimates, estimate.id, {
        tax: titledTax(store, text(body.disabled), body.recommendationValue),
        taxIncluded: isOn(body.inclTax),
      });
      noteOnEstimate(request, estimate, 'has another tax');
    },

    'POST /estimates/copyFast': copyEstimate,

    'POST /estimates/update_status': (request) => {
      const { store, body } = request;
      const estimate = existing(store.get(estimates, idOf(body.estimate_id)), 'estimate', 200);
      setEstimateStatus(request, estimate, idOf(body.status_id), idOf(body.reason_id));
      // Read after the status was set, so that the reply shows the lead as that change left it.
      const lead = store.need(leads, estimate.lead);
      const client = clientRow(store, store.need(clients, lead.client));
      return new Reply({ status: true, lead: { ...wholeLead(request, lead), client } });
    },

    'POST /estimates/change_estimator': (request) => {
      const { store, body } = request;
      const estimate = existing(store.get(estimates, idOf(body.estimate_id)), 'estimate');
      const estimator = sentEstimator(store, body.estimator_id);
      // Choosing the present estimator again writes neither a change nor a note.
      if (estimator === estimate.estimator) return;
      store.change(estimates, estimate.id, { estimator });
      noteOnEstimate(request, estimate, `was assigned to ${nameOfEstimator(store, estimator)}`);
    },

    'POST /estimates/change_pw_certified_job': (request) => {
      const { store, body } = request;
      const estimate = existing(store.get(estimates, idOf(body.estimate_id)), 'estimate');
      setCertifiedJob(request, estimate, body.pw_certified_job_id);
    },

    'POST /estimatesservices/add_additional_services': forFieldWorkers((request) => {
      const { store, body } = request;
      const estimate = existing(store.get(estimates, idOf(body.estimate_id)), 'estimate');
      // The client is passed on because the files named by the new lines are claimed for it.
      const { client } = store.need(leads, estimate.lead);
      if (!isGiven(body.estimates_service)) throw new Refusal(400, 'There is no work to add');
      const added = addLines(request, estimate.id, client, body.estimates_service);
      // The job is optional. If it is unknown or belongs to another estimate's work order, the new
      // lines are still added to the estimate, just not to a job.
      const job = store.get(events, idOf(body.schedule_event_id));
      const workorder = store.find(workorders, { estimate: estimate.id });
      if (job && job.workorder === workorder?.id) {
        store.change(events, job.id, { lines: [...job.lines, ...added.map(({ id }) => id)] });
      }
      noteOnEstimate(request, estimate, 'has additional work');
    }),

    'POST /estimatesservices/update_status': forFieldWorkers((request) => {
      const { store, body } = request;
      const line = existing(store.get(lines, idOf(body.estimates_services_id)), 'line');
      const status = sentLineStatus(body.estimates_services_status_id);
      // Compares with undefined because 0 has to count as a status: the lookup of its name below
      // relies on the first one being 0.
      if (status === undefined) throw new Refusal(400, 'There is no such status');
      setLineStatus(store, line, status);
      // Relies on line still holding the status it had when it was read, before setLineStatus
      // wrote the new one. The same status sent again leaves no note.
      if (status !== line.status) {
        // Takes the name by position, so the values of lineStatus must count up from 0 in the
        // order of its keys.
        const word = Object.keys(lineStatus)[status];
        const estimate = store.need(estimates, line.estimate);
        noteOnEstimate(request, estimate, `has its line "${line.name}" as ${word} now`);
      }
      // Listed after the change, so a line that was just completed no longer counts as open. Of
      // the new lines, those that counts rejects don't make the work unfinished.
      const open = store.list(lines, { estimate: line.estimate, status: lineStatus.new });
      return new Reply({ status: 'ok', exists_unfinished: open.some(counts) });
    }),
  },
};
