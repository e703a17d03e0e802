import type { TaxModel } from '../../company/configuration.model';
import type { ClientModel } from '../../company/models/client.model';
import type { LeadModel } from '../../company/models/lead.model';
import type { WorkingEstimate } from '../working-estimate.model';

/** The taxes of the company. `hasLocalTaxes`: whether its estimates get the tax of the job's address. */
export interface CompanyTaxes {
  tax: TaxModel | null;
  hasLocalTaxes?: boolean;
}

/** The default tax of an estimate: that of the project or the client, else the local one, else the company's. */
export function usualTax(
  { tax: clientTax }: Pick<ClientModel, 'tax'>,
  { tax: leadTax, locationTax }: Pick<LeadModel, 'tax' | 'locationTax'>,
  company: CompanyTaxes,
): Pick<WorkingEstimate, 'tax' | 'taxByLocation'> {
  const chosen = leadTax?.name ? (leadTax as TaxModel) : clientTax;
  const tax = chosen ?? locationTax ?? company.tax ?? { name: '', title: '', value: 0 };
  // without network, the lead may have come from a list, which names no local taxes
  const isAssumed = !chosen && !locationTax && !!company.hasLocalTaxes;
  return {
    tax: { ...tax, isInclude: false, ...(isAssumed && { isAssumed }) },
    taxByLocation: !chosen && (!!locationTax || isAssumed),
  };
}
