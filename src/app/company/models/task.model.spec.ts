/*
 * Checks that a raw task becomes a model with joined times, contact and estimate id, each case
 * pairing changes to the shared record with the fields they should give.
 */
import { cases } from './formatters.testing';
import { estimate, lead, task } from './records.testing';

describe('Tasks', () => {
  // Empties both direct sources of the estimate id, so that `getFormattedTask` must fall back to
  // the lead's estimate, or to undefined without a lead.
  const noEstimate = { estimate_id: '', estimate: null };

  cases(task, (models, raw) => models.getFormattedTask(raw), [
    [
      'an appointment',
      {},
      {
        _id: 70001,
        category: 1,
        startDate: '2026-05-05 09:00:00',
        endDate: '2026-05-05 10:00:00',
        estimateId: 30001,
        clientPhone: '7055550101',
        estimatorPhone: '7055550100',
        projectContact: { _id: 15001 },
      },
    ],
    [
      'the estimate of its lead',
      { ...noEstimate, lead: { ...lead, estimate } },
      { estimateId: 30001 },
    ],
    [
      'a busy day',
      {
        ...noEstimate,
        task_category: '0',
        task_start: '',
        client_id: '',
        client_contact: null,
        lead: null,
      },
      {
        category: 0,
        startDate: '2026-05-05',
        clientId: '',
        estimateId: undefined,
        projectContact: undefined,
      },
    ],
  ]);
});
