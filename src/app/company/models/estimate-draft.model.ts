import type { Path } from '../../../../server/core/records';
import type { Tag } from '../../../../server/company/records';
import { newDate } from '../../core/dates';
import { newFileKey } from '../../core/files';
import { isRecord } from '../../core/records';
import { taxModel } from '../configuration';
import type { TaxModel } from '../configuration.model';
import type { TagModel } from './tag.model';
import { DiscountModel, isScheme, RawEstimate } from './estimate.model';
import type { GalleryActions } from '../../core/media-file';
import { estimateFile, FileModel } from './file.model';
import type { Formatters } from './formatters.service';
import { hasValue, isFlagSet, Raw, Renamed, renameFields } from './raw';
import type { ServiceModel } from './service.model';

const draftNames = {
  _id: 'estimate_id',
  clientId: 'client_id',
  leadId: 'lead_id',
  crewNotes: 'estimate_crew_notes',
  officeNotes: 'estimate_office_notes',
  taxByLocation: 'tax_by_location',
} as const;

/** An estimate in the form that the editor works on. */
export interface EstimateDraftModel extends Renamed<RawEstimateDraft, typeof draftNames> {
  brandId: number;
  items: ServiceModel[];
  emails?: string[] | null;
  phones: string[];
  /** Time at which the draft was created, by the device's clock. */
  createdAt: string;
  dateCreated: string | 0;
  discount: Partial<DiscountModel>;
  /** The estimate's tax; `isInclude` says whether the prices contain it. */
  tax?: TaxModel & { isInclude: boolean };
  /** The property scheme (a drawing of the place); empty without one. */
  scheme: { id?: number | null; result?: string; original?: string; elements?: string };
  isSendEmail: boolean;
  isSendSms: boolean;
  isCustomEmail: boolean;
  tags: (TagModel | Raw<Tag>)[];
  files: FileModel[];
  /** The draft's files in the form that the gallery needs. */
  clientFiles: FileModel[];
  /** The files that are shown in the client's PDF. */
  estimatePdfFiles: Path[];
}

/** A saved estimate, or the draft that the server keeps of an unsaved one. */
export type RawEstimateDraft = Omit<RawEstimate, 'phones'> & {
  phones?: (string | number)[] | null;
  tax_by_location?: boolean | null;
  presave_scheme?: EstimateDraftModel['scheme'] | unknown[] | null;
  pre_uploaded_client_files?: FileModel[] | null;
  send?: unknown;
  sendsms?: unknown;
  isCustomEmail?: unknown;
  tags?: (TagModel | Raw<Tag>)[] | null;
};

export interface DraftSource {
  draft: RawEstimateDraft;
  /** Whether the lines' files say which of them the client sees. */
  setFiles?: boolean;
  /** Whether the estimate is addressed to the lead's contact, and not to its former recipients. */
  useLeadContact?: boolean;
}

export function getFormattedEstimateDraft(
  { draft, setFiles, useLeadContact }: DraftSource,
  models: Formatters,
): EstimateDraftModel {
  const { discount, lead } = draft;
  const contact = lead?.contact || lead?.lead_contact;
  const shown = draft.estimate_pdf_files ?? undefined;
  const taxName = draft.tax_name || draft.estimate_tax_name || '';
  const tax = taxModel(taxName, draft.tax_value, draft.tax_rate);
  return {
    ...renameFields(draft, draftNames),
    brandId: Number(draft.estimate_brand_id),
    items: (draft.estimates_service ?? []).map((line) =>
      models.getFormattedService(line, setFiles ? shown : undefined),
    ),
    emails: useLeadContact ? texts([contact?.cc_email]) : draft.emails,
    phones: texts(useLeadContact ? [contact?.cc_phone] : draft.phones),
    createdAt: newDate({ asFormat: 'yyyy-MM-dd HH:mm' }),
    dateCreated: draft.date_created || 0,
    discount: discount
      ? {
          amount: Number(discount.discount_amount),
          comment: discount.discount_comment,
          isPercent: isFlagSet(discount.discount_percents),
        }
      : { total: 0 },
    tax: hasValue(draft.tax_value)
      ? {
          ...tax,
          title: draft.tax_label || tax.title,
          isInclude: Number(draft.estimate_hst_disabled) === 2,
        }
      : undefined,
    scheme: schemeOf(draft, models),
    isSendEmail: isFlagSet(draft.send),
    isSendSms: isFlagSet(draft.sendsms),
    isCustomEmail: isFlagSet(draft.isCustomEmail),
    tags: draft.tags || (lead?.tags ?? []).map(({ id, text }) => ({ id, name: text })),
    files: (draft.client_files ?? []).map(estimateFile),
    clientFiles: galleryFiles(draft),
    estimatePdfFiles: shown ?? [],
  };
}

const texts = (list: unknown[] | null | undefined) => (list ?? []).filter(Boolean).map(String);

function schemeOf(draft: RawEstimateDraft, models: Formatters): EstimateDraftModel['scheme'] {
  const { presave_scheme: saved, client_files_entity: files, client_files } = draft;
  if (isRecord(saved) && Object.keys(saved).length) return saved;
  const result = models.getSchemePathIfExist(files?.flatMap(({ full_path }) => full_path || []));
  if (!result) return {};
  return { result, id: client_files?.filter(({ filepath }) => isScheme(filepath)).at(-1)?.id };
}

/**
 * Lists a draft's files for the gallery. Files that were uploaded for the next save replace the others, even when that
 * list is empty.
 */
function galleryFiles(draft: RawEstimateDraft): FileModel[] {
  const entityId = draft.estimate_id;
  if (draft.pre_uploaded_client_files) {
    // a picked file is no plain record: it can't be copied
    return draft.pre_uploaded_client_files.map((file) =>
      Object.assign(file, {
        uuid: String(file.uuid || newFileKey()),
        galleryActions: galleryActions(file.filepath),
        projectFileData: {
          entityType: file.projectFileData?.entityType ?? 'estimate',
          entityId: file.projectFileData?.entityId ?? entityId,
        },
      }),
    );
  }
  return (draft.client_files ?? []).map((raw) => ({
    ...estimateFile(raw),
    filepath: raw.filepath ?? '',
    galleryActions: galleryActions(raw.filepath),
    projectFileData: { entityType: raw.type_file || 'estimate', entityId },
  }));
}

/**
 * What the user may do with an estimate's file. Files that are part of the estimate itself, such as the signature,
 * can't be deleted.
 */
export function galleryActions(path: string | null | undefined): GalleryActions {
  return {
    allowDownload: true,
    allowEditing: true,
    allowHide: false,
    allowDelete: !/signature|scheme|tree_inventory_map/.test(path ?? ''),
  };
}
