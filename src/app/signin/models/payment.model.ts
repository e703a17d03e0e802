import type { Url } from '../../../../server/records';
import type { FileKind } from '../../core/files';

/** What of a payment fell to an estimate or invoice. */
export interface PaymentModel {
  _id: number;
  amount: number;
  tips: number;
  notes?: string | null;
  /** The device's time, "2024-03-05 09:07". */
  date: string;
  type?: string | null;
  method?: string | null;
  file?: { url?: Url | null; name?: string | null; ext?: string | null; type: FileKind };
}
