import type { CallNote, SmsNote } from '../../../../server/messaging/records';
import { cleanHtml } from '../../core/clean-html';
import { typedHtml } from '../../core/text';
import type { NoteModel } from '../../company/models/note.model';
import type { Raw } from '../../company/models/raw';

/** The filters of the feed; each has a text `m.…Notes`. */
export const FEED_KINDS = ['all', 'info', 'attachment', 'system', 'calls', 'sms', 'email'] as const;
export type FeedKind = (typeof FEED_KINDS)[number];

/** An entry of a client's feed. Calls and text messages have the same shape, and members of their own. */
export interface FeedNote extends Pick<
  NoteModel,
  | '_id'
  | 'clientId'
  | 'leadId'
  | 'authorId'
  | 'subjectId'
  | 'subjectType'
  | 'invoiceNo'
  | 'text'
  | 'date'
  | 'dateTimestamp'
  | 'files'
> {
  isTop: number | string;
  user?: Partial<NonNullable<NoteModel['user']>>;
  call?: {
    /** Caller's number without the company's country code, like all numbers here. */
    call_from: string;
    call_to: string;
    callToIsName: boolean;
    /** Address of the recording, or "". */
    call_voice: string;
    answered: boolean;
  };
  sms_number?: string;
}

export const isPinned = ({ isTop }: Pick<FeedNote, 'isTop'>) => Number(isTop) === 1;

const withoutPrefix = (phone: string | null | undefined, prefix: string) =>
  phone && prefix && phone.startsWith(prefix) ? phone.slice(prefix.length) : (phone ?? '');

const aboutNothing = { leadId: 0, subjectId: 0, subjectType: '', isTop: 0 } as const;

export function callNote(raw: Raw<CallNote>, phonePrefix: string): FeedNote {
  const call_to = withoutPrefix(raw.call_to, phonePrefix);
  return {
    ...aboutNothing,
    files: [],
    _id: Number(raw.call_id),
    clientId: Number(raw.call_client_id),
    authorId: Number(raw.call_user_id),
    text: typedHtml(raw.call_text ?? ''),
    date: raw.call_date ?? '',
    user: { fullName: raw.full_name ?? '', initials: raw.user?.initials ?? '' },
    call: {
      call_from: withoutPrefix(raw.call_from, phonePrefix),
      call_to,
      callToIsName: /[a-z]/i.test(call_to),
      call_voice: raw.call_voice ?? '',
      answered: Number(raw.call_duration) > 0,
    },
  };
}

/** Reads the text messages, which the server nests by number and day. */
export function smsNotes(nested: unknown, phonePrefix: string): FeedNote[] {
  if (!nested || typeof nested !== 'object') return [];
  if (!('sms_id' in nested)) {
    return Object.values(nested).flatMap((inner) => smsNotes(inner, phonePrefix));
  }
  const raw = nested as Raw<SmsNote>;
  return [
    {
      ...aboutNothing,
      files: [],
      _id: Number(raw.sms_id),
      clientId: Number(raw.sms_client_id),
      authorId: 0, // it stands under the client's number, not under a user's name
      text: typedHtml(raw.sms_body ?? ''),
      date: raw.sms_date ?? '',
      sms_number: withoutPrefix(String(raw.sms_number ?? ''), phonePrefix),
    },
  ];
}

/** Matches a web address up to the punctuation that follows it. */
const WEB_ADDRESS = /(\bhttps?:\/\/[^\s<]*[^\s<.,:;!?'")\]])/i;

/**
 * Turns the web addresses in a note's HTML into links. A link shows where it leads; one that leads nowhere becomes
 * plain text. Show the result through `cleanHtml`.
 */
export function withLinks(html: string): string {
  const { body } = new DOMParser().parseFromString(cleanHtml(html), 'text/html');
  for (const link of body.querySelectorAll('a')) {
    const address = link.getAttribute('href');
    if (!address) link.replaceWith(...link.childNodes);
    else if (/^http/i.test(address)) link.textContent = address;
  }
  body.normalize();

  const texts: Text[] = [];
  const walker = document.createTreeWalker(body, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) texts.push(walker.currentNode as Text);
  for (const text of texts) {
    const parts = text.data.split(WEB_ADDRESS);
    if (parts.length === 1 || text.parentElement!.closest('a')) continue;
    text.replaceWith(...parts.map((part, index) => (index % 2 ? linkTo(part) : part)));
  }
  return body.innerHTML;
}

function linkTo(address: string): HTMLElement {
  const link = document.createElement('a');
  link.setAttribute('href', address);
  link.textContent = address;
  return link;
}

/** Whether a tap on a note opens the record that it is about. A note about a deleted task opens nothing. */
export const leadsSomewhere = ({ subjectType, leadId, subjectId, text }: FeedNote) =>
  !!subjectType && !!leadId && (!!subjectId || !/new task|Task/.test(text ?? ''));

/** The text of HTML without its formatting. */
export const wordsOf = (html: string) =>
  new DOMParser().parseFromString(html, 'text/html').body.textContent.trim();

export const isBlank = (html: string) => !wordsOf(html);
