import { cents } from '../../core/money';
import { areIdsEqual } from '../../core/records';
import { estimateTone } from '../../estimates/estimate-tone';
import { isOpenLine } from '../../estimates/lines/line-states';
import type { PayableProject } from '../../formengine/kinds/projects-field.component';
import type { ConfigService } from '../../company/config.service';
import type { EstimateModel } from '../../company/models/estimate.model';
import type { InvoiceModel } from '../../company/models/invoice.model';
import type { LeadModel } from '../../company/models/lead.model';
import type { ServiceModel } from '../../company/models/service.model';
import { invoiceTone } from '../invoices/invoice-tone';
import type { PaymentShare } from './payment';

/** An estimate or an invoice on which something is due. The form ticks it and changes its amount in place. */
export interface Payable extends PayableProject {
  _id: number;
  estimateId: number;
  type: 'estimate' | 'invoice';
  selected: boolean;
  amount: number | null;
  /** Whether the user wants to pay this one. A typed amount goes to such projects first. */
  isChosen: boolean;
  /** Whether the client has agreed to pay. Any other project gets money only when the user ticks it. */
  isAgreed: boolean;
  created: string;
}

type Statuses = Pick<ConfigService, 'estimateStatus' | 'invoiceStatus'>;

/**
 * Lists what a client can pay for, in the order in which an amount fills it: the record with `entityId`, then invoices,
 * confirmed estimates and the others, each the oldest first. What was chosen `before` stays so, with the present dues.
 * Of declined estimates only the one with `entityId` is listed.
 */
export function payablesOf(
  leads: LeadModel[] = [],
  statuses: Statuses,
  entityId?: number,
  before: Payable[] = [],
): Payable[] {
  const found = leads.flatMap(({ estimate }) =>
    estimate ? payablesOfProject(estimate, statuses, entityId) : [],
  );
  for (const project of found) {
    const former = before.find(({ _id }) => _id === project._id);
    if (!former?.selected) continue;
    const { amount, isChosen } = former;
    Object.assign(project, { selected: true, amount, isChosen });
  }
  const place = (project: Payable) =>
    (isMeant(project, entityId) ? 0 : 3) +
    (project.type === 'invoice' ? 0 : project.isAgreed ? 1 : 2);
  return found
    .filter(({ calculation, selected }) => calculation.totalDue > 0 || selected)
    .sort((a, b) => place(a) - place(b) || a.created.localeCompare(b.created));
}

const isMeant = ({ _id, estimateId }: Payable, entityId?: number) =>
  [_id, estimateId].some((id) => areIdsEqual(id, entityId));

/** Lists what can be paid of one estimate: its part that isn't invoiced yet, if there is one, and its invoices. */
function payablesOfProject(
  { _id, no, statusId, dateCreated, calculation, items = [], invoices = [] }: EstimateModel,
  statuses: Statuses,
  entityId?: number,
): Payable[] {
  const status = statuses.estimateStatus(statusId);
  const billed = invoices.reduce((sum, { totalDue }) => sum + totalDue, 0);
  const open: Payable = {
    _id,
    estimateId: _id,
    type: 'estimate',
    no: no ?? '',
    created: dateCreated,
    selected: false,
    isChosen: false,
    amount: 0,
    isAgreed: !!status.confirmed,
    state: { name: status.name, tone: estimateTone(status) },
    calculation: { total: calculation.total, totalDue: cents(calculation.totalDue - billed) },
  };
  const isOffered =
    (!status.declined || areIdsEqual(_id, entityId)) && items.some((line) => isOpen(line));
  const payableInvoice = (invoice: InvoiceModel): Payable => {
    const state = statuses.invoiceStatus(invoice.statusId);
    return {
      ...open,
      _id: invoice._id,
      type: 'invoice',
      no: invoice.no ?? '',
      isAgreed: true,
      created: invoice.dateCreated ?? dateCreated,
      state: { name: state.name, tone: invoiceTone(state) },
      calculation: { total: invoice.calculation?.total ?? 0, totalDue: invoice.totalDue },
    };
  };
  return [...(isOffered ? [open] : []), ...invoices.map(payableInvoice)];
}

/** Whether a line can still be invoiced. Of a bundle, some lines may be invoiced and others not. */
const isOpen = (line: ServiceModel): boolean =>
  line.items?.length ? line.items.some(isOpenLine) : isOpenLine(line);

/** Selects the whole invoice or estimate with this id; for an estimate, its invoices if something is due on them. */
export function preselect(projects: Payable[], entityId?: number): void {
  const meant = projects.filter((project) => isMeant(project, entityId));
  const invoices = meant.filter(({ type }) => type === 'invoice');
  for (const project of invoices.length ? invoices : meant) tick(project, true);
  keepChoice(projects);
}

function tick(project: Payable, selected: boolean): void {
  project.selected = selected;
  project.amount = selected ? project.calculation.totalDue : 0;
}

/** Marks the ticked projects as chosen, once the user has touched the list. */
export function keepChoice(projects: Payable[]): void {
  for (const project of projects) project.isChosen = project.selected;
}

/**
 * Updates the amounts after the user has ticked or unticked a project. This takes what no other has of the `amount`
 * that they have typed, or else all that is due on it. Returns the amount of the payment.
 */
export function choose(projects: Payable[], project: Payable, amount: number | null): number {
  project.amount = 0;
  const rest = cents((amount ?? 0) - totalOf(projects));
  tick(project, project.selected);
  keepChoice(projects);
  if (!project.selected || rest <= 0) return totalOf(projects);
  project.amount = Math.min(rest, project.calculation.totalDue);
  return amount!;
}

/** Adapts the amounts to changed dues: a project that was to be paid in full still is, whatever is due now. */
export function followDues(projects: Payable[], before: Payable[]): void {
  for (const project of projects) {
    const former = before.find(({ _id }) => _id === project._id);
    const wasWhole = former?.selected && former.amount === former.calculation.totalDue;
    if (wasWhole) tick(project, project.calculation.totalDue > 0);
  }
}

/** Spreads an amount over the projects, the chosen ones first. What exceeds all dues stays without a project. */
export function spread(projects: Payable[], amount: number): void {
  let rest = amount;
  const others = projects.filter(({ isChosen }) => !isChosen);
  for (const project of [...projects.filter(({ isChosen }) => isChosen), ...others]) {
    const most = project.isChosen || project.isAgreed ? project.calculation.totalDue : 0;
    project.amount = Math.max(0, Math.min(rest, most));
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
      type,
      estimateId,
      amount: amount ?? 0,
      due: calculation.totalDue,
      ...(type === 'invoice' && { invoiceId: _id }),
    }));
