interface Settings {
  forceCompany: boolean;
  company_address: string;
}

/** Address of a company's server, the same in whatever case it is typed; empty when the text can't be a company's ID. */
export function companyAddress(company: string, settings: Settings): string {
  if (!settings.forceCompany) return company + '/app';
  const id = company.toLowerCase();
  return /^[a-z\d-]+$/.test(id) ? settings.company_address.replace('{company}', id) : '';
}
