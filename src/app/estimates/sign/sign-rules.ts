import type { BrandModel } from '../../company/configuration.model';
import type { ContactModel } from '../../company/models/contact.model';
import type { EstimateModel } from '../../company/models/estimate.model';
import type { ServiceModel } from '../../company/models/service.model';
import { isDeclined } from '../saving/saved-sums';

type Brand = Partial<BrandModel>;

interface Office {
  address: string;
  city: string;
  state: string;
  zip: string;
}

/**
 * Name and address of the brand that offers the work. The main brand stands in for one that was given up, and a company
 * without brands has the address of its office.
 */
export function senderOf(brand: Brand, main: Brand, office: Office) {
  const { name, contact } = brand.deletedAt ? main : brand;
  const other = brand.deletedAt ? undefined : brand.alternative_address;
  const { companyAddress, companyCity, companyState, companyZip } = main;
  const place = other?.enable
    ? [other.address, other.city, other.state, other.zip]
    : main.name
      ? [companyAddress, companyCity, companyState, companyZip]
      : [office.address, office.city, office.state, office.zip];
  return {
    name,
    phone: contact?.phone,
    email: contact?.email,
    address: place.filter(Boolean).join(', '),
  };
}

/** The contact who speaks for the client in this project. */
export const contactOf = ({ lead, client }: EstimateModel): Partial<ContactModel> | undefined =>
  lead?.projectContact ?? client?.primaryContact;

/** Adds the client's address to the recipients: whoever else the user has chosen, the client gets the estimate too. */
export function withClient(emails: string[], estimate: EstimateModel): string[] {
  const [contact, client] = [contactOf(estimate)?.email, estimate.client?.primaryContact?.email];
  if (!client || emails.includes(client) || (contact && emails.includes(contact))) return emails;
  return [client, ...emails];
}

/** Formats a tax of up to three decimals, which are cut and never rounded: 13, 5.50, 8.875. */
export function taxPercent(value: number | string | null | undefined): string {
  const [whole, decimals = ''] = String(Number(value) || 0).split('.');
  const shown = decimals.slice(0, 3).replace(/0+$/, '');
  return shown ? `${whole}.${shown.padEnd(2, '0')}` : whole;
}

/** Translation key of the reason why a line isn't in the sums; undefined when it is. */
export function uncountedAs(line: ServiceModel): string | undefined {
  if (!isDeclined(line)) return undefined;
  return line.isOptional ? 'e.optional' : 'e.declined';
}

/** Gallery options for a client, who looks at files and changes none. */
export const onlyToRead = {
  allowDownload: true,
  allowDelete: false,
  allowEditing: false,
  allowHide: false,
};
