import type { AddressInfo } from '../maps/address.model';
import type { ClientReference } from '../company/configuration.model';
import type { ContactModel } from '../company/models/contact.model';
import type { FileModel } from '../company/models/file.model';
import type { LeadModel } from '../company/models/lead.model';
import type { LeadField } from '../company/models/saved-fields';

/**
 * A lead as the lead form edits it, and as `create` and `update` of `LeadService` take it. `estimatorId` may be
 * `NOT_ASSIGNED`. The lists of ids win over the lists of records; a lead from the server has only the records.
 */
export interface LeadFormRecord extends Partial<Omit<LeadModel, 'files'>> {
  servicesId?: number[];
  productsId?: number[];
  bundlesId?: number[];
  /** The lead's own address, if it differs from the client's. */
  addressInfo?: Partial<AddressInfo>;
  isDifferentAddress?: boolean;
  /** The record of the source that `refferedBy` names. */
  reference?: Partial<ClientReference>;
  /** The client's contacts, from which the project's contact is chosen. */
  contacts?: Partial<ContactModel>[];
  files?: (FileModel | string)[];
  /** Whether work on the lead still waits on the device. */
  pending?: boolean;
  /** Whether the lead is made as a step towards another record, such as an estimate. */
  isDraft?: boolean;
}

/** Fields that `lead-payload.ts` handles one by one. */
type Special =
  | ('_id' | 'tmp_lead_id' | 'clientId' | 'client' | 'projectContact' | 'addressInfo')
  | ('services' | 'products' | 'bundles' | 'servicesId' | 'productsId' | 'bundlesId');

/** Fields that only the server fills in, or only the form uses. */
type Unsaved =
  | ('no' | 'dateCreated' | 'daysFromCreation' | 'estimator' | 'estimate' | 'locationTax')
  | ('status' | 'statusId' | 'statusName' | 'reasonStatusId')
  | ('reference' | 'contacts' | 'pending');

type Rowless = Exclude<keyof LeadFormRecord, LeadField | Special | Unsaved>;
type None<Field extends never> = Field;

/** The values of a lead that are saved. A new field of a lead doesn't compile here until it has a row in `leadFields`. */
export type SavedLead = Partial<Record<LeadField | None<Rowless>, unknown>>;
