/** The company's message templates, filled with the values of a record. */
import { contacts } from '../clients/tables.ts';
import { forFieldWorkers } from '../core/access.ts';
import { longDay } from '../core/clock.ts';
import {
  type Actor,
  type CallRequest,
  type Domain,
  flag,
  type Reader,
  reading,
  Refusal,
  text,
} from '../core/domain.ts';
import { idOf, objectOf } from '../core/fields.ts';
import { estimateSums, invoiceSums } from '../estimates/sums.ts';
import { contactOf, estimateNo, invoiceNo } from '../leads/project.ts';
import { company, moneyText } from '../company/company.ts';
import { users } from '../signin/users.ts';
import type { EmailTemplate } from './records.ts';
import { emailTexts, smsTexts } from './templates.texts.ts';
import { isAboutInvoice, type Topic, topicOf } from './topic.ts';

/** Values by their placeholders, such as "[ADDRESS]". The words around them are in `templates.texts.ts`. */
type Values = Record<string, string | undefined>;

/**
 * The handlers are function declarations further down, which JavaScript hoists. As `const` arrow
 * functions they would not be ready yet when this object is built on loading.
 */
export const templatesDomain: Domain = {
  calls: {
    'POST /templates/getEmailTemplate': forFieldWorkers(reading(emailTemplate)),
    'POST /templates/getSmsTemplate': forFieldWorkers(reading(smsTemplate)),
  },
};

/** The name of a placeholder has capital letters only. */
const placeholders = /\[[A-Z]+\]/g;

/**
 * A placeholder without a value becomes an empty text. The replacement is a function so that a
 * "$&" within a value stays as it is, instead of being read as a pattern.
 */
const fill = (pattern: string, values: Values): string =>
  pattern.replace(placeholders, (name) => values[name] ?? '');

/** Fills in the parts for which all values are known, and leaves out the others. */
const filledParts = (parts: string[], values: Values): string[] =>
  parts
    .filter((part) => (part.match(placeholders) ?? []).every((name) => values[name]))
    .map((part) => fill(part, values));

/**
 * The ampersand goes first, or the "&lt;" made from "<" would end up as "&amp;lt;". A missing
 * value becomes "", which `filledParts` still takes for unknown.
 */
const escaped = (words = '') =>
  words.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('"', '&quot;');

function valuesOf({ store, user, web }: Actor & Reader, topic: Topic): Values {
  const { client, lead, task, event, estimate, invoice } = topic;
  const settings = company(store);
  const money = (amount: number) => moneyText(settings, amount);
  // An invoice's own sums go before those of its estimate. Without an estimate there are none, and
  // text parts with [TOTAL] or [OPEN] drop out.
  const sums =
    estimate && (invoice ? invoiceSums(store, invoice, estimate) : estimateSums(store, estimate));
  const contact = lead
    ? contactOf(store, lead)
    : store.find(contacts, { client: client?.id ?? 0, primary: true });
  // Joined in the shape of an event's start, because date and time are cut out by position below:
  // "2026-03-05 09:00" gives "2026-03-05" and "09:00".
  const start = task ? `${task.day} ${task.start}` : event?.start;
  const estimator = store.get(users, task?.assignee ?? estimate?.estimator ?? 0);
  // A value stays undefined when its record is missing, which later drops the parts that need it.
  // The name uses `||`, so that a contact with an empty name gives way to the client's name.
  return {
    '[NAME]': contact?.name || client?.name,
    '[PHONE]': contact?.phone, // the client's
    '[ADDRESS]': (task?.place ?? lead?.place ?? client?.place)?.address,
    '[NUMBER]':
      estimate && (invoice ? invoiceNo(estimate.lead, invoice.part) : estimateNo(estimate.lead)),
    '[TOTAL]': sums && money(sums.total_with_tax),
    '[OPEN]': sums && money(Math.max(0, sums.total_due)), // below 0 when the client has paid too much
    '[DUE]': invoice && longDay(invoice.due),
    '[LINK]': invoice
      ? `${web}portal/invoices/${invoice.portalCode}`
      : estimate && `${web}portal/estimates/${estimate.portalCode}`,
    '[DATE]': start && longDay(start.slice(0, 10)),
    '[TIME]': start?.slice(11, 16),
    '[ESTIMATOR]': estimator && `${estimator.firstname} ${estimator.lastname}`,
    '[SENDER]': `${user.firstname} ${user.lastname}`,
    '[OFFICE]': settings.support_phone, // the company's phone number
  };
}

function emailTemplate(request: CallRequest): EmailTemplate {
  const { store, body } = request;
  const label = text(body.system_label);
  // The label matters here already: with one about an invoice, an estimate's id leads to the
  // latest invoice made from it.
  const topic = topicOf(store, {
    id: idOf(body.id),
    invoice: idOf(body.invoice_id),
    client: idOf(body.client_id),
    isInvoice: isAboutInvoice(label),
  });
  return filledEmail(request, topic, label, idOf(body.template_id));
}

/** Fills in the template with this label, or else with this id; with neither, returns an empty mail. */
export function filledEmail(
  reader: Actor & Reader,
  topic: Topic,
  label: string,
  id = 0,
): EmailTemplate {
  const { store, user } = reader;
  const { email_templates, brands } = company(store);
  // A label excludes the id: when no template bears the label, the id is not tried.
  const template = email_templates.find((one) =>
    label ? one.system_label === label : one.email_template_id === id,
  );
  if (!template && (label || id)) throw new Refusal(200, 'There is no such template');

  const isInvoice = isAboutInvoice(label);
  const values = valuesOf(reader, topic);
  // Only the text is HTML. The title takes the plain values, so "Oak & Elm" stays as it is there
  // and becomes "Oak &amp; Elm" in the text.
  const inHtml = Object.fromEntries(
    Object.entries(values).map(([name, value]) => [name, escaped(value)]),
  );
  const title = template?.email_template_title ?? '';
  // Templates without a system label have their texts under their title. One without texts gives
  // an empty mail text.
  const parts = emailTexts[template?.system_label ?? title] ?? [];
  // Without an address its preposition goes too: "Estimate for [ADDRESS]" becomes "Estimate", not
  // "Estimate for ".
  return {
    email_template_title: values['[ADDRESS]']
      ? fill(title, values)
      : title.replace(/ (at|for) \[ADDRESS\]/, ''),
    email_template_text: filledParts(parts, inHtml)
      .map((part) => `<p>${part}</p>`)
      .join('\n'),
    email_from: user.email,
    email_static_sender: brands[0]?.contact.bc_email ?? '',
    email_static_cc: '',
    email_static_bcc: isInvoice ? 'accounts@example.com, archive@example.com' : '',
    attach_pdf: flag(isInvoice || /estimate(_|$)/.test(label)),
    add_like_block: isInvoice,
  };
}

function smsTemplate(request: CallRequest): { sms_text: string } {
  const { store, body } = request;
  const label = text(body.system_label);
  const topic = topicOf(store, { id: idOf(body.id), isInvoice: isAboutInvoice(label) });
  const more = Object.entries(objectOf(body.additional)).map(([name, value]) => [
    name,
    text(value),
  ]);
  // The caller's values come last and replace those of the records. Their names must be whole
  // placeholders with brackets, such as "[DATE]", to be found.
  const values = { ...valuesOf(request, topic), ...Object.fromEntries(more) };
  // Unlike a mail, an unknown label is not refused but gives an empty text. Values are not
  // escaped, as a text message is no HTML.
  return { sms_text: filledParts(smsTexts[label] ?? [], values).join(' ') };
}
