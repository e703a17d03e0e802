import type { ServiceModel } from '../../signin/models/service.model';
import { isInBundle } from './line-order';

/** What the client may decide about a line. The names are those of the menu's entries. */
export const lineStates = {
  optMandatory: {
    label: 'e.mandatory',
    fields: { isOptional: false, statusId: 0, optionalType: undefined },
  },
  optSelected: {
    label: 'e.optionalSelected',
    fields: { isOptional: true, statusId: 0, optionalType: 'selected' },
  },
  optUnselected: {
    label: 'e.optional',
    fields: { isOptional: true, statusId: 1, optionalType: 'unselected' },
  },
} satisfies Record<string, { label: string; fields: Partial<ServiceModel> }>;

export type LineState = keyof typeof lineStates;

export function stateOf({ isOptional, optionalType }: ServiceModel): LineState {
  if (!isOptional) return 'optMandatory';
  return optionalType === 'unselected' ? 'optUnselected' : 'optSelected';
}

/** Still to be invoiced: it is neither on an invoice nor declined. */
export const isOpenLine = ({ invoiceId, statusId }: Pick<ServiceModel, 'invoiceId' | 'statusId'>) =>
  !invoiceId && statusId !== 1;

/** Nobody has worked on it, declined or invoiced it yet. */
export const isFreeLine = ({ invoiceId, statusId }: Pick<ServiceModel, 'invoiceId' | 'statusId'>) =>
  !invoiceId && !statusId;

/** Keys of the remarks below a line's name. */
export function remarksOn(line: ServiceModel): string[] {
  if (isInBundle(line)) return [line.nonTaxable ? 'e.nonTaxable' : 'e.taxable'];
  const remarks = [lineStates[stateOf(line)].label];
  if (line.type === 'bundle') remarks.unshift(line.isViewInPdf ? 'e.showInPDF' : 'e.hideInPDF');
  else if (line.nonTaxable) remarks.unshift('e.nonTaxable');
  if (line.is_additional_work) remarks.push('c.additional');
  return remarks;
}

/** How a list of lines treats those that the server has already. */
export interface SavedLines {
  /** A field worker adds to the estimate and changes nothing that stands on it. */
  areLocked: boolean;
  /** Whether locked lines show what they cost. */
  showPrice: boolean;
  /** The estimate was made in a period that is closed. */
  isFinancialLocked: boolean;
}

export const isLocked = ({ _id }: ServiceModel, saved: SavedLines) => saved.areLocked && !!_id;

/** On an invoice, or in closed books: its price, state and tax stay. */
export const isSettled = ({ _id, invoiceId }: ServiceModel, saved: SavedLines) =>
  !!invoiceId || (saved.isFinancialLocked && !!_id);
