/*
 * Gives the shape of a lead in the app, as types only: estimator, tags, files and tax are
 * required, while client, project contact and estimate can be absent.
 */
import type { DateTime, Lead, Path, Priority } from '../../../../server/records';
import type { TaxModel } from '../configuration.model';
import type { ClientModel } from './client.model';
import type { ContactModel, TagModel } from './contact.model';
import type { EstimateModel } from './estimate.model';
import type { FileModel } from './file.model';
import type { PersonModel } from './person.model';
import type { Raw } from './raw';

export interface LeadModel {
  _id: number;
  no?: string | null;
  clientId?: number | null;
  client?: ClientModel;
  /** Texts; "" without a position. */
  latitude: string;
  longitude: string;
  address?: string | null;
  city: string;
  state: string;
  country: string;
  zip: string;
  additionalInfo: string;
  description: string;
  dateCreated?: DateTime | null;
  daysFromCreation?: number;
  /** 0 without one */
  estimatorId: number;
  /**
   * The object is required but its members aren't, so it can be empty.
   */
  estimator: Partial<PersonModel>;
  statusId: number;
  statusName?: string | null;
  status?: Raw<Lead['status']> | null;
  reasonStatusId?: number | null;
  priority?: Priority | null;
  tags: TagModel[];
  /** How the client wants to be reached: e-mail, call, text message. */
  isCallClient?: Lead['call'] | null;
  /**
   * Entries have two forms, a file record or a bare path; tell them apart before reading a member
   * such as `uuid`.
   */
  files: (FileModel | Path)[];
  refferedBy: number;
  /**
   * In the `withClient` body this and the employee's id share the name `reff_id`. `bodyOf` lets
   * null give way to the later field: null here and employee 7 send 7.
   */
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
