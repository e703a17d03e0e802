import { deepClone } from '../../core/records';
import { isEmail, isEmpty } from '../../core/value-checks';
import type { ContactEntry } from '../../formengine/controls/contacts/client-contact-picker.component';
import { addressOf } from '../../leads/lead-form/lead-form-rules';
import type { TaxModel } from '../../company/configuration.model';
import { getFormattedTag } from '../../company/models/tag.model';
import type { ClientFormRecord } from '../client-payload';

/** The values with which a new client begins. */
export interface ClientDefaults {
  type: number;
  tax: TaxModel | null;
  brandId?: number;
}

/** Copies a client for the form, or begins a new one. */
export function startClient(
  given: ClientFormRecord | null | undefined,
  defaults: ClientDefaults,
): ClientFormRecord {
  const client: ClientFormRecord = deepClone(given ?? {});
  if (client._id) client.addressInfo ??= addressOf(client);
  // also those that this device doesn't know yet: a colleague's new ones, and the user's own that wait to be sent
  client.tags ??= (client.tagNames ?? []).map((tag) =>
    getFormattedTag(typeof tag === 'string' ? { name: tag } : tag),
  );
  client.type ||= defaults.type;
  client.brandId ||= defaults.brandId;
  if (!client.tax?.title) client.tax = defaults.tax ? { ...defaults.tax } : undefined;
  return client;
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
