import type { ServiceModel } from '../../company/models/service.model';
import { isInBundle } from './line-order';

/** The choices that a client has about a line, each with its fields. The names are those of the menu's entries. */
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

/**
 * Changes what the client may choose about a line, in place. The server declines the lines of a declined bundle, so they
 * are opened again with it.
 */
export function setLineState(line: ServiceModel, state: LineState): void {
  Object.assign(line, lineStates[state].fields);
  const saved = (line.items ?? []).filter(({ _id }) => _id);
  if (line.statusId || !saved.every(({ statusId }) => statusId === 1)) return;
  for (const own of saved) own.statusId = 0;
}

export function stateOf({ isOptional, optionalType }: ServiceModel): LineState {
  if (!isOptional) return 'optMandatory';
  return optionalType === 'unselected' ? 'optUnselected' : 'optSelected';
}

/** The lines once one of them has another status, which a bundle's lines get with it. */
export function withLineStatus(
  lines: ServiceModel[],
  id: number | undefined,
  statusId: number,
): ServiceModel[] {
  const optionalType = statusId === 1 ? 'unselected' : 'selected';
  const changed = (line: ServiceModel): ServiceModel => ({
    ...line,
    statusId,
    ...(line.isOptional && { optionalType }),
    items: line.items?.map(changed),
  });
  return lines.map((line) => (line._id === id ? changed(line) : line));
}

/** Whether a line is still to be invoiced: it is neither on an invoice nor declined. */
export const isOpenLine = ({ invoiceId, statusId }: Pick<ServiceModel, 'invoiceId' | 'statusId'>) =>
  !invoiceId && statusId !== 1;

/** Whether nobody has completed, declined or invoiced the line yet. */
export const isFreeLine = ({ invoiceId, statusId }: Pick<ServiceModel, 'invoiceId' | 'statusId'>) =>
  !invoiceId && !statusId;

/**
 * Whether the client has declined this line or bundle, which its remarks don't say. For an optional one "Optional" does,
 * and a bundle's lines go with their bundle.
 */
export const isMarkedDeclined = (line: ServiceModel) =>
  line.statusId === 1 && !line.isOptional && !isInBundle(line);

/** Translation keys of the remarks below a line's name. */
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
  /** Whether saved lines are locked, as for a field worker, who only adds new ones. */
  areLocked: boolean;
  /** Whether locked lines show what they cost. */
  showPrice: boolean;
  /** Whether the estimate was made in a period that the company has closed. */
  isFinancialLocked: boolean;
}

export const isLocked = ({ _id }: ServiceModel, saved: SavedLines) => saved.areLocked && !!_id;

/** Whether the price, state and tax of a line stay, because it is on an invoice or was saved in a closed period. */
export const isSettled = ({ _id, invoiceId }: ServiceModel, saved: SavedLines) =>
  !!invoiceId || (saved.isFinancialLocked && !!_id);
