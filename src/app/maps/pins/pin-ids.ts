import { type Currency, formatCurrency } from '../../core/money';

// An icon id names one look of a pin: the map keeps one picture for each id.

type Colour = string | null | undefined;
type Value = string | number | null | undefined;

export interface PinLead {
  estimator?: unknown;
  call?: Value | boolean;
  client?: { workorders_count?: Value } | null;
  priority?: string | null;
  lead_days?: Value;
}

export interface PinTask {
  task_start_date?: string | null;
  ass_id?: Value;
}

export interface PinUser {
  color?: Colour;
  firstname?: string | null;
  lastname?: string | null;
}

export interface PinWorkorder {
  sum_actual_without_tax?: Value;
  crew_name?: string[] | null;
  estimate?: {
    calculation?: { totalServices?: Value } | null;
    crews?: { name?: string | null }[] | null;
  } | null;
}

export interface PinTree {
  ti_tree_priority?: string | null;
  ti_tree_number?: Value;
  tree_type?: { trees_color?: Colour } | null;
}

/** Colour of a lead or task that nobody is assigned to. */
export const UNASSIGNED = '#00E64D';

export const assigneeColour = (colour: Colour, assigned: unknown) =>
  assigned && colour ? colour : UNASSIGNED;

export const agendaColour = (colour: Colour) => colour || '#ff0000';

export const treeColour = (colour: Colour, treeType: unknown) =>
  treeType && colour ? colour : 'green';

const PRIORITY_COLOURS: Partial<Record<string, string>> = {
  low: 'green',
  medium: 'orange',
  high: 'red',
};

export const priorityColour = (priority: string | null | undefined) =>
  PRIORITY_COLOURS[priority ?? ''] ?? '';

export const userInitials = ({ firstname, lastname }: PinUser) =>
  [firstname, lastname].map((name) => [...(name ?? '')][0]?.toUpperCase() ?? '').join('');

/**
 * Makes an id of A to Z, digits, ".", "_" and "-"; other characters become "_". The codes of replaced letters follow at
 * the end, because two names in Arabic would otherwise have the same id, and so the same picture.
 */
function plainId(...parts: unknown[]): string {
  const text = parts.join('');
  const replaced = text.match(/(?![A-Za-z\d])[\p{L}\p{M}\p{N}\p{So}]/gu) ?? [];
  const codes = replaced.map((letter) => `-${letter.codePointAt(0)?.toString(36)}`);
  return text.replace(/[^\w.-]/g, '_') + codes.join('');
}

/** Number of letters that fit into a pin at a readable size. */
const READABLE = 16;

/** Label of a work order's pin: the amount and the crews, or the amount alone if there isn't room for both. */
export function workorderLabel(currency: Currency, workorder: PinWorkorder): string {
  const { sum_actual_without_tax: sum, crew_name, estimate } = workorder;
  const amount = formatCurrency(currency, Number(sum) || estimate?.calculation?.totalServices);
  const crews = crew_name?.join(', ') || estimate?.crews?.map(({ name }) => name).join(', ');
  const label = crews ? `${amount} ${crews}` : amount;
  return label.length > READABLE ? amount : label;
}

export const workorderPinId = (currency: Currency, workorder: PinWorkorder) =>
  plainId(workorderLabel(currency, workorder));

export const agendaPinId = (number: Value, colour?: Colour) =>
  ['agenda', agendaColour(colour), number].join('');

export function treePinId(tree: PinTree, filtered = false): string {
  return [
    'treeInventory_pin_id',
    filtered ? 0.5 : 1,
    priorityColour(tree.ti_tree_priority),
    treeColour(tree.tree_type?.trees_color, tree.tree_type),
    tree.ti_tree_number,
  ].join('');
}

// Part of this file's interface, not used by the app's screens.

export function leadPinId(colour: Colour, lead: PinLead): string {
  const fill = assigneeColour(colour, lead.estimator !== 'none' && lead.estimator);
  const { call, client, priority, lead_days } = lead;
  const facts = [call, client?.workorders_count, priority, lead_days];
  return plainId('leadPin', colour, '6072170', '#a0a0a0', fill, ...facts);
}

export function taskPinId(colour: Colour, task: PinTask): string {
  const fill = assigneeColour(colour, task.ass_id);
  return plainId('taskPin', task.task_start_date, '6260', fill, '#a0a0a0', '170');
}

export const userPinId = (user: PinUser) =>
  plainId('userPin', '6482', user.color, userInitials(user));
