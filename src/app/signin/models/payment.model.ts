/*
 * Turns a payment record of the server into the app's. Id and amount come from the outer record,
 * the other values from the `payment` nested in it.
 */
import type { Payment } from '../../../../server/records';
import { newDate } from '../../core/dates';
import { FileKind, fileType } from '../../core/files';
import { isGiven, Raw } from './raw';

/** What of a payment fell to an estimate or invoice. */
export interface PaymentModel {
  _id: number;
  amount: number;
  tips: number;
  notes?: string | null;
  /** "YYYY-MM-DD HH:mm" of the device. */
  date: string;
  type?: string | null;
  /** As text. */
  method?: string | null;
  file?: { url?: string | null; name?: string | null; ext?: string | null; type: FileKind };
}

export function getFormattedPayment(raw: Raw<Payment>): PaymentModel {
  // Can be absent, hence the `?.` on its members below.
  const { payment } = raw;
  // A file found here proves that `payment` is there too, so `payment.file_path` needs no `?.`.
  const file = payment?.file;
  // `payment_date` is taken as seconds and `Date` counts milliseconds, hence the factor: 60
  // becomes 60000.
  return {
    _id: Number(raw.payment_id),
    amount: Number(raw.amount),
    tips: Number(payment?.payment_tips),
    notes: payment?.payment_notes,
    date: isGiven(payment?.payment_date)
      ? newDate({ asFormat: 'yyyy-MM-dd HH:mm' }, new Date(Number(payment?.payment_date) * 1000))
      : '',
    type: payment?.payment_type,
    method: payment?.pay_method_string,
    file: file
      ? {
          url: payment.file_path,
          name: file.name,
          ext: file.extension,
          type: fileType(file.extension),
        }
      : undefined,
  };
}
