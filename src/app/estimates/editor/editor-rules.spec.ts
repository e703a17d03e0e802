/*
 * Checks the plain functions behind the editor without a component or a server: parameter maps go
 * through targetOf, and its targets feed the title and the match with the open estimate.
 */
import { convertToParamMap } from '@angular/router';
import type { EstimateTax, WorkingEstimate } from '../working-estimate.model';
import { draftFieldsOf } from '../drafts/draft-fields';
import { isMeant, targetOf, titleOf } from './editor-target';
import { lacksLines } from './lacks-lines';

/**
 * The query is spread last, so a test can override the defaults: { lead_id: '5' } gives lead 5 of
 * client 1.
 */
const target = (query: object, path = {}) =>
  targetOf(convertToParamMap(path), convertToParamMap({ client_id: '1', lead_id: '2', ...query }));

// The order of the rules shows in the last rows: a type other than estimate outweighs an estimate
// id, and a job outweighs both.
it.each([
  [{}, {}, 'e.createEstimate'],
  [{ estimate_id: '3' }, {}, 'e.updateEstimate'],
  [{ type: 'workorder', estimate_id: '3' }, {}, 'e.createWorkorder'],
  [{ type: 'invoice' }, {}, 'e.createInvoice'],
  [{ estimate_id: '3' }, { job_id: '4' }, 'b.additionalWork'],
])('the title of %o on %o is %s', (query, path, title) => {
  expect(titleOf(target(query, path))).toBe(title);
});

it('takes the open estimate only for the lead that the address names', () => {
  const open = { leadId: 2 } as WorkingEstimate;
  // The third address fails although the lead fits, because it names a saved estimate and the open
  // one has no _id.
  const meant = [target({}), target({ lead_id: '5' }), target({ estimate_id: '3' })];
  expect(meant.map((it) => isMeant(open, it))).toEqual([true, false, false]);
});

it('tells the draft of what has changed, and of nothing else', () => {
  const tax = { name: 'HST', title: 'HST (13%)', value: 13, rate: 1.13, isInclude: true };
  // 0 and false are changes too and must not be dropped as empty.
  expect(draftFieldsOf({ brandId: 0, isSendEmail: false })).toEqual({
    estimate_brand_id: 0,
    send: false,
  });
  expect(draftFieldsOf({ tax: tax as EstimateTax, taxByLocation: true })).toEqual({
    estimate_hst_disabled: 2,
    tax_label: 'HST (13%)',
    estimate_tax_name: 'HST',
    estimate_tax_rate: 1.13,
    estimate_tax_value: 13,
    tax_by_location: true,
  });
});

it('needs lines, in each bundle too', () => {
  // In the last list one filled line isn't enough, because the bundle beside it is empty.
  const lists = [[], [{ type: 'service' }], [{ type: 'service' }, { type: 'bundle', items: [] }]];
  expect(lists.map((items) => lacksLines({ items } as unknown as WorkingEstimate))).toEqual([
    true,
    false,
    true,
  ]);
});
