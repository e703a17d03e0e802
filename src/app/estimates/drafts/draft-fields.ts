import { isRecord } from '../../core/records';
import { omitBy } from '../../company/models/raw';
import type { LeadModel } from '../../company/models/lead.model';
import type { Payload } from '../../offline/queue/offline-request';
import { savedTaxName, tagNames } from '../saving/estimate-payload';
import type { EstimateDiscount, EstimateTax, WorkingEstimate } from '../working-estimate.model';

/** The name under which the list of the estimate's own files is sent. */
export const FILES = 'pre_uploaded_client_files';

/** The draft's fields that a save has too, by their names in the draft. */
export const SHARED_FIELDS = [
  ...['estimate_brand_id', 'estimate_office_notes', 'estimate_crew_notes', 'tags', 'discount'],
  ...['estimate_tax_name', 'estimate_tax_value', 'estimate_hst_disabled'],
];

const names = {
  officeNotes: 'estimate_office_notes',
  crewNotes: 'estimate_crew_notes',
  isSendEmail: 'send',
  isCustomEmail: 'isCustomEmail',
  isSendSms: 'sendsms',
  emails: 'emails',
  phones: 'phones',
  brandId: 'estimate_brand_id',
  tags: 'tags',
  taxByLocation: 'tax_by_location',
} satisfies Partial<Record<keyof WorkingEstimate, string>>;

/** The fields that the user changes on the editor's own page. */
export type EditorFields = Partial<
  Pick<WorkingEstimate, keyof typeof names | 'tax' | 'discount' | 'isOpenSignPage'>
>;

/** Converts fields of the editor to those of the server's draft. */
export function draftFieldsOf({ tax, discount, ...fields }: EditorFields): Record<string, unknown> {
  const plain = Object.entries(names).flatMap(([field, name]) =>
    field in fields ? [[name, fields[field as keyof typeof names]]] : [],
  );
  return {
    ...Object.fromEntries(plain),
    ...(tax && taxFields(tax)),
    ...(discount && { discount: discountFields(discount) }),
  };
}

/** Converts those of `SHARED_FIELDS` that have a value to the form in which a save has them. */
export function savedFieldsOf(draft: Record<string, unknown>): Payload {
  const { tags, discount, estimate_tax_name: name, ...fields } = draft;
  const isGiven = isRecord(discount) && !!discount['discount_amount'];
  const saved = {
    ...fields,
    lead_tags: tags && tagNames({ tags: tags as LeadModel['tags'] }),
    estimate_tax_name: name && savedTaxName(name as string),
    ...(isGiven && { discount }),
  };
  return omitBy(saved, (value) => (value ?? null) === null);
}

const taxFields = (tax: EstimateTax) => ({
  estimate_hst_disabled: tax.isInclude ? 2 : 0,
  tax_label: tax.title,
  estimate_tax_name: tax.name,
  estimate_tax_rate: tax.rate,
  estimate_tax_value: tax.value,
});

const discountFields = ({ amount, isPercent, comment }: EstimateDiscount) => ({
  discount_amount: amount,
  discount_percents: isPercent,
  discount_comment: comment || '',
});
