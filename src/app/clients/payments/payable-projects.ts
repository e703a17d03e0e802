import { cents } from '../../core/money';
import { areIdsEqual } from '../../core/records';
import type { PayableProject } from '../../formengine/kinds/projects.component';
import type { InvoiceModel } from '../../signin/models/invoice.model';
import type { LeadModel } from '../../signin/models/lead.model';
import type { PaymentShare } from './payment';

/** An estimate or an invoice on which something is due. The form ticks it and changes its amount in place. */
export interface Payable extends PayableProject {
  _id: number;
  estimateId: number;
  type: 'estimate' | 'invoice';
  selected: boolean;
  amount: number | null;
}

/** What a client can pay for, the newest first. What was chosen `before` stays so, with the dues of now. */
export function payablesOf(leads: LeadModel[] = [], before: Payable[] = []): Payable[] {
  const found = leads.flatMap(payablesOfProject);
  for (const project of found) {
    const chosen = before.find(({ _id, selected }) => selected && _id === project._id);
    if (chosen) Object.assign(project, { selected: true, amount: chosen.amount });
  }
  return found
    .filter(({ calculation, selected }) => calculation.totalDue > 0 || selected)
    .reverse();
}

/** The part of the estimate that isn't invoiced yet, if there is one, and its invoices. */
function payablesOfProject({ estimate }: LeadModel): Payable[] {
  if (!estimate) return [];
  const { _id, no, calculation, items = [], invoices = [] } = estimate;
  const billedLines = invoices.flatMap((invoice) => invoice.items ?? []).length;
  const billed = invoices.reduce((sum, { totalDue }) => sum + totalDue, 0);
  const open: Payable = {
    ...{ _id, estimateId: _id, type: 'estimate', no: no ?? '', selected: false, amount: 0 },
    calculation: { total: calculation.total, totalDue: cents(calculation.totalDue - billed) },
  };
  return [...(billedLines < items.length ? [open] : []), ...invoices.map(payableInvoice)];
}

const payableInvoice = (invoice: InvoiceModel): Payable => ({
  _id: invoice._id,
  estimateId: invoice.estimateId,
  type: 'invoice',
  no: invoice.no ?? '',
  calculation: { total: invoice.calculation?.total ?? 0, totalDue: invoice.totalDue },
  selected: false,
  amount: 0,
});

/** Pays the whole of an invoice, or of an estimate: then of its invoices, if something is due on them. */
export function preselect(projects: Payable[], entityId?: number): void {
  const meant = projects.filter(({ _id, estimateId }) =>
    [_id, estimateId].some((id) => areIdsEqual(id, entityId)),
  );
  const invoices = meant.filter(({ type }) => type === 'invoice');
  for (const project of invoices.length ? invoices : meant) tick(project, true);
}

export function tick(project: Payable, selected: boolean): void {
  project.selected = selected;
  project.amount = selected ? project.calculation.totalDue : 0;
}

/** Whoever was about to pay all that was due on a project still is, whatever is due now. */
export function followDues(projects: Payable[], before: Payable[]): void {
  for (const project of projects) {
    const former = before.find(({ _id }) => _id === project._id);
    const wasWhole = former?.selected && former.amount === former.calculation.totalDue;
    if (wasWhole) tick(project, project.calculation.totalDue > 0);
  }
}

/** From the first on, as far as the amount goes. What is above all dues stays without a project. */
export function spread(projects: Payable[], amount: number): void {
  let rest = amount;
  for (const project of projects) {
    project.amount = Math.max(0, Math.min(rest, project.calculation.totalDue));
    project.selected = project.amount > 0;
    rest = cents(rest - project.amount);
  }
}

export const totalOf = (projects: Payable[]) =>
  cents(projects.reduce((sum, { amount }) => sum + (amount ?? 0), 0));

export const sharesOf = (projects: Payable[]): PaymentShare[] =>
  projects
    .filter(({ selected }) => selected)
    .map(({ _id, estimateId, type, amount, calculation }) => ({
      ...{ type, estimateId, amount: amount ?? 0, due: calculation.totalDue },
      ...(type === 'invoice' && { invoiceId: _id }),
    }));
