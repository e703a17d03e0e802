import type { Payment } from '../../../../server/clients/invoices/records';
import { format } from '../../core/dates';
import { FileKind, fileType } from '../../core/files';
import type { Raw } from './raw';

/** The part of a payment that belongs to an estimate or invoice. */
export interface PaymentModel {
  _id: number;
  amount: number;
  tips: number;
  notes?: string | null;
  /** Time of the payment as "YYYY-MM-DD HH:mm", by the device's clock; empty when the server sends none. */
  date: string;
  type?: string | null;
  /** Name of the payment method. */
  method?: string | null;
  file?: { url?: string | null; name?: string | null; ext?: string | null; type: FileKind };
}

export function getFormattedPayment(raw: Raw<Payment>): PaymentModel {
  const { payment } = raw;
  const file = payment?.file;
  const seconds = Number(payment?.payment_date ?? NaN);
  return {
    _id: Number(raw.payment_id),
    amount: Number(raw.amount),
    tips: Number(payment?.payment_tips),
    notes: payment?.payment_notes,
    date: isNaN(seconds) ? '' : format(new Date(seconds * 1000), 'yyyy-MM-dd HH:mm'),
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
