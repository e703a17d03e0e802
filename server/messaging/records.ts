/** E-mails, notes and chat messages, as the server sends them. Types only: see core/records.ts. */
import type { DateTime, Flag, Html, Url } from '../core/records.ts';
import type { FileRow } from '../media/records.ts';
import type { Person, UserRow } from '../signin/records.ts';

export interface Email {
  email_status: EmailState;
  email_created_at: DateTime;
  email_subject: string;
  email_to: string[];
}
export type EmailState =
  | 'accepted'
  | 'delivered'
  | 'opened'
  | 'clicked'
  | 'rejected'
  | 'bounce'
  | 'complained'
  | 'unsubscribed'
  | 'error';

/** The reply of /templates/getEmailTemplate. The static texts have a comma between addresses. */
export interface EmailTemplate {
  email_template_title: string;
  email_template_text: Html;
  email_from: string;
  email_static_sender: string;
  email_static_cc: string;
  email_static_bcc: string;
  attach_pdf: Flag;
  add_like_block: boolean;
}

/** The result for each number to which a text message was sent. */
export type SmsResult = { message: { sms_id: number } } | { error: string };

export interface Note {
  id: number;
  client_id: number;
  lead_id: number | null;
  causer_id: number;
  user: Person | null; // null: written by the system
  log_name: 'info' | 'attachment' | 'system' | 'email' | 'client_info';
  subject_type: '' | 'Lead' | 'Estimate' | 'Workorder' | 'Invoice';
  subject_id: number | null;
  subject: { invoice_no: string } | null;
  description: Html;
  create_at_origin: DateTime;
  created_at_timestamp: string; // the second one ISO with offset
  is_top: Flag;
  files: FileRow[];
}
export interface CallNote {
  call_id: number;
  call_client_id: number;
  call_user_id: number;
  call_text: string;
  call_type: 'in' | 'out';
  call_date: DateTime;
  call_from: string;
  call_to: string;
  call_voice: Url | '';
  call_duration: number;
  emailid: string;
  full_name: string;
  user: Person;
}
export interface SmsNote {
  sms_id: number;
  sms_client_id: number;
  sms_user_id: number;
  sms_body: string;
  sms_status: string;
  sms_date: DateTime;
  sms_number: string;
}

export interface ChatMessage {
  id: number;
  from: number;
  to: number;
  message: string;
  type: string;
  sent: DateTime;
} // type "text" or a file kind

/** The reply of /chat/getListUnreadMessages. */
export interface UnreadMessages {
  totalCount: number;
  unreadMessages: { from: number; count: number; message: string }[]; // the sender's latest
}

/** A colleague, with the latest message of the chat with them. */
export type ChatUserRow = UserRow & Partial<Pick<ChatMessage, 'message' | 'type' | 'sent'>>;

/** A push message that the user was sent. */
export interface Notification {
  id: number;
  action: string;
  body: string;
  params: object;
  created_at: DateTime;
}
