/** Calls for invoices: the list, changes of dates and statuses, and new invoices for some of a project's lines. */
import { forFieldWorkers } from '../../core/access.ts';
import {
  type CallRequest,
  type Domain,
  existing,
  reading,
  Refusal,
  Reply,
  text,
} from '../../core/domain.ts';
import {
  dayOf,
  idOf,
  idsOf,
  isGiven,
  isOn,
  listOf,
  numberOf,
  objectOf,
} from '../../core/fields.ts';
import type { Day } from '../../core/records.ts';
import {
  anyOf,
  searchedText,
  inDays,
  isListedFor,
  narrow,
  paged,
  saying,
} from '../../core/listing.ts';
import { leadTexts } from '../../leads/leads.ts';
import { invoiceNo } from '../../leads/project.ts';
import { removeInvoice } from '../../leads/removal.ts';
import { leads } from '../../leads/tables.ts';
import { noteOnProject } from '../../messaging/notes.ts';
import { realId } from '../../offline/temporary-ids.ts';
import { isBookClosed } from '../../company/company.ts';
import { tagsNamed } from '../../company/tags.ts';
import { workorders } from '../../workorders/tables.ts';
import { cents, freeDiscount, invoiceSums, sumOf } from '../../estimates/sums.ts';
import { estimates, lines, type StoredLine } from '../../estimates/tables.ts';
import { addInvoice, billableLines, setInvoiceStatus } from './invoices.changes.ts';
import { wholeInvoice } from './invoices.nesting.ts';
import { shownStatus } from './invoices.rows.ts';
import { invoices, type StoredInvoice } from './tables.ts';

/**
 * Lists the invoices that the user may see and that pass the filters. `narrow` takes one condition
 * per filter, with undefined for those that don't apply. Estimates and leads are reached through
 * small functions, so that a condition fetches them only when it runs.
 */
function list(request: CallRequest) {
  const { store, user, body } = request;
  const filters = objectOf(body.filters);
  // looked up only for the filters that are set, as there may be thousands of invoices
  const estimateOf = ({ estimate }: StoredInvoice) => store.need(estimates, estimate);
  const leadOf = (invoice: StoredInvoice) => store.need(leads, estimateOf(invoice).lead);
  // Asking with no estimator tells whether the user sees the invoices of everybody. If so, the
  // check of each invoice's estimator, which would need its estimate, is left out.
  const seesAll = isListedFor(user, null);
  const taxes = listOf(filters.projects_taxes).map(objectOf);

  const found = narrow(store.list(invoices), [
    inDays(filters.date_from, filters.date_to, ({ created }) => created),
    seesAll ? undefined : (invoice) => isListedFor(user, estimateOf(invoice).estimator),
    anyOf(idsOf(filters.estimator_id), (invoice) => estimateOf(invoice).estimator ?? 0),
    anyOf(idsOf(filters.brands), (invoice) => estimateOf(invoice).brand),
    anyOf(
      taxes.map((tax) => `${text(tax.lead_tax_name)} ${numberOf(tax.lead_tax_value)}`),
      (invoice) => {
        // Must be put together exactly like the text of the sent taxes above, such as "GST 5", or
        // nothing would match.
        const { name, value } = estimateOf(invoice).tax;
        return `${name} ${value}`;
      },
    ),
    anyOf(
      [...idsOf(filters.tags), ...tagsNamed(store, filters.lead_tag_names)],
      (invoice) => leadOf(invoice).tags,
    ),
    anyOf(idsOf(filters.statuses_ids), (invoice) => shownStatus(store, invoice)),
    isOn(filters.overpaid)
      ? (invoice) => invoiceSums(store, invoice, estimateOf(invoice)).total_due < 0
      : undefined,
    saying(filters.search, (invoice) => {
      // The invoice number is built from lead and part rather than stored, so it has to be added
      // to the lead's texts to be found.
      const lead = leadOf(invoice);
      return searchedText(invoiceNo(lead.id, invoice.part), ...leadTexts(store, lead));
    }),
  ]);
  // Related records are nested only after the page is cut out, so the costly `wholeInvoice` runs
  // for one page and not for all that was found.
  return paged(request, found, (page) => page.map((invoice) => wholeInvoice(request, invoice)));
}

/** Invoices some lines of a work order. A percentage discount is applied automatically. */
function create(request: CallRequest): Reply {
  const { store, body } = request;
  // Refusals here have HTTP status 200; the client learns the reason from the message in the body.
  const no = (message: string) => new Refusal(200, message);
  if (!isGiven(body.workorder_id)) throw no('Confirm the estimate before you invoice it');
  if (!isGiven(body.items)) throw no('Choose at least one line');
  const workorder = existing(store.get(workorders, idOf(body.workorder_id)), 'work order', 200);
  const estimate = store.need(estimates, workorder.estimate);

  // Only lines of this work order's estimate are candidates, so the id of a line from another
  // project is refused below.
  const open = billableLines(store, estimate.id);
  // A set, because a line can be meant twice: by its own id and by that of its bundle. A double
  // entry would count its price twice and upset the comparison of lengths by which `addInvoice`
  // recognizes an invoice for the whole project.
  const chosen = new Set<StoredLine>();
  for (const id of listOf(body.items).map(idOf)) {
    // The id of a bundle stands for those of its lines that are still open. If one of three is
    // invoiced and one declined, only the third is taken.
    const meant = open.filter((line) => line.id === id || line.bundle === id);
    if (!meant.length) {
      // Looks among all lines just to word the refusal. An unknown id gives an empty name and
      // counts as not to be invoiced.
      const { name = '', invoice } = store.get(lines, id) ?? {};
      throw no(`The line "${name}" is ${invoice ? 'invoiced already' : 'not one to be invoiced'}`);
    }
    for (const line of meant) chosen.add(line);
  }

  // A percentage needs no amount here, since `addInvoice` copies it from the estimate; a sent
  // discount is ignored then.
  const discount = estimate.discount.percent ? 0 : cents(numberOf(body.discount));
  // Invoices share the fixed discount: with 50 in total and 20 used by an earlier invoice, 30 is
  // the most that this one can take.
  if (discount < 0 || discount > freeDiscount(store, estimate)) {
    throw no('The discount is more than what is left of it');
  }
  // Keeps the sum of the lines less the discount from falling below zero: a line of 30 takes a
  // discount of 30, but not of 31.
  if (discount > sumOf([...chosen].map(({ price }) => price))) {
    throw no('The discount is more than the sum of the lines');
  }
  // Everything is checked before this call, as it changes the lines and the bundles and uses up
  // deposits. It returns the invoice after that, so the reply shows it as paid if deposits covered
  // it.
  const invoice = addInvoice(request, estimate, [...chosen], discount);
  return new Reply({ status: true, invoice: wholeInvoice(request, invoice) });
}

function noteOnInvoice(request: CallRequest, { id, estimate, part }: StoredInvoice, words: string) {
  const lead = request.store.need(leads, request.store.need(estimates, estimate).lead);
  const subject = { type: 'Invoice', id } as const;
  noteOnProject(request, lead, `Invoice ${invoiceNo(lead.id, part)} ${words}`, subject);
}

function saveDates(request: CallRequest): void {
  const { store, body } = request;
  const invoice = existing(store.get(invoices, realId(request, 'invoice', body.id)), 'invoice');
  // A date that wasn't sent stays as it was, so either one can be changed alone. One that was sent
  // but isn't a real day, like 31 February, is refused instead of being ignored.
  const sentDay = (sent: unknown, before: Day) => {
    const day = isGiven(sent) ? dayOf(sent) : before;
    if (!day) throw new Refusal(400, 'This date cannot be read');
    return day;
  };
  const day = sentDay(body.date_created, invoice.created.slice(0, 10));
  const due = sentDay(body.due_date, invoice.due);
  if (due < day) throw new Refusal(400, 'An invoice cannot be due before its date');
  // Both the new and the old date are checked, so an invoice can move neither into a closed period
  // nor out of one.
  if (isBookClosed(store, day) || isBookClosed(store, invoice.created)) {
    throw new Refusal(409, 'This date lies in a financial period that is closed');
  }
  // `created` is a day with a time. Only its first ten characters are replaced, so the time of day
  // is kept.
  store.change(invoices, invoice.id, { created: day + invoice.created.slice(10), due });
  noteOnInvoice(request, invoice, `is of ${day} and due on ${due} now`);
}

function updateStatus(request: CallRequest): void {
  const { store, body } = request;
  const invoice = store.get(invoices, realId(request, 'invoice', body.id));
  // The rules for statuses are in `setInvoiceStatus`, including that a paid status needs payments.
  // Its refusals have status 200 by default, the same as for a missing invoice here.
  setInvoiceStatus(request, existing(invoice, 'invoice', 200), idOf(body.status_id));
}

export const invoicesDomain: Domain = {
  calls: {
    'POST /invoices/get/:page': reading(list),

    'GET /invoices/fetch/:invoice_id': forFieldWorkers((request) => {
      const invoice = request.store.get(invoices, idOf(request.params.invoice_id));
      return wholeInvoice(request, existing(invoice, 'invoice', 200));
    }),

    'POST /workorder/create_invoice': forFieldWorkers(create),
    'POST /invoices/saveDate': saveDates,
    'POST /invoices/update_status': forFieldWorkers(updateStatus),

    'POST /invoices/delete': (request) => {
      const { store, body } = request;
      const invoice = store.get(invoices, realId(request, 'invoice', body.id));
      // A missing invoice isn't an error, so deleting the same one again is answered with "ok"
      // too.
      if (invoice) removeInvoice(request, invoice);
      return new Reply({ status: 'ok' });
    },
  },
};
