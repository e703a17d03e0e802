/** The estimates that a new company starts with, with their work orders and invoices. */
import { addDays, at, daysSince, today } from '../core/clock.ts';
import type { Actor, Body } from '../core/domain.ts';
import type { Store } from '../core/store.ts';
import { addManyLeads } from '../leads/leads.seed.ts';
import type { StoredClient } from '../clients/tables.ts';
import { leads, type StoredLead } from '../leads/tables.ts';
import { showFile } from '../media/files.ts';
import { acting, addPhoto, daysAgo, itemNamed, olivia, png } from '../seeding.ts';
import { drawnScheme, schemeOfWeb } from './scheme.seed.ts';
import { catalogueItem, crewTypes, type Item, items } from '../company/catalogue.ts';
import { invoiceStatuses, leadStatuses } from '../company/statuses.ts';
import { workorders } from '../workorders/tables.ts';
import { setWorkorderStatus, workorderFor } from '../workorders/workorders.changes.ts';
import { setEstimateStatus, signEstimate } from './estimates.changes.ts';
import { type Goal, saveEstimate } from './estimates.save.ts';
import { addInvoice, billableLines } from '../clients/invoices/invoices.changes.ts';
import { seedDeposit, seedPayments } from '../clients/payments/payments.seed.ts';
import { invoices } from '../clients/invoices/tables.ts';
import { cents, freeDiscount, sumOf } from './sums.ts';
import { estimates, lines } from './tables.ts';

const confirmed = 6;
/**
 * Besides its place in `fates`, this number lets `seedEstimates` tell finished work from work that
 * is still to come.
 */
const finished = 5;

/** Statuses of an estimate and its work order, by the letter in `history`. */
const fates: Record<string, [estimate: number, workorder?: number]> = {
  n: [1],
  s: [2],
  u: [3],
  d: [4],
  o: [5],
  P: [confirmed, 1],
  W: [confirmed, 2],
  H: [confirmed, 3],
  M: [confirmed, 4],
  F: [confirmed, finished],
};
/** A letter from `fates` for each estimate, the oldest first. */
const history = 'FFFdFFdFFFdFFFWoWWdWHWWMuWPWdWouWMsWPusWsnsnnn';

/** A line as the editor sends it. Items without a list price are priced by their hours and crews. */
export function lineOf(store: Store, item: Item, more: Body = {}, quantity = 1): Body {
  const { service_name, service_description, crews, addons } = catalogueItem(store, item);
  const common = { service_id: item.id, service_name, service_description, is_view_in_pdf: true };
  if (item.kind === 'bundle') {
    // The contents go through the same function, each with its own quantity. `more` is handed to
    // them and not to the bundle line, so a suggested date ends up on the lines inside.
    const contents = item.contents.map(({ id, quantity }) =>
      lineOf(store, store.need(items, id), more, quantity),
    );
    // `service_price` already includes the quantity: contents of 2 at 50 and 1 at 30 make a bundle
    // of 130.
    const price = sumOf(contents.map((line) => Number(line.service_price)));
    return { ...common, is_bundle: true, cost: price, service_price: price, items: contents };
  }

  // A service without hours counts as 3 hours; a product has none, and the zero then carries
  // through travel, wages and man-hours below.
  const hours = item.kind === 'service' ? item.hours || 3 : 0;
  const hoursWithWay = hours && hours + 0.5;
  const manHours = hoursWithWay * crews.length;
  const wages = sumOf(item.crews.map((id) => store.need(crewTypes, id).crew_rate * hoursWithWay));
  const companyCost = cents(wages + 12 * manHours + sumOf(addons.map(({ cost }) => cost)));
  // A missing or zero list price gives way to the cost plus markup, rounded to a multiple of 5. A
  // cost of 203 with a markup of 40 gives 203 * 140 / 500 = 56.84, rounded to 57, so 285.
  const price = item.price || Math.round((companyCost * (100 + item.markup)) / 500) * 5;
  // `more` is spread last and so wins over what is worked out here. `mhr_old` stays 0 for a line
  // without man-hours instead of dividing by zero.
  return {
    ...common,
    is_product: item.kind === 'product',
    quantity,
    quantity_old: quantity,
    quantity_addons: 1,
    cost: price,
    service_price: price * quantity,
    non_taxable: item.nonTaxable,
    accounting_code: item.account,
    estimate_service_class_id: item.class,
    service_time: hours,
    service_travel_time: hours && 0.5,
    hrs: hoursWithWay,
    service_markup_rate: item.markup,
    service_overhead_rate: hours && 12,
    manHrs: manHours,
    mhr_old: manHours && cents(price / manHours),
    company_cost: companyCost,
    crews,
    addons,
    equipments: item.equipment.map(({ vehicle, trailer, tools }) => ({
      equipment_item_id: vehicle?.id,
      equipment_item_option: vehicle?.option,
      equipment_attach_id: trailer?.id,
      equipment_attach_option: trailer?.option,
      equipment_tools_option: tools,
    })),
    ...more,
  };
}

/** Number of lines that were completed and invoiced separately before the rest, by the index of the estimate. */
const invoicedAhead: Record<number, number> = {
  1: 1,
  2: 2,
  4: 1,
  5: 2,
  7: 1,
  8: 1,
  9: 1,
  11: 1,
  13: 1,
  14: 1,
  16: 1,
  21: 1,
};

/**
 * Age in days of the latest estimates, by index, independent of their leads. The first of these is always from last
 * month.
 */
const lateDays = (): Record<number, number> => ({
  41: Math.max(28, Number(today().slice(8))),
  42: 25,
  43: 7,
  44: 0,
  45: 0,
});

/** Additional fields of some saves, by the index of the estimate. */
function extras(store: Store): Record<number, Body & { lines?: Body[] }> {
  const line = (name: string, more: Body) => lineOf(store, itemNamed(store, name), more);
  // The second argument decides how the amount is read: 1 makes it a percentage, 0 makes it money.
  const discount = (discount_amount: number, discount_percents: number, comment: string) => ({
    discount: { discount_amount, discount_percents, discount_comment: comment },
  });
  // The keys are positions in `history`, so a letter inserted there shifts these fields, and the
  // other tables by index, to different estimates. `lines` is split off before the save and
  // appended to what the lead asked for; the rest goes into the body as it is.
  return {
    1: discount(10, 1, 'Repeat client'),
    9: discount(150, 0, 'Neighbour has work done the same day'),
    11: { estimate_hst_disabled: 2 },
    14: { estimate_crew_notes: 'The lane is soft after rain: bring the mats.' },
    16: {
      estimate_crew_notes: 'Leave the chips on the vegetable bed.',
      estimate_office_notes: 'Wants a call the evening before.',
      estimate_portal_client_notes: '<p>Please move the car before 8 on the day.</p>',
      ...discount(100, 0, 'Winter price'),
    },
    19: {
      lines: [
        line('Brush clearing', {
          expenses: [{ ese_title: 'Dump fee', ese_price: 45 }],
          areas: [{ area_measure: 'sq.f', area_size: 600, cost: 0.4, price: 240, points: [] }],
        }),
      ],
    },
    38: discount(5, 1, 'Senior'),
    40: { presave_scheme: schemeOfWeb() },
    42: {
      lines: [
        line('Deep root feeding', { optional: '1' }),
        line('Firewood', { optional: '1', service_status: 1 }),
      ],
    },
    43: { presave_scheme: drawnScheme() },
  };
}

/**
 * Kept for the life of the module, so seeding another store in the same process doesn't draw the
 * picture again.
 */
let signature: string | undefined;

function drawSignature(): string {
  // The ink is a band of less than 4 pixels to either side of a sine wave around y = 40. Its swing
  // shrinks from about 28 pixels at the left to about 6 at the right.
  const isInk = (x: number, y: number) =>
    x > 20 && x < 220 && Math.abs(y - 40 - Math.sin(x / 7) * (30 - x / 9)) < 4;
  const picture = png(240, 80, (x, y) => (isInk(x, y) ? [30, 40, 90] : [255, 255, 255]));
  return `data:image/png;base64,${picture.toString('base64')}`;
}

/**
 * Needs a saved estimate with at least one line, because the first photo hangs on the first line
 * found in the store.
 */
function addPhotos(actor: Actor, estimate: number, client: number): void {
  const { store } = actor;
  const [line] = store.list(lines, { estimate });
  addPhoto(actor, { kind: 'line', id: line!.id }, client, 'where to cut');
  addPhoto(actor, { kind: 'estimate', id: estimate }, client, 'from the street');
  showFile(store, addPhoto(actor, { kind: 'estimate', id: estimate }, client, 'access'), false);
}

/**
 * Takes each estimate through its life in order: save, status, work order, deposit, separate
 * invoices, work status, payments. Later steps read what earlier ones stored, so they can't be
 * swapped freely.
 */
export function seedEstimates(store: Store): void {
  const statuses = leadStatuses(store);
  // Estimates and leads are paired by position. There must be at least as many leads here as
  // letters in `history`, or the lookup below yields undefined and seeding fails.
  const open = store.list(leads).filter(({ status }) => !statuses.is(status, 'declined'));
  const special = extras(store);
  const late = lateDays();

  [...history].forEach((letter, index) => {
    const lead: StoredLead = open[index]!;
    const [status, workStatus] = fates[letter]!;
    const actor = acting(store, lead.estimator ?? olivia);
    const age = daysSince(lead.created);
    const { lines: added = [], ...fields } = special[index] ?? {};
    const isToCome = workStatus && workStatus !== finished;
    // Work still to come gets a date that moves with the index: estimate 14 is suggested for 2
    // days from today, estimate 39 for 27 days from today.
    const when = isToCome ? { suggest_schedule_date: addDays(today(), index - 12) } : {};
    const asked = lead.items.map((id) => lineOf(store, store.need(items, id), when));

    // Saved as if three days after its lead came in, unless `lateDays` sets the age.
    const id = at(daysAgo(late[index] ?? age - 3, index), () => {
      const body = { lead_id: lead.id, estimates_service: [...asked, ...added], ...fields };
      const id = saveEstimate(actor, body, 'estimate').estimate_id!;
      if ([1, 16, 42].includes(index)) addPhotos(actor, id, lead.client);
      return id;
    });
    // Read anew for each step, since the steps between change the stored record.
    const estimate = () => store.need(estimates, id);
    if ([0, 29].includes(index)) store.change(estimates, id, { certifiedJob: 1 });

    at(daysAgo(age - 7, index), () => {
      // The signature goes in before the status is set, and both happen at the same seeded time.
      if (index === 16) signEstimate(actor, estimate(), (signature ??= drawSignature()));
      setEstimateStatus(actor, estimate(), status, 1 + (index % 3));
    });
    if (!workStatus) return;
    const workorder = workorderFor(actor, estimate());
    if ([17, 29].includes(index)) {
      store.change(workorders, workorder.id, { needsStartForm: true, needsFinishForm: true });
    }

    // Older estimates were finished longer ago: 75 days for index 0, 9 for index 11, and never
    // less than 2.
    const doneAgo = Math.max(2, 75 - index * 6);
    seedDeposit(actor, estimate(), index);
    const ahead = invoicedAhead[index] ?? 0;
    // Counts down so that the oldest invoice is made first. Estimate 2 has two: with `doneAgo` at
    // 63 they fall 79 and 71 days back, ahead of the rest.
    for (let part = ahead; part > 0; part--) {
      const first = billableLines(store, id).slice(0, 1);
      // Takes at most 50 of the discount that is still free, which leaves the remainder of a
      // larger one, such as the 150 of estimate 9, for later invoices.
      const discount = Math.min(50, freeDiscount(store, estimate()));
      at(daysAgo(doneAgo + part * 8, index), () => addInvoice(actor, estimate(), first, discount));
    }
    // Comes after the separate invoices, so that finishing the work finds just the lines that they
    // left over.
    at(daysAgo(isToCome ? age - 8 : doneAgo, index), () =>
      setWorkorderStatus(actor, workorder, workStatus),
    );
    seedPayments(actor, estimate(), index);
    // Looks for invoices still in the default status, once payments are in; one that already has
    // another status is left as it is.
    const isNew = { estimate: id, status: invoiceStatuses(store).first('default') };
    for (const { id, created } of store.list(invoices, isNew)) {
      if (daysSince(created) > 5) store.change(invoices, id, { status: 2 }); // sent
    }
  });
}

/** Adds estimates, each for a new lead, for one client or for all. With the goal "workorder", they are confirmed. */
export function addManyEstimates(
  store: Store,
  count: number,
  goal: Goal = 'estimate',
  client?: StoredClient,
): void {
  // The new leads are expected at the end of the list, where the loop picks up the last `count` of
  // them.
  addManyLeads(store, count, client);
  for (const { id, items: asked, created, estimator } of store.list(leads).slice(-count)) {
    const estimates_service = asked.map((item) => lineOf(store, store.need(items, item)));
    const actor = acting(store, estimator ?? olivia);
    // The estimate gets the same time as its lead.
    at(created, () => saveEstimate(actor, { lead_id: id, estimates_service }, goal));
  }
}
