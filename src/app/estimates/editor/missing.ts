import type { WorkingEstimate } from '../working-estimate.model';

/** The key of what the user has to add before a save; nothing when all is there. */
export function missingIn(estimate: WorkingEstimate): string | undefined {
  const { isSendEmail, emails, isSendSms, phones, items } = estimate;
  if (isSendEmail && !emails.length) return 'a.fillLeadEmailField';
  if (isSendSms && !phones.length) return 'a.pleaseFillLeadPhoneField';
  const isEmpty = ({ type, items }: WorkingEstimate['items'][number]) =>
    type === 'bundle' && !items?.length;
  if (!items.length || items.some(isEmpty)) return 'a.addAtLeastOneServiceOrProduct';
  return undefined;
}
