import type { Path } from '../../../../server/core/records';
import type { Lead, Priority } from '../../../../server/leads/records';
import { DateTz } from '../../core/dates';
import { getActualFileName } from '../../core/files';
import { taxModel } from '../configuration';
import type { TaxModel } from '../configuration.model';
import type { ClientModel, RawClient } from './client.model';
import { ContactModel, getFormattedContact } from './contact.model';
import type { EstimateModel } from './estimate.model';
import { FileModel, leadFile, RawFile } from './file.model';
import type { Formatters } from './formatters.service';
import { estimatorModel, PersonModel } from './person.model';
import { hasValue, toArray, Raw } from './raw';
import type { RawService, ServiceModel } from './service.model';
import { getFormattedTag, TagModel } from './tag.model';

/** The priorities of a lead, with the keys of their names. */
export const priorityNames: Record<Priority, string> = {
  Regular: 'x.regular',
  Priority: 'x.urgent',
  Emergency: 'x.emergency',
};

export interface LeadModel {
  _id: number;
  /** Temporary id that the lead had on the device, if it was made without network. */
  tmp_lead_id?: number;
  /** The lead's number as it is shown. */
  no?: string | null;
  clientId?: number | null;
  client?: ClientModel;
  /** The lead's latitude as a text; empty if the position is unknown. The same goes for `longitude`. */
  latitude: string;
  longitude: string;
  address?: string | null;
  city: string;
  state: string;
  country: string;
  zip: string;
  additionalInfo: string;
  description: string;
  /** Time at which the lead was created, as "YYYY-MM-DD HH:mm:ss" in the company's zone. */
  dateCreated?: string | null;
  daysFromCreation?: number;
  /** Id of the estimator; 0 without one. */
  estimatorId: number;
  estimator: Partial<PersonModel>;
  statusId: number;
  statusName?: string | null;
  status?: Raw<Lead['status']> | null;
  /** Id of the reason for which the lead was declined. */
  reasonStatusId?: number | null;
  priority?: Lead['priority'] | null;
  tags: TagModel[];
  /** How the client wants to be contacted: 0 e-mail, 1 call, 2 text message. */
  isCallClient?: Lead['call'] | null;
  files: (FileModel | Path)[];
  services: ServiceModel[];
  products: ServiceModel[];
  bundles: ServiceModel[];
  refferedBy: number;
  refferedClientId: number | null;
  refferedEmployeeId: number | null;
  refferedComment: string | null;
  projectContactId?: number | null;
  projectContact?: Partial<ContactModel>;
  tax: Partial<TaxModel>;
  /** The tax that applies at the lead's address. */
  locationTax?: TaxModel;
  estimate?: EstimateModel;
}

type Lines = RawService[] | Record<string, RawService> | null;

export type RawLead = Omit<Raw<Lead>, 'services' | 'products' | 'bundles' | 'files' | 'client'> & {
  _id?: number | null;
  clientId?: number | null;
  client?: RawClient | null;
  services?: Lines;
  products?: Lines;
  bundles?: Lines;
  files?: (Path | RawFile)[] | null;
};

/** Reads a lead. `files` are the lead's, where the server sends them beside it. */
export function getFormattedLead(
  raw: RawLead,
  models: Formatters,
  files?: RawFile[] | null,
): LeadModel {
  const { contact, estimator, status, tax } = raw;
  const _id = Number(raw.lead_id || raw._id || raw.id);
  const clientId = raw.client_id || raw.client?.id || raw.client?.clientId || raw.clientId;
  const client = models.getFormattedClient(raw.client);
  const lines = (list?: Lines) => toArray(list).map((line) => models.getFormattedService(line));
  const localTax = (name: unknown, value: unknown, rate: unknown) =>
    taxModel(String(name || 'Your local tax'), value, rate);
  return {
    _id,
    no: raw.lead_no || raw.no,
    clientId,
    client: client && { ...client, _id: client._id || Number(clientId) },
    latitude: String(raw.latitude || ''),
    longitude: String(raw.longitude || ''),
    address: raw.address || raw.lead_address,
    city: raw.city || raw.lead_city || '',
    state: raw.state || raw.lead_state || '',
    country: raw.country || raw.lead_country || '',
    zip: raw.zip || raw.lead_zip || '',
    additionalInfo: raw.lead_add_info ?? raw.add_info ?? '',
    // a line break may come with the mark or as the mark alone
    description: (raw.body || raw.lead_body || '').replace(/<br \/>(\r?\n)?/g, '\n'),
    dateCreated: raw.lead_date_created || raw.date_created,
    daysFromCreation: raw.date_created
      ? daysOld(raw.lead_date_created || raw.date_created, DateTz.getDateInTz(models.timezone()))
      : undefined,
    estimatorId: Number(raw.lead_estimator || estimator?.id || 0),
    estimator:
      'estimator' in raw
        ? { ...estimatorModel(estimator?.id ? estimator : null, models), color: estimator?.color }
        : {},
    statusId: status?.lead_status_id || raw.lead_status_id || status?.id || 0,
    statusName: status?.lead_status_name || raw.lead_status_name,
    status,
    reasonStatusId: raw.lead_reason_status_id,
    priority: raw.priority || raw.lead_priority,
    tags: (raw.tags ?? []).map(getFormattedTag),
    isCallClient: raw.lead_call ?? raw.call,
    files: filesOf(raw, _id, files),
    services: lines(raw.services),
    products: lines(raw.products),
    bundles: lines(raw.bundles),
    refferedBy: Number(raw.lead_reffered_by),
    refferedClientId: Number(raw.reffered_client?.client_id) || null,
    refferedEmployeeId: raw.reffered_user?.id || raw.lead_reffered_user || null,
    refferedComment: raw.lead_reffered_other || null,
    projectContactId: contact?.cc_id || raw.lead_contact?.cc_id || raw.client_contact?.cc_id,
    projectContact:
      contact && Object.keys(contact).length ? getFormattedContact(contact) : undefined,
    tax: hasValue(tax?.value) ? localTax(tax?.name, tax?.value, tax?.rate) : {},
    locationTax: hasValue(raw.lead_tax_value)
      ? localTax(raw.lead_tax_name, raw.lead_tax_value, raw.lead_tax_rate)
      : undefined,
    estimate: models.getFormattedEstimate(raw.estimate),
  };
}

/** Days from a record's creation to today; both are given in the company's zone. */
export const daysOld = (created: string, today: string): number =>
  Math.abs(Date.parse(today) - Date.parse(created.slice(0, 10))) / 864e5;

function filesOf(raw: RawLead, _id: number, files?: RawFile[] | null): LeadModel['files'] {
  const projectFileData = { entityType: 'lead', entityId: _id };
  if (files?.length) return files.map((file) => ({ ...leadFile(file), projectFileData }));
  return (raw.files ?? []).map((file) =>
    typeof file === 'string'
      ? file
      : { ...leadFile(file), fileName: getActualFileName(file.full_path) },
  );
}
