interface Settings {
  forceCompany: boolean;
  company_address: string;
}

/** Address of a company's server, whatever the case of the typed ID; empty when the text can't be a company ID. */
export function companyAddress(company: string, settings: Settings): string {
  if (!settings.forceCompany) return company + '/app';
  const id = company.toLowerCase();
  return /^[a-z\d-]+$/.test(id) ? settings.company_address.replace('{company}', id) : '';
}
