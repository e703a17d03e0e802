/** A client's phone calls and text messages. Other programs of the company log the calls; the app only reads them. */
import { digitsOf } from '../clients/clients.rows.ts';
import { contacts } from '../clients/tables.ts';
import { type Domain, reading, Reply } from '../core/domain.ts';
import { idOf } from '../core/fields.ts';
import type { DateTime, Path } from '../core/records.ts';
import { type Row, table } from '../core/store.ts';
import { personRow } from '../signin/users.ts';
import { textMessages } from './mail.ts';
import type { CallNote, SmsNote } from './records.ts';

interface StoredCall extends Row {
  client: number;
  /** Id of the user who took or made the call. */
  user: number;
  type: CallNote['call_type'];
  from: string;
  to: string;
  text: string;
  /** Duration in seconds; 0 when nobody answered. */
  duration: number;
  recording: Path | '';
  created: DateTime;
}

export const calls = table<StoredCall>('phone_calls', { indexes: ['client'] });

/**
 * The last ten digits of a phone number, by which numbers are compared: the country code and the extension aren't
 * always typed.
 */
const lineOf = (phone: string) => digitsOf(phone.replace(/[#x].*/i, '')).slice(-10);

export const phoneNotesDomain: Domain = {
  calls: {
    'POST /clientsNotes/getCallNotes': reading((request) => {
      const { store, web, body } = request;
      const found = store.list(calls, { client: idOf(body.client_id) }).reverse();
      const notes = found.map((call): CallNote => {
        const user = personRow(request, call.user)!;
        return {
          call_id: call.id,
          call_client_id: call.client,
          call_user_id: call.user,
          call_text: call.text,
          call_type: call.type,
          call_date: call.created,
          call_from: call.from,
          call_to: call.to,
          call_voice: call.recording && web + call.recording,
          call_duration: call.duration,
          emailid: user.initials,
          full_name: user.full_name,
          user,
        };
      });
      return new Reply({ status: true, notes: { notes } });
    }),

    'POST /clientsNotes/getSmsNotes': reading(({ store, body }) => {
      const client = idOf(body.client_id);
      const lines = store.list(contacts, { client }).map(({ phone }) => lineOf(phone));
      const notes: Record<string, Record<string, SmsNote[]>> = {};
      for (const { id, number, message, user, created } of store.list(textMessages).reverse()) {
        const line = lineOf(number);
        if (!line || !lines.includes(line)) continue;
        const days = (notes[`+1${line}`] ??= {});
        (days[created.slice(0, 10)] ??= []).push({
          sms_id: id,
          sms_client_id: client,
          sms_user_id: user,
          sms_body: message,
          sms_status: 'sent',
          sms_date: created,
          sms_number: `+1${line}`,
        });
      }
      return new Reply({ status: true, notes: { notes } });
    }),
  },
};
