/** Types of invoices and payments in the server's replies. This file contains only types: see core/records.ts. */
import type { DateTime, Day, Path, Url } from '../../core/records.ts';
import type { Lead } from '../../leads/records.ts';
import type { Email } from '../../messaging/records.ts';
import type { Calculate, Discount, Estimate, Line } from '../../estimates/records.ts';

/** Payment method: cash, credit card, cheque, debit card, or ACH. */
export type PaymentMethod = 1 | 2 | 3 | 4 | 6;

export interface Payment {
  payment_id: number;
  amount: number; // part that fell to this estimate or invoice
  estimate_id: number;
  invoice_id: number | null;
  payment: {
    payment_notes: string;
    payment_tips: number;
    payment_date: number; // seconds since 1970
    payment_type: string; // "deposit" when it was paid before the invoice, else "invoice"
    pay_method_string: string;
    file_path: Url | '';
    file: { name: string; extension: string } | null;
  };
}

export interface Invoice {
  id: number;
  invoice_no: string; // "<lead id>-I" or "<lead id>-I-<digit>"
  estimate_id: number;
  workorder_id: number;
  lead_id: number;
  date_created: DateTime;
  due_date: Day;
  in_status: number;
  status: { invoice_status_id: number; invoice_status_name: string };
  total_due: number;
  total_with_tax: number;
  discount: Discount;
  discount_total: number;
  calculate: Calculate;
  services: Line[];
  invoice_pdf_files: Path[];
  user_id: number | null;
  user_firstname: string;
  user_lastname: string;
  cc_phone: string;
  lastemail: Email[];
  portal_link: Url;
  lead?: Lead;
  estimate?: Estimate;
}
