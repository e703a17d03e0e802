import type { TaxModel } from '../../company/configuration.model';
import type { ClientModel } from '../../company/models/client.model';
import type { LeadModel } from '../../company/models/lead.model';
import type { WorkingEstimate } from '../working-estimate.model';

/** The default tax of an estimate: that of the project or the client, else the local one, else the company's. */
export function usualTax(
  { tax: clientTax }: Pick<ClientModel, 'tax'>,
  { tax: leadTax, locationTax }: Pick<LeadModel, 'tax' | 'locationTax'>,
  company: { tax: TaxModel | null },
): Pick<WorkingEstimate, 'tax' | 'taxByLocation'> {
  const chosen = leadTax?.name ? (leadTax as TaxModel) : clientTax;
  const tax = chosen ?? locationTax ?? company.tax ?? { name: '', title: '', value: 0 };
  return { tax: { ...tax, isInclude: false }, taxByLocation: !chosen && !!locationTax };
}
