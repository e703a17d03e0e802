interface Settings {
  forceCompany: boolean;
  company_address: string;
}

/** Address of a company's server; empty when the text can't be a company's ID. */
export function companyAddress(company: string, settings: Settings): string {
  if (!settings.forceCompany) return company + '/app';
  return /^[a-z\d-]+$/i.test(company) ? settings.company_address.replace('{company}', company) : '';
}
