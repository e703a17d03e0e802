import { areIdsEqual } from '../../core/records';
import type { ConfigurationLookups } from '../../company/configuration-lookups';
import type { Named, TaxModel } from '../../company/configuration.model';
import type { ClientModel } from '../../company/models/client.model';
import type { ContactModel } from '../../company/models/contact.model';
import type { EstimateModel } from '../../company/models/estimate.model';
import { taxOfClient } from '../../leads/lead-form/lead-form-rules';
import type { SaveType } from '../working-estimate.model';

/** A choice of what an estimate is copied to: an estimate, a work order or an invoice. */
export interface CopyKind {
  type: SaveType;
  /** Id of the invoice whose lines alone are copied. */
  invoiceId?: number | null;
  /** The invoice's number, if there are several to choose from. */
  no?: string | null;
  /** Whether the choice is disabled, because the estimate has no such record. */
  disabled?: boolean;
}

export function copyKinds(
  estimate: Pick<EstimateModel, 'workorder' | 'invoices'> | undefined,
): CopyKind[] {
  const invoices = estimate?.invoices ?? [];
  return [
    { type: 'estimate' },
    { type: 'workorder', disabled: !estimate?.workorder?._id },
    ...invoices.map(({ _id, no }): CopyKind => {
      const hasOthers = invoices.length > 1;
      return { type: 'invoice', invoiceId: _id, ...(hasOthers && { no }) };
    }),
    ...(invoices.length ? [] : [{ type: 'invoice', disabled: true } as const]),
  ];
}

/** Finds the choice for the record from which the user has opened the copy dialog. */
export const kindOf = (kinds: CopyKind[], type: SaveType, invoiceId?: number) =>
  kinds.find((kind) => invoiceId && areIdsEqual(kind.invoiceId, invoiceId)) ??
  kinds.find((kind) => kind.type === type && !kind.disabled) ??
  kinds[0];

/** The contact that a copy is for by default: the client's primary one, or else the first. */
export const usualContact = (contacts: Partial<ContactModel>[] = []) =>
  contacts.find(({ isPrimary }) => Number(isPrimary)) ?? contacts.at(0);

type Taxes = Pick<ConfigurationLookups, 'companyTax'> & {
  taxes(): TaxModel[];
  defaultTax(): TaxModel | null;
  auto_tax(): number;
};

/** The tax that a client usually pays, if a copy would bring another rate. `isSame`: it is the original's client. */
export function missedTax(
  tax: Pick<TaxModel, 'value'>,
  client: ClientModel,
  isSame: boolean,
  company: Taxes,
): TaxModel | undefined {
  const usual = taxOfClient(client, (own) => company.companyTax(own)) ?? company.defaultTax();
  if (!usual || usual.value === tax.value) return undefined;
  // It was chosen for this client. The company may have given it up since, but never lists local taxes.
  const isChosen = isSame && company.taxes().some(({ value }) => value === tax.value);
  return isChosen || (isSame && company.auto_tax()) ? undefined : usual;
}

type Statuses = Pick<
  ConfigurationLookups,
  'estimateStatuses' | 'workorderStatuses' | 'invoiceStatuses'
>;

interface Status extends Named {
  default: boolean;
  confirmed?: boolean;
  finished?: boolean;
  completed?: boolean;
  overpaid?: boolean;
}

/** Statuses with which a copy may begin: early ones and the default, as a new work order is often confirmed. */
export function firstStatuses(company: Statuses, type: SaveType) {
  const all: Status[] = company[`${type}Statuses`]();
  const isFurther = ({ confirmed, finished, completed, overpaid }: Status) =>
    confirmed || finished || completed || overpaid;
  return all.filter((status) => status.default || !isFurther(status));
}

const targets = {
  estimate: ['estimate', 'est_status'],
  workorder: ['workorders', 'wo_status'],
  invoice: ['invoices', 'invoices_status'],
} as const satisfies Record<SaveType, unknown>;

export function copyBody(
  estimateId: number,
  { type, invoiceId }: CopyKind,
  to: { clientId: number; contactId: number; statusId: number },
) {
  const [target, status] = targets[type];
  return {
    estimate_id: estimateId,
    ...(invoiceId && { invoice_id: invoiceId }),
    to_status: target,
    new_client_id: to.clientId,
    new_client_contact_id: to.contactId,
    [status]: to.statusId,
  };
}
