import { inject, Service } from '@angular/core';
import { ConfigService } from '../../company/config.service';
import type { TaxModel } from '../../company/configuration.model';
import type { ListFilters } from '../../company/filters/filters.model';
import { createTaxTitle, getTaxesTitles, getTaxNameValueFromTitle } from './tax-titles';

/** Converts taxes between their titles, which filters store, and their records, which the server expects. */
@Service()
export class TaxTitleService {
  private readonly company = inject(ConfigService).taxes;

  /** The company's taxes with these titles; for an unknown title, a record made from it. All records are copies. */
  taxesOf(titles: readonly string[] | null | undefined): TaxModel[] {
    return (titles ?? []).flatMap((title) => {
      const read = getTaxNameValueFromTitle(title);
      if (!read) return [];
      const isIt = (tax: TaxModel) => tax.name.trim() === read.name && +tax.value === read.value;
      return { ...(this.company().find(isIt) ?? read) };
    });
  }

  /** Titles of the company's taxes, followed by those that only the filter contains. */
  titlesWith(remembered: readonly string[] | undefined): string[] {
    return [...new Set(getTaxesTitles([...this.company(), ...this.taxesOf(remembered)]))];
  }

  transformFiltersTaxStringToObject(filters: ListFilters): ListFilters {
    if (!('clientsTaxes' in filters || 'leadsTaxes' in filters)) return filters;
    const converted = { ...filters };
    if ('clientsTaxes' in filters) converted.clientsTaxesObj = this.taxesOf(filters.clientsTaxes);
    if ('leadsTaxes' in filters) {
      converted.leadsTaxesObj = this.taxesOf(filters.leadsTaxes).map((tax) => ({
        lead_tax_name: tax.name,
        lead_tax_value: tax.value,
        lead_tax_title: createTaxTitle(tax),
        lead_tax_rate: tax.rate,
      }));
    }
    return converted;
  }
}
