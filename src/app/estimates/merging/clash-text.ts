import { leftToRight } from '../../core/text';
import type { ClashText } from '../../offline/merge/shared-record';
import { type Clash, saysSame } from '../../offline/merge/three-way';
import type { Payload } from '../../offline/queue/offline-request';
import { listIn } from '../../offline/queue/save-body';
import { sum } from '../pricing/line-price';

/** The texts and formats of the company and its language, by which a conflict is described. */
export interface Words {
  text(key: string): string;
  money(amount: unknown): string;
  date(day: unknown): string;
  brand(id: unknown): string;
  className(id: unknown): string;
  account(id: unknown): string;
  contact(id: unknown): string;
  /** Name of a line's status. */
  status(id: unknown): string;
}

type Say = (line: Payload, words: Words) => string;

const number =
  (name: string): Say =>
  (line) =>
    String(line[name] ?? '');

const price: Say = ({ is_bundle, service_price, pieces }, { money }) => {
  if (is_bundle) return '';
  return pieces
    ? leftToRight(`1 × ${money(Number(service_price) / Number(pieces))}`)
    : money(service_price);
};

/**
 * The values from which a line's price follows. A question about the price shows the first one that differs; machines and
 * expenses only show as the line's cost.
 */
const COSTS: [label: string, say: Say][] = [
  ['', price],
  ['e.quantity', number('quantity')],
  ['e.hours', number('service_time')],
  ['e.markup', number('service_markup_rate')],
  [
    'e.crew',
    (line) =>
      listIn(line.crew)
        .map(({ crew_full_name }) => crew_full_name)
        .join(', '),
  ],
  ['e.cost', (line, { money }) => money(line.company_cost)],
];

const CHOICES = { mandatory: 'e.mandatory', selected: 'e.optionalSelected', other: 'e.optional' };

/** Whether the client has to take a line. */
const choice: Say = ({ optional, isDeclined }, { text }) => {
  if (!Number(optional)) return text(isDeclined ? 'e.declined' : CHOICES.mandatory);
  return text(isDeclined ? CHOICES.other : CHOICES.selected);
};

/** How a line's other fields are described. A group of `estimateShape` stands under its first member that differs. */
const MEMBERS: Record<string, Say | undefined> = {
  optional: choice,
  isDeclined: choice,
  non_taxable: (line, { text }) => text(line.non_taxable ? 'e.nonTaxable' : 'e.taxable'),
  is_view_in_pdf: (line, { text }) => text(line.is_view_in_pdf ? 'e.showInPDF' : 'e.hideInPDF'),
  suggest_schedule_date: (line, { date }) => date(line.suggest_schedule_date),
  estimate_service_class_id: (line, { className }) => className(line.estimate_service_class_id),
  account: (line, { account }) => account(line.account),
};

/** How the estimate's own fields are described. A group of `estimateShape` stands under its first member. */
const FIELDS: Record<string, [label: string, say: Say] | undefined> = {
  estimate_brand_id: ['c.brand', (save, { brand }) => brand(save.estimate_brand_id)],
  lead_contact_id: ['cl.contactName', (save, { contact }) => contact(save.lead_contact_id)],
  estimate_tax_name: [
    'c.tax',
    ({ estimate_tax_name, estimate_tax_value, estimate_hst_disabled }, { text }) =>
      [
        `${estimate_tax_name} ${estimate_tax_value ?? 0}%`,
        Number(estimate_hst_disabled) === 2 ? text('e.taxIncluded') : '',
      ]
        .filter(Boolean)
        .join(', '),
  ],
  scheme: ['e.projectScheme', (save, { text }) => (save.scheme ? text('x.drawing') : '')],
  discount: [
    'e.discount',
    ({ discount }, { money }) => {
      if (!discount) return '';
      const { discount_amount, discount_percents, discount_comment } = discount as Payload;
      const amount = Number(discount_percents) ? `${discount_amount}%` : money(discount_amount);
      return [amount, discount_comment].filter(Boolean).join(' ');
    },
  ],
};

/** How many characters of a long text are shown on each side of what differs in it. */
const AROUND = 40;

/** The part of a line's description in which it differs from another version. */
function differingPart(...versions: [line: Payload, other: Payload]): string {
  const [text, other] = versions.map((line) => String(line.service_description ?? ''));
  const most = Math.min(text.length, other.length);
  let head = 0;
  while (head < most && text[head] === other[head]) head++;
  let tail = 0;
  while (tail < most - head && text.at(-1 - tail) === other.at(-1 - tail)) tail++;
  const start = head > AROUND ? text.lastIndexOf(' ', head - AROUND) + 1 : 0;
  const end = tail > AROUND ? text.indexOf(' ', text.length - tail + AROUND) : -1;
  return `${start ? '… ' : ''}${text.slice(start, end < 0 ? undefined : end)}${end < 0 ? '' : ' …'}`;
}

/** The price of a line. A bundle costs what its lines cost. */
const priceOf = (line: Payload): unknown =>
  line.is_bundle ? sum(listIn(line.bundles_services), priceOf) : line.service_price;

/**
 * What differs in the lines of a bundle; undefined if nothing does that can be shown. An invoiced bundle counts as a whole, so that
 * its clash names no line.
 */
function textInside(mine: Payload, theirs: Payload, words: Words): ClashText | undefined {
  const [own, saved] = [mine, theirs].map((bundle) => listIn(bundle.bundles_services));
  const idOf = (line: Payload) => Number(line.id || line.tempId);
  const ids = new Set([...own, ...saved].map(idOf));
  const texts = [...ids].map((id) => {
    const [mine, theirs] = [own, saved].map((lines) => lines.find((line) => idOf(line) === id));
    const names = Object.keys({ ...mine, ...theirs });
    const members = names.filter((name) => !saysSame(mine?.[name], theirs?.[name]));
    return clashText({ key: '', list: 'bundles_services', members, mine, theirs }, words);
  });
  return texts.find((text) => text.mine !== text.theirs);
}

export function clashText({ list, members, mine, theirs }: Clash, words: Words): ClashText {
  const deleted = words.text('x.deletedMeanwhile');
  const say = (of: Say) => ({
    mine: mine ? of(mine, words) : deleted,
    theirs: theirs ? of(theirs, words) : deleted,
  });
  if (!list) {
    const [label, of] = members.flatMap((name) => [FIELDS[name] ?? []])[0] ?? [];
    const [name] = members;
    return of
      ? { name: words.text(label!), ...say(of) }
      : { name: words.text('x.change'), ...say((save) => String(save[name] ?? '')) };
  }
  const line = (theirs ?? mine)!;
  const name = String(line.estimate_service_ti_title || line.service_name || '');
  if (!mine || !theirs) {
    // the line may have been done or planned since the user or a colleague deleted it
    const states = ({ isDone, planned, service_status }: Payload) => [
      isDone && words.status(service_status),
      planned && `${words.text('f.scheduled')} ${words.date(planned)}`,
    ];
    const all: Say = (it) => [words.money(priceOf(it)), ...states(it)].filter(Boolean).join(', ');
    return { name, ...say(all) };
  }
  if (members.includes('service_description')) {
    const wording = (line: Payload, other: Payload) => differingPart(line, other) || deleted;
    const about = `${name}, ${words.text('e.description')}`;
    return { name: about, mine: wording(mine, theirs), theirs: wording(theirs, mine) };
  }
  const sayMember = members.map((member) => MEMBERS[member]).find(Boolean);
  if (sayMember) return { name, ...say(sayMember) };
  const differs = ([, of]: (typeof COSTS)[0]) => !saysSame(of(mine, words), of(theirs, words));
  const cost = COSTS.find(differs);
  const inside = cost ? undefined : textInside(mine, theirs, words);
  if (inside) return { ...inside, name: `${name}, ${inside.name}` };
  const [label, of] = cost ?? COSTS[0];
  return { name: [name, label && words.text(label)].filter(Boolean).join(', '), ...say(of) };
}
