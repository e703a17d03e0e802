import type { DateTime, Html, Path } from '../../../../server/records';
import type { TaxModel } from '../configuration.model';
import type { TagModel } from './contact.model';
import type { DiscountModel } from './estimate.model';
import type { FileModel } from './file.model';

/** An estimate as the editor works on it. */
export interface EstimateDraftModel {
  _id?: number | null;
  clientId?: number | null;
  leadId?: number | null;
  brandId: number;
  crewNotes?: Html | null;
  officeNotes?: Html | null;
  emails?: string[] | null;
  phones: string[];
  createdAt: string;
  dateCreated: DateTime | 0;
  discount: Partial<DiscountModel>;
  tax?: TaxModel & { isInclude: boolean };
  taxByLocation?: boolean | null;
  /** The property scheme; empty without one. */
  scheme: Record<string, unknown>;
  isSendEmail: boolean;
  isSendSms: boolean;
  isCustomEmail: boolean;
  tags: Partial<TagModel>[];
  files: FileModel[];
  /** The same for the gallery, with those that wait for the estimate to be saved. */
  clientFiles: FileModel[];
  /** The files that the client's PDF shows. */
  estimatePdfFiles: Path[];
}
