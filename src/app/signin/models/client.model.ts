/*
 * Describes a client and the addresses of their projects, as types only, without any code at run
 * time. Many fields may be missing or null, so readers must handle both.
 */
import type { Tag } from '../../../../server/records';
import type { TaxModel } from '../configuration.model';
import type { ContactModel } from './contact.model';
import type { LeadModel } from './lead.model';
import type { Raw } from './raw';

export interface ClientModel {
  _id: number;
  /** 1 residential, 2 commercial, 3 municipal */
  type: number;
  name?: string | null;
  /**
   * Entries can be plain strings or tag records, even within one list, so check each before use.
   */
  tagNames?: (string | Raw<Tag>)[] | null;
  address?: string | null;
  city?: string | null;
  state?: string | null;
  country?: string | null;
  zip?: string | null;
  additionalInfo?: string | null;
  latitude?: number | null;
  longitude?: number | null;
  brandId: number;
  workordersCount?: number | null;
  /** The client's own. */
  tax?: TaxModel;
  contacts?: Partial<ContactModel>[];
  /**
   * The id and the contact below are separate optional fields: one can be there without the other.
   */
  primaryContactId?: number | null;
  primaryContact?: Partial<ContactModel>;
  leads?: LeadModel[];
  totalEstimates?: {
    confirmed?: number | null;
    declined?: number | null;
    estimates?: number | null;
    inProgress?: number | null;
  };
  totalSales?: {
    inProgress?: number | null;
    paid?: number | null;
    total?: number | null;
    paidPercent?: number | null;
  };
}

/** An address that the client has projects at. */
export interface ClientAddress {
  /**
   * May be missing or null, so it can't serve as a key on its own.
   */
  _id?: number | null;
  clientId?: number | null;
  fullAddress?: string | null;
  street?: string | null;
  city?: string | null;
  state?: string | null;
  country?: string | null;
  zip?: string | null;
  latitude?: number | null;
  longitude?: number | null;
  name?: string | null;
  /**
   * The list itself is required, though it may be empty; its entries may lack both id and number.
   */
  leads: { _id?: number | null; no?: string | null }[];
}
