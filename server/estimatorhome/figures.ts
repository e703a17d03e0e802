/** An estimator's sales figures: what was quoted and confirmed today and in other periods. */
import { clients } from '../clients/tables.ts';
import { addDays, mondayOf, today } from '../core/clock.ts';
import type { CallRequest, Domain } from '../core/domain.ts';
import type { Day } from '../core/records.ts';
import { estimateSums, sumOf } from '../estimates/sums.ts';
import { estimates, type StoredEstimate } from '../estimates/tables.ts';
import { estimateNo } from '../leads/project.ts';
import { leads } from '../leads/tables.ts';
import { estimateStatuses } from '../company/statuses.ts';
import type { Figures, SalesFigures } from './records.ts';

type Period = [first: Day, last: Day];

/**
 * Both ends of a period are inclusive, and the current week and month stop at the given day. Days
 * are texts like 2026-03-01, so the first eight characters plus 01 give the start of the month.
 * The day before that start lies in the previous month, whatever its length: here 2026-02-28,
 * which gives 2026-02-01 as the first day.
 */
export function periodsAround(day: Day) {
  const monday = mondayOf(day);
  const month = `${day.slice(0, 8)}01`;
  const lastMonth = addDays(month, -1);
  return {
    today: [day, day],
    this_week: [monday, day],
    last_week: [addDays(monday, -7), addDays(monday, -1)],
    this_month: [month, day],
    last_month: [`${lastMonth.slice(0, 8)}01`, lastMonth],
  } satisfies Record<string, Period>;
}

function figures({ store, user }: CallRequest): SalesFigures {
  const own = store.list(estimates).filter(({ estimator }) => estimator === user.id);
  const statuses = estimateStatuses(store);
  const sumFor = (estimate: StoredEstimate) => estimateSums(store, estimate).sum_for_services;
  // Compares texts. A creation time on the first day sorts after the bare day, but it would also
  // sort after the last day, so it is cut to ten characters there.
  const made = ([first, last]: Period) =>
    own.filter(({ created }) => first <= created && created.slice(0, 10) <= last);

  // The creation date picks the period, while the present status decides what is confirmed. An
  // estimate made last week and confirmed today therefore raises last week's figures. With no
  // estimates the rate is 0, as the length check avoids dividing by zero; one confirmed of three
  // gives 33.
  const figuresOf = (period: Period): Figures => {
    const all = made(period);
    const confirmed = all.filter(({ status }) => statuses.is(status, 'confirmed'));
    return {
      count: all.length,
      revenue: sumOf(all.map(sumFor)),
      revenue_confirmed: sumOf(confirmed.map(sumFor)),
      confirmation_rate: all.length && Math.round((100 * confirmed.length) / all.length),
    };
  };
  const periods = periodsAround(today());
  return {
    today: {
      ...figuresOf(periods.today),
      estimates: made(periods.today).map((estimate) => ({
        estimate_id: estimate.id,
        estimate_no: estimateNo(estimate.lead),
        client: store.need(clients, store.need(leads, estimate.lead).client).name,
        sum_for_services: sumFor(estimate),
        status: estimate.status,
      })),
    },
    this_week: figuresOf(periods.this_week),
    last_week: figuresOf(periods.last_week),
    this_month: figuresOf(periods.this_month),
    last_month: figuresOf(periods.last_month),
  };
}

export const figuresDomain: Domain = { calls: { 'GET /leads/stat': figures } };
