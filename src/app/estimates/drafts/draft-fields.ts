import type { EstimateDiscount, EstimateTax, WorkingEstimate } from '../working-estimate.model';

/** The name under which the list of the estimate's own files is sent. */
export const FILES = 'pre_uploaded_client_files';

/** Fields that a draft and a save name alike. */
export const SHARED_FIELDS = ['estimate_office_notes', 'estimate_crew_notes', 'discount'];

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
