import { deepClone } from '../../core/records';
import { isEmail, isEmpty } from '../../core/value-checks';
import type { ContactEntry } from '../../formengine/controls/contacts/client-contact-picker.component';
import { addressOf } from '../../leads/lead-form/lead-form-rules';
import type { TaxModel } from '../../company/configuration.model';
import type { ClientModel } from '../../company/models/client.model';
import { getFormattedTag, TagModel } from '../../company/models/tag.model';
import type { ClientFormRecord } from '../client-payload';

/** The values with which a new client begins. */
export interface ClientDefaults {
  type: number;
  tax: TaxModel | null;
  brandId?: number;
  /** The company's tags; empty until they are loaded. */
  tags: TagModel[];
}

/** Copies a client for the form, or begins a new one. */
export function startClient(
  given: ClientFormRecord | null | undefined,
  defaults: ClientDefaults,
): ClientFormRecord {
  const client: ClientFormRecord = deepClone(given ?? {});
  if (client._id) client.addressInfo ??= addressOf(client);
  client.tags ??= tagsOf(client.tagNames, defaults.tags);
  client.type ||= defaults.type;
  client.brandId ||= defaults.brandId;
  if (!client.tax?.title) client.tax = defaults.tax ? { ...defaults.tax } : undefined;
  return client;
}

/** Finds the tags with these names. Names of which the company has no tag any more are left out. */
function tagsOf(names: ClientModel['tagNames'], known: TagModel[]): TagModel[] {
  return (names ?? []).flatMap((given) => {
    const tag = getFormattedTag(typeof given === 'string' ? { name: given } : given);
    return known.length ? (known.find(({ name }) => name === tag.name) ?? []) : tag;
  });
}

export interface ClientRequirements {
  zip: boolean;
  /** Whether a phone number can exist. */
  isPhone(phone: string, format?: ContactEntry['phoneFormat']): boolean;
}

/** Whether a client has all that the server needs. The contacts of a known client are edited in the profile. */
export function isClientComplete(client: ClientFormRecord, needs: ClientRequirements): boolean {
  const { _id, name, addressInfo: home, contacts } = client;
  const texts = [name, home?.address, home?.city, home?.state, ...(needs.zip ? [home?.zip] : [])];
  if (!texts.every((text) => text?.trim())) return false;
  const entries = (contacts ?? []) as ContactEntry[];
  return !!_id || (!!entries.length && entries.every((entry) => isContactComplete(entry, needs)));
}

function isContactComplete(contact: ContactEntry, { isPhone }: ClientRequirements): boolean {
  const { name, title, email, phone, phoneFormat } = contact;
  const hasPhone = !isEmpty(phone);
  return (
    !!name?.trim() &&
    !!title?.trim() &&
    (!!email || hasPhone) &&
    (!email || isEmail(email)) &&
    (!hasPhone || isPhone(phone!, phoneFormat))
  );
}
