import { diffIndices } from 'node-diff3';
import type { EmailTemplate } from '../../../server/messaging/records';
import { splitHtml } from '../formengine/rich-text/html-tools';
import { joinWordings } from '../offline/merge/join-texts';
import type { ClashText } from '../offline/merge/shared-record';
import type { Payload } from '../offline/queue/offline-request';
import type { MailDetails, MailTemplates } from './mail';
import type { Reachable } from './present-recipients';

/** What the company's templates write to a client. A text that wasn't loaded is missing. */
export interface CompanyText {
  subject?: string;
  /** HTML of an e-mail. */
  text?: string;
  sms?: string;
}

/** Call that fills in a template. */
export interface TemplateCall {
  path: '/templates/getEmailTemplate' | '/templates/getSmsTemplate';
  body: Payload;
}

export interface EmailTemplateRequest {
  system_label?: string | null;
  template_id?: number;
  client_id?: number | string;
  /** Id of the record that the template is about. */
  id?: number | string;
  invoice_id?: number | string;
  app_data?: { mail: object };
}

export const emailTemplate = (request: EmailTemplateRequest): TemplateCall => ({
  path: '/templates/getEmailTemplate',
  body: { ...request },
});

/** `emails`: the addresses that the text may name. */
export const smsTemplate = (
  system_label: string | null,
  id: number | string | undefined,
  emails: readonly string[] = [],
): TemplateCall => ({
  path: '/templates/getSmsTemplate',
  body: { id, system_label, additional: { '[EMAIL]': emails.join(', ') } },
});

/** What a message that waits rests on: it goes out only while the company would still write the same. */
export interface LetterBasis extends CompanyText, Payload {
  template: TemplateCall;
  /** The client's contacts as the user saw them: the message follows the correction of an address. */
  seenContacts?: Reachable[];
  /** Inputs of the dialog "email" that shows the message again, and the template that the user has chosen there. */
  letter: {
    mail: MailDetails;
    templates: MailTemplates;
    isInvoice?: boolean;
    isShow?: { email?: boolean; sms?: boolean };
    isHide?: object;
    addToBodyEmail?: object;
    choice?: number | string | null;
  };
}

/** Reply to a `TemplateCall`. */
export type TemplateReply = Partial<EmailTemplate> & { sms_text?: string };

export const companyTextIn = (reply: TemplateReply): CompanyText =>
  'sms_text' in reply
    ? { sms: reply.sms_text }
    : { subject: reply.email_template_title, text: reply.email_template_text };

/** Keys of the texts' names. */
export const NAMES = { subject: 'md.emailSubject', text: 'md.emailText', sms: 'md.smsText' };
type Name = keyof typeof NAMES;

const parse = (html: string) => new DOMParser().parseFromString(html, 'text/html').body;

/** What the client reads in an e-mail's HTML. */
const plainText = (html: string) =>
  parse(html.replace(/<(br|\/(p|div|li|t[dr]|h\d))\b[^>]*>/gi, '$& ')).textContent;

/** The words of a text. The address of a link is no word: it may have another token each time the server writes it. */
const wordsIn = (text: string) =>
  text
    .replace(/\bhttps?:\/\/\S+/g, '')
    .split(/\s+|(?=[.,;:!?]+(?:\s|$))/)
    .filter((word) => !!word);

/** The words that differ between two versions of a text; none when only a link or the look is new. */
export function changedWords(name: Name, before = '', now = ''): ClashText {
  const [old, latest] = [before, now].map((text) =>
    wordsIn(name === 'text' ? plainText(text) : text),
  );
  const changes = diffIndices(old, latest);
  const [mine, theirs] = (['buffer1Content', 'buffer2Content'] as const).map((side) =>
    changes.flatMap((change) => change[side].join(' ') || []).join(' … '),
  );
  return { name: NAMES[name], mine, theirs };
}

/** The texts that the company writes in another way now. One that the user hasn't seen can't have changed. */
export const rewrittenSince = (before: CompanyText, now: CompanyText): Name[] =>
  (Object.keys(NAMES) as Name[]).filter(
    (name) => before[name] && now[name] !== undefined && before[name] !== now[name],
  );

/** What the client would read differently now. */
export const changesSince = (before: CompanyText, now: CompanyText): ClashText[] =>
  rewrittenSince(before, now)
    .map((name) => changedWords(name, before[name], now[name]))
    .filter(({ mine, theirs }) => mine || theirs);

/**
 * Puts the company's present words into an e-mail's HTML that the user has edited. Paragraphs in which they have typed stay as
 * they are. `onClash` is called if the company has changed such a paragraph.
 */
export function withNews(own: string, before = '', now = '', onClash?: () => void): string {
  if (own === before) return now;
  const whole = splitHtml(own);
  // an editor writes the same HTML in another way
  const [typed, old, latest] = [own, before, now].map((html) =>
    Array.from(parse(splitHtml(html).body).childNodes, (node) =>
      (node instanceof Element ? node.outerHTML : (node.nodeValue ?? '').trim()).replaceAll(
        '\n',
        LINE_END,
      ),
    )
      .filter(Boolean)
      .join('\n'),
  );
  const { text, clashes } = joinWordings([old], typed, latest, () => 'mine');
  if (clashes.length) onClash?.();
  return text === typed ? own : whole.before + text.replaceAll(LINE_END, '\n') + whole.after;
}

/** Stands for a line's end within a paragraph while the paragraphs are compared as lines. */
const LINE_END = '\uE000';
