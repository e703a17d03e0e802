/** Estimates: what the work of a lead is to cost. */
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
} from '../core/domain.ts';
import { idOf, isGiven } from '../core/fields.ts';
import { nameOfEstimator, sentEstimator } from '../leads/leads.changes.ts';
import { wholeLead } from '../leads/leads.nesting.ts';
import { leadRow } from '../leads/leads.rows.ts';
import { leads } from '../leads/tables.ts';
import { ownId, recall } from '../offline/temporary-ids.ts';
import { localTax } from '../signin/company/taxes.ts';
import { noteOnEstimate, setEstimateStatus, signEstimate } from './estimates.changes.ts';
import { wholeEstimate } from './estimates.nesting.ts';
import { type Goal, saveEstimate } from './estimates.save.ts';
import { sentLineStatus, setLineStatus } from './lines.changes.ts';
import { counts } from './sums.ts';
import { estimates, lines, lineStatus } from './tables.ts';

const save = (goal: Goal) =>
  making(['client', 'lead', 'estimate', 'workorder', 'invoice'], (request) =>
    saveEstimate(request, request.body, goal),
  );

/** Signed offline, it may not know its lead: then the estimate's save has brought the same signature. */
function confirm(request: CallRequest): void {
  const { store, body } = request;
  if (!isGiven(body.data)) throw new Refusal(400, 'The signature is missing');
  const lead = ownId(body.lead_id) || recall(request, 'lead', body.lead_id);
  const estimate = lead
    ? store.find(estimates, { lead: existing(store.get(leads, lead), 'lead').id })
    : store.find(estimates, { signature: digestOf(body.data) });
  if (!estimate) throw new Refusal(409, 'This lead has no estimate yet');
  signEstimate(request, estimate, body.data);
}

function project(request: CallRequest) {
  const { store, params } = request;
  const lead = existing(store.get(leads, idOf(params.lead_id)), 'project', 200);
  const estimate = store.find(estimates, { lead: lead.id });
  return {
    client: wholeClient(request, store.need(clients, lead.client)),
    lead: leadRow(request, lead),
    ...(estimate && { estimate: wholeEstimate(request, estimate) }),
  };
}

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
      const tax = localTax(store.need(leads, estimate.lead).place.state);
      return new Reply({
        status: true,
        data: wholeEstimate(request, estimate),
        IsTaxRecomendationWarning: tax ? { name: tax.name, value: tax.value } : null,
      });
    }),

    'POST /estimates/update_status': (request) => {
      const { store, body } = request;
      const estimate = existing(store.get(estimates, idOf(body.estimate_id)), 'estimate', 200);
      setEstimateStatus(request, estimate, idOf(body.status_id), idOf(body.reason_id));
      const lead = store.need(leads, estimate.lead);
      const client = clientRow(store, store.need(clients, lead.client));
      return new Reply({ status: true, lead: { ...wholeLead(request, lead), client } });
    },

    'POST /estimates/change_estimator': (request) => {
      const { store, body } = request;
      const estimate = existing(store.get(estimates, idOf(body.estimate_id)), 'estimate');
      const estimator = sentEstimator(store, body.estimator_id);
      if (estimator === estimate.estimator) return;
      store.change(estimates, estimate.id, { estimator });
      noteOnEstimate(request, estimate, `was assigned to ${nameOfEstimator(store, estimator)}`);
    },

    'POST /estimatesservices/update_status': forFieldWorkers((request) => {
      const { store, body } = request;
      const line = existing(store.get(lines, idOf(body.estimates_services_id)), 'line');
      const status = sentLineStatus(body.estimates_services_status_id);
      if (status === undefined) throw new Refusal(400, 'There is no such status');
      setLineStatus(store, line, status);
      if (status !== line.status) {
        const word = Object.keys(lineStatus)[status];
        const estimate = store.need(estimates, line.estimate);
        noteOnEstimate(request, estimate, `has its line "${line.name}" as ${word} now`);
      }
      const open = store.list(lines, { estimate: line.estimate, status: lineStatus.new });
      return new Reply({ status: 'ok', exists_unfinished: open.some(counts) });
    }),
  },
};
