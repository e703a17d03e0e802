/** The contents of a project's documents, for PDFs and for the client portal. */
import { clients } from '../clients/tables.ts';
import { longDay } from '../core/clock.ts';
import { type Actor, existing, type Reader, text } from '../core/domain.ts';
import { idOf, isGiven, listOf, numberOf, objectOf } from '../core/fields.ts';
import type { Html, Path } from '../core/records.ts';
import type { Store } from '../core/store.ts';
import { contactOf, estimateNo } from '../leads/project.ts';
import { leads, type StoredLead } from '../leads/tables.ts';
import { fullAddress } from '../maps/places.ts';
import { pathOf } from '../media/files.ts';
import { isPrintable, type PdfLook } from '../media/pdf.ts';
import { plainText } from '../messaging/mail.ts';
import { company, moneyText } from '../company/company.ts';
import type { Brand } from '../company/records.ts';
import { tax, taxTitle } from '../company/taxes.ts';
import { type User, users } from '../signin/users.ts';
import { eventRow, workOf } from '../workorders/schedule.rows.ts';
import { events, type StoredEvent, type StoredWorkorder, teams } from '../workorders/tables.ts';
import { workorderRow } from '../workorders/workorders.rows.ts';
import { draftLines, storedLinesOf } from './drafts.ts';
import { estimateRow } from './estimates.rows.ts';
import { sentDiscount } from './estimates.save.ts';
import { invoiceRow } from '../clients/invoices/invoices.rows.ts';
import type { StoredInvoice } from '../clients/invoices/tables.ts';
import { allSentLines } from './lines.changes.ts';
import { priceOf } from './lines.rows.ts';
import type { Calculate, Line } from './records.ts';
import { calculate } from './sums.ts';
import { drafts, estimates, lineStatus, type StoredEstimate } from './tables.ts';

/** A project's document, whatever its kind. */
export interface Paper {
  title: string;
  lead: StoredLead;
  /**
   * The id of a brand. `brandOf` takes the company's first brand if none has this id.
   */
  brand: number;
  estimator: number | null;
  /** Labelled dates. A row without a value isn't shown. */
  dates: Row[];
  /**
   * Declined lines may be among them, as `lineBlocks` leaves them out when printing. A bundle
   * carries its own lines in `items`.
   */
  lines: Line[];
  /** The totals. Without them, the document shows no amounts. */
  sums?: Calculate;
  taxLabel: string;
  /**
   * May contain the markers that `withoutMarkers` removes. An empty text adds no block.
   */
  notes: Html;
  /** Paths of the pictures that the reader may see. */
  pictures: Path[];
  hasTerms?: boolean;
}

/**
 * `partsOf` drops a row whose value is undefined or empty, so callers can list rows
 * unconditionally.
 */
type Row = [label: string, value: string | undefined];
/**
 * A string is a paragraph of its own; a tuple is a labelled value, with an optional longer text
 * that belongs to it.
 */
type Block = string | [label: string, value: string, detail?: string] | { pictures: Path[] };

/**
 * Cuts a `DateTime` to its day first: "2031-05-07 08:30:00" goes to `longDay` as "2031-05-07".
 */
const dayOf = (time: string) => longDay(time.slice(0, 10));

const taxLabelOf = ({ tax, taxIncluded }: Pick<StoredEstimate, 'tax' | 'taxIncluded'>) =>
  taxIncluded ? `${taxTitle(tax)}, included` : taxTitle(tax);

/**
 * Gives what the papers of estimates, invoices and work orders share. The estimate's row is
 * returned too, because `invoiceRow` and `workorderRow` build on it. Throws if the lead is
 * missing.
 */
function paperOf(reader: Reader, estimate: StoredEstimate) {
  const { lead, brand, estimator } = estimate;
  const row = estimateRow(reader, estimate);
  const common = { brand, estimator, taxLabel: taxLabelOf(estimate) };
  return { row, common: { ...common, lead: reader.store.need(leads, lead) } };
}

export function estimatePaper(reader: Reader, estimate: StoredEstimate): Paper {
  const { row, common } = paperOf(reader, estimate);
  return {
    ...common,
    title: `Estimate ${row.estimate_no}`,
    dates: [['Date', dayOf(row.date_created)]],
    lines: row.estimates_service,
    sums: row.calculate,
    notes: row.estimate_portal_client_notes,
    pictures: row.estimate_pdf_files,
    hasTerms: true,
  };
}

/**
 * Brand, estimator and tax label come from the estimate to which the invoice belongs; lines, sums
 * and pictures are the invoice's own. Without `hasTerms`, no terms follow.
 */
export function invoicePaper(reader: Reader, invoice: StoredInvoice): Paper {
  const { row, common } = paperOf(reader, reader.store.need(estimates, invoice.estimate));
  const { invoice_no, date_created, due_date, services, calculate, invoice_pdf_files } = invoiceRow(
    reader,
    invoice,
    row,
  );
  return {
    ...common,
    title: `Invoice ${invoice_no}`,
    dates: [
      ['Date', dayOf(date_created)],
      ['Due on', dayOf(due_date)],
    ],
    lines: services,
    sums: calculate,
    notes: '',
    pictures: invoice_pdf_files,
  };
}

/**
 * The document of a work order for its crew, who may not be allowed to see amounts. With an event, it contains only the
 * work of that event.
 */
export function workorderPaper(
  reader: Reader & Actor,
  workorder: StoredWorkorder,
  event?: StoredEvent,
): Paper {
  const { store, user } = reader;
  const estimate = store.need(estimates, workorder.estimate);
  const { row, common } = paperOf(reader, estimate);
  const jobs = event ? [event] : store.list(events, { workorder: workorder.id });
  // With an event, only the leader of its team counts as leader. Without one, leading the team of
  // any event of this work order is enough; a work order without events has no leader.
  const isLeader = jobs.some(({ team }) => store.need(teams, team).leader === user.id);
  const { workorder_no, date_created, wo_pdf_files } = workorderRow(store, workorder, row);
  const { discount } = estimate;
  // a discount in money is for the whole project
  const share = discount.percent ? discount : { ...discount, amount: 0 };
  // An event's sums are computed from its own work. A discount of 10% still applies to that part,
  // but one of 100 in money goes in as 0, or the document of each event would take off the full
  // 100 again.
  const sums = event ? calculate(workOf(store, event), share, estimate) : row.calculate;
  // Without an event, the value of "Planned for" is undefined and the row disappears; with a start
  // of "2031-05-07 08:30:00", the time shown is "08:30". Undefined `sums` hide the line prices as
  // well as the totals. The picture paths arrive as JSON text, unlike those of the other papers.
  return {
    ...common,
    title: `Work order ${workorder_no}`,
    dates: [
      ['Date', dayOf(date_created)],
      ['Planned for', event && `${dayOf(event.start)}, ${event.start.slice(11, 16)}`],
    ],
    lines: event ? eventRow(reader, event).schedule_event_service : row.estimates_service,
    sums: seesAmounts(store, user, isLeader) ? sums : undefined,
    notes: row.estimate_crew_notes,
    pictures: JSON.parse(wo_pdf_files),
  };
}

function seesAmounts(store: Store, { estimator }: User, isLeader: boolean): boolean {
  const { show_workorder_pdf_amounts: who } = company(store);
  // The setting is a text: '2' shows amounts to everybody, '1' to estimators and the leader of the
  // crew, and any other value to nobody.
  return who === '2' || (who === '1' && (estimator || isLeader));
}

/** The document of a draft, with the prices that saving it would give. */
export function draftPaper(reader: Reader & Actor, lead: StoredLead, brand: number): Paper {
  const { store, user } = reader;
  const draft = existing(store.find(drafts, { lead: lead.id }), 'draft');
  const { fields } = draft;
  const client = store.need(clients, lead.client);
  // A tax entered in the draft wins, then that of the lead, of the client, and last the company's
  // default. `??` passes on only null or undefined.
  const terms = {
    taxIncluded: numberOf(fields.estimate_hst_disabled) === 2,
    tax: isGiven(fields.estimate_tax_value)
      ? tax(text(fields.estimate_tax_name), numberOf(fields.estimate_tax_value))
      : (lead.tax ?? client.tax ?? company(store).default_tax),
  };
  // Only an explicit `show_client: false` hides a photo; one without that field is shown.
  const photos = allSentLines(draft.lines)
    .flatMap((line) => listOf(line.serviceimages))
    .filter((photo) => objectOf(photo).show_client !== false);
  // The estimator is the user who asks, if they are one, or else that of the lead. For the brand,
  // 0 means none: the argument comes first, then the draft's field, then the client's brand.
  return {
    lead,
    title: `Estimate ${estimateNo(lead.id)}`,
    dates: [['Date', dayOf(draft.created)]],
    estimator: user.estimator ? user.id : lead.estimator,
    brand: brand || idOf(fields.estimate_brand_id) || client.brand,
    lines: draftLines(reader, draft),
    sums: calculate(storedLinesOf(draft), sentDiscount(fields.discount), terms),
    taxLabel: taxLabelOf(terms),
    notes: '',
    pictures: [...listOf(fields.estimate_pdf_files), ...photos].map(pathOf),
    hasTerms: true,
  };
}

/**
 * The `!` checks nothing at run time, so the company must have at least one brand. `lookOf` and
 * `partsOf` both choose the brand here, which keeps the letterhead and the terms in line.
 */
const brandOf = (store: Store, { brand }: Pick<Paper, 'brand'>): Brand => {
  const { brands } = company(store);
  return brands.find(({ b_id }) => b_id === brand) ?? brands[0]!;
};

/**
 * An empty `main_logo` falls back to the company's logo. Paper is Letter for Canada and the US, A4
 * elsewhere.
 */
export function lookOf(store: Store, paper: Pick<Paper, 'brand'>): PdfLook {
  const settings = company(store);
  const brand = brandOf(store, paper);
  return {
    heading: brand.b_name,
    contact: [
      `${brand.b_company_address}, ${brand.b_company_city}`,
      brand.contact.bc_email,
      brand.contact.bc_phone,
    ].join('\n'),
    logo: store.contents(brand.main_logo || settings.logo),
    size: ['CA', 'US'].includes(settings.country_code) ? 'LETTER' : 'A4',
  };
}

/** The content of a document, followed by its terms. */
export function partsOf(store: Store, paper: Paper): { title: string; blocks: Block[] }[] {
  const { lead, sums } = paper;
  const settings = company(store);
  const client = store.need(clients, lead.client);
  const contact = contactOf(store, lead);
  const estimator = store.get(users, paper.estimator ?? 0);
  // Without sums every amount becomes an empty text, so `lineBlocks` needs no check of its own for
  // readers who may not see prices.
  const money = (amount: number) => (sums ? moneyText(settings, amount) : '');
  const rows = (...all: Row[]): Block[] =>
    all.flatMap(([label, value]) => (value ? [[label, value]] : []));
  // A path can come in twice, for instance from a draft's own files and from one of its lines; the
  // set keeps the first. Pictures whose stored content can't be printed are left out.
  const pictures = [...new Set(paper.pictures)].filter((path) => isPrintable(store.contents(path)));

  const main = {
    title: paper.title,
    blocks: [
      ...rows(
        ['Client', client.name],
        ['Contact', [contact?.name, contact?.phone].filter(Boolean).join(', ')],
        ['Work address', fullAddress(lead.place)],
        ...paper.dates,
        ['Estimator', estimator && `${estimator.firstname} ${estimator.lastname}`],
      ),
      ...paper.lines.flatMap((line) => lineBlocks(line, money)),
      ...(sums ? rows(...sumRows(sums, paper.taxLabel, money)) : []),
      ...(paper.notes ? [withoutMarkers(paper.notes)] : []),
      ...(pictures.length ? [{ pictures }] : []),
    ],
  };
  // The terms are separate parts after the main one, chosen by the client's type.
  return [main, ...(paper.hasTerms ? termsOf(brandOf(store, paper), client.type) : [])];
}

/**
 * The subtotal is the amount before the discount: 300 taxable and 100 untaxed give 400. A discount
 * or payment of 0 yields an empty text, so its row is dropped, and the balance is shown only once
 * something has been paid.
 */
function sumRows(sums: Calculate, taxLabel: string, money: (amount: number) => string): Row[] {
  const { discount_total: discount, payments_total: paid } = sums;
  return [
    ['Subtotal', money(sums.sum_taxable + sums.sum_non_taxable)],
    ['Discount', discount ? `-${money(discount)}` : ''],
    [taxLabel, money(sums.total_tax)],
    ['Total', money(sums.total_with_tax)],
    ['Paid', paid ? money(paid) : ''],
    ['Balance due', paid ? money(sums.total_due) : ''],
  ];
}

function termsOf(brand: Brand, clientType: number): { title: string; blocks: Block[] }[] {
  // With terms by type, a client type that has no entry gets no terms; the general ones don't step
  // in.
  const terms = brand.b_estimate_terms_by_type
    ? brand.estimate_terms.find(({ client_type }) => client_type === clientType)?.terms
    : brand.b_estimate_ters;
  // Splits the HTML before `plainText` turns it into words. Each page with words becomes a part,
  // with one block per paragraph: "A<pagebreak>B" gives "Terms" and "Terms, continued".
  return (terms ?? '').split('<pagebreak>').flatMap((page, index) => {
    const words = plainText(page);
    const title = index ? 'Terms, continued' : 'Terms';
    return words ? [{ title, blocks: words.split(/\n+/) }] : [];
  });
}

/** Removes the markers of *bold*, ~italic~ and _underlined_ words, which documents print as normal text. */
const withoutMarkers = (text: string) =>
  plainText(text).replace(/(?<!\w)([*~_])(\S|\S.*?\S)\1(?!\w)/g, '$2');

/** Prints a line. A bundle shows its own lines only if that is set. Declined lines are left out. */
function lineBlocks(line: Line, money: (amount: number) => string): Block[] {
  // Returning here for a declined bundle leaves out its contents too.
  if (line.service_status === lineStatus.declined) return [];
  // A quantity of 3 puts "3 × " before the name; a single one shows no count.
  const count = line.quantity === 1 ? '' : `${line.quantity} × `;
  const name = line.estimate_service_ti_title || line.service_name;
  // A bundle's price is worked out from its lines, not read from its own `service_price`.
  const block: Block = [
    count + name,
    money(line.items ? priceOf(line.items) : line.service_price),
    withoutMarkers(line.service_description),
  ];
  const contents = line.is_view_in_pdf ? (line.items ?? []) : [];
  // The lines of a bundle follow it as blocks on the same level, with their own prices. These are
  // already in the bundle's price, so the printed amounts can add up to more than the subtotal.
  return [block, ...contents.flatMap((one) => lineBlocks(one, money))];
}
