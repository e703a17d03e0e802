import { md5 } from '../core/md5';

/** Returns the address of an estimate's PDF on the company's server. */
export function estimatePdf(
  companyUrl: string,
  { leadId, clientId }: { leadId: number; clientId: number },
  isEstimate: boolean,
): string {
  const digest = md5(leadId + (isEstimate ? '-E' : '') + clientId);
  return `${companyUrl}payments/estimate/${digest}`;
}
