// The editor's sums and the server's are two programs: a cent between them, and the client signs another amount than was shown.
// eslint-disable-next-line no-restricted-imports, quorvin/floors
import { addUp, cents } from '../../../../server/estimates/calculate';
import {
  afterDiscount,
  type BilledEstimate,
  leastDiscount,
  sumOfLines,
} from '../../clients/invoices/partial-invoice/invoice-sums';
import type { ServiceModel } from '../../company/models/service.model';
import { setBundleQuantity } from '../lines/bundle';
import { isOpenLine, lineStates } from '../lines/line-states';
import { countedLines, savedSums } from '../saving/saved-sums';
import type { WorkingEstimate } from '../working-estimate.model';
import { priceLine, type Rates } from './line-price';
import { sumEstimate } from './totals';

/** A random number generator (Mulberry32) that gives the same numbers in each run. */
function dice(seed: number) {
  // `seed` is the whole state and each draw moves it on, so a draw that is added, dropped or
  // reordered gives other estimates for the same seeds.
  const next = () => {
    seed = (seed + 0x6d2b79f5) | 0;
    let bits = Math.imul(seed ^ (seed >>> 15), 1 | seed);
    bits = (bits + Math.imul(bits ^ (bits >>> 7), 61 | bits)) ^ bits;
    // `>>> 0` makes the bits unsigned, which keeps the result at 0 or above and below 1. So
    // `oneOf` can't reach past its last value.
    return ((bits ^ (bits >>> 14)) >>> 0) / 2 ** 32;
  };
  return {
    chance: (share: number) => next() < share,
    /** A random whole number from 0 up to and including `most`. */
    upTo: (most: number) => Math.floor(next() * (most + 1)),
    oneOf: <T>(...values: T[]): T => values[Math.floor(next() * values.length)],
  };
}

type Dice = ReturnType<typeof dice>;
const noRates: Rates = { overheadRate: () => 0, crew: () => undefined, tools: () => ({}) };

/** A random amount, half of the time a round price, else one with cents. */
const amountIn = ({ chance, upTo }: Dice, most: number) =>
  chance(0.5) ? upTo(most / 5) * 5 : upTo(most * 100) / 100;

function randomLine(one: Dice): ServiceModel {
  const type = one.oneOf('service', 'product');
  const price = amountIn(one, 900);
  const state = one.oneOf(...Object.values(lineStates));
  // Spreading `false` adds nothing, so about seven in ten lines get no state. The quantity of a
  // product runs from 0 to 10 in quarters: a 7 from `upTo(40)` gives 1.75.
  const line = {
    ...{ type, nonTaxable: one.chance(0.3), ...(one.chance(0.3) && state.fields) },
    ...(type === 'service' ? { price, quantity: 1 } : { cost: price, quantity: one.upTo(40) / 4 }),
  } as ServiceModel;
  // Until here a product has a cost but no price, and `onServer` reads `price`.
  priceLine(line, noRates);
  return line;
}

function randomBundle(one: Dice): ServiceModel {
  const items = Array.from({ length: 1 + one.upTo(3) }, () => randomLine(one));
  const state = one.chance(0.2) ? lineStates.optUnselected : lineStates.optMandatory;
  const bundle = { type: 'bundle', quantity: 1, items, ...state.fields } as ServiceModel;
  // Up to three rounds change the quantity, sometimes add a line, and price the lines again, so
  // that bundles are also compared after edits and not just as first built.
  for (let changes = one.upTo(3); changes; changes--) {
    setBundleQuantity(bundle, 1 + one.upTo(6));
    if (one.chance(0.3)) items.push(randomLine(one));
    items.forEach((line) => priceLine(line, noRates));
  }
  priceLine(bundle, noRates);
  return bundle;
}

function randomEstimate(one: Dice): WorkingEstimate {
  const items = Array.from({ length: 1 + one.upTo(5) }, () =>
    one.chance(0.25) ? randomBundle(one) : randomLine(one),
  );
  // Drawn once for the estimate and its invoices, so that their discounts are of the same kind and
  // can be added up in `used`.
  const isPercent = one.chance(0.5);
  const invoices = Array.from({ length: one.chance(0.4) ? 1 + one.upTo(2) : 0 }, (_, place) => ({
    _id: 50001 + place,
    discount: { amount: one.oneOf(0, amountIn(one, 50)), isPercent },
  }));
  for (const line of countedLines(items))
    if (invoices.length && one.chance(0.6)) line.invoiceId = one.oneOf(...invoices)._id;
  const used = invoices.reduce((sum, { discount }) => sum + discount.amount, 0);
  const percent = one.oneOf(0, 5, 10, 12.5, 33.33, 100);
  // A discount in money covers at least what the invoices have taken. With 20 and 5 taken and 100
  // drawn, it is 125, which leaves 100 for the lines not yet invoiced.
  const amount = isPercent ? percent : used + one.oneOf(0, amountIn(one, 300));
  return {
    ...{ items, invoices, discount: { amount, isPercent, comment: '', total: 0 } },
    tax: { name: '', title: '', value: one.oneOf(0, 5, 13, 8.875), isInclude: one.chance(0.3) },
    calculation: {},
  } as unknown as WorkingEstimate;
}

/** The estimate in the form that the server's sums take. `hasAll`: as if the client had chosen whatever is optional. */
function onServer({ items, discount, tax, invoices = [] }: WorkingEstimate, hasAll: boolean) {
  const { amount, isPercent } = discount;
  const percent = isPercent === true;
  // A bundle is replaced by its lines. If the bundle itself has status 1, each of its lines gets
  // that status, as the bundle is no longer there to carry it.
  const lines = items.flatMap(
    (item) =>
      (item.items ?? [item]).map((line) => ({
        ...({ kind: 'service', price: cents(line.price!), nonTaxable: !!line.nonTaxable } as const),
        status: !hasAll && [item, line].some(({ statusId }) => statusId === 1) ? 1 : 0,
        invoice: line.invoiceId ?? null,
      })) as Parameters<typeof addUp>[1],
  );
  // With a percentage, an invoice has the rate of the estimate and `taken` is ignored; in money,
  // it has its own amount.
  const taking = (id: number, taken: number) => ({
    id,
    discount: { amount: percent ? amount : taken, percent, comment: '' },
  });
  const billed = invoices.map(({ _id, discount }) => taking(_id, discount!.amount));
  const terms = {
    tax: { name: '', rate: 1 + tax.value / 100, value: tax.value },
    taxIncluded: tax.isInclude,
    discount: { amount, percent, comment: '' },
  };
  return { terms, lines, billed, taking };
}

it('the editor and the copy of a save that waits have the sums of the server, to the cent', () => {
  const differing: unknown[] = [];
  // A failure lists the seed, from which `dice` builds the same estimate again.
  for (let seed = 1; seed <= 4000; seed++) {
    const estimate = randomEstimate(dice(seed));
    // Comes before `sumEstimate`, which writes its totals into the same estimate.
    const { calculation, discountTotal, taxTotal } = savedSums(estimate);
    sumEstimate(estimate);
    // Compares without tolerance and by place, so `shown` has to be in the order of `own`:
    // discount, tax, total.
    const compare = (shown: number[], hasAll: boolean) => {
      const { terms, lines, billed } = onServer(estimate, hasAll);
      const server = addUp(terms, lines, billed, []).whole;
      const own = [server.discount_total, server.total_tax, server.total_with_tax];
      if (shown.some((amount, place) => amount !== own[place]))
        differing.push({ seed, hasAll, shown, own });
    };
    // `savedSums` leaves declined lines out, so the server's lines keep their status here.
    compare([discountTotal, taxTotal, calculation.total], false);
    const { discount, tax } = estimate;
    // `sumEstimate` counts every line, so the server has to count them all too.
    compare([discount.total, tax.total!, estimate.calculation.totalDue], true);
  }
  expect(differing).toEqual([]);
});

it('an invoice over some of the lines comes to what was shown, and the project to no more than was agreed', () => {
  const differing: unknown[] = [];
  for (let seed = 1; seed <= 4000; seed++) {
    // The generator is kept, as the choice of lines below goes on drawing from it.
    const one = dice(seed);
    const estimate = randomEstimate(one);
    const { terms, lines, billed, taking } = onServer(estimate, false);
    const { open, whole } = addUp(terms, lines, billed, []);
    const discount = { ...estimate.discount, free: open.discount_total };
    // Has the order of `lines`, so that a place in one is the same line in the other.
    const items = lines.map(({ price, nonTaxable, status, invoice }) => ({
      ...{ price, nonTaxable, statusId: status, invoiceId: invoice ?? undefined },
    })) as ServiceModel[];
    const chosen = items.filter((line) => isOpenLine(line) && one.chance(0.5));
    const taken = leastDiscount({ items, discount, tax: estimate.tax } as BilledEstimate, chosen);
    const shown = afterDiscount(sumOfLines(chosen), discount, taken);

    // `includes` compares objects, not contents: two lines with equal prices stay distinct.
    const invoiced = lines.map((line, place) =>
      chosen.includes(items[place]) ? { ...line, invoice: 1 } : line,
    );
    // The new invoice has the id 1, which can't meet those of `randomEstimate`, as they start at
    // 50001.
    const after = addUp(terms, invoiced, [...billed, taking(1, taken)], []);
    const invoice = after.invoices.get(1)!.sum_for_services;
    // each invoice is rounded by itself
    const above = cents(after.whole.total_with_tax - whole.total_with_tax);
    // The invoice must match exactly. The project's total may rise by up to 0.02 through rounding,
    // and a lower total passes.
    if (shown !== invoice || above > 0.02) differing.push({ seed, shown, invoice, above });
  }
  expect(differing).toEqual([]);
});
