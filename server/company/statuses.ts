/** Finds statuses by their meaning. The company names them as it likes, and their flags say what they mean. */
import type { Store } from '../core/store.ts';
import { company } from './company.ts';

/**
 * `means` holds the meanings whose flag is on, so one status can have several or none.
 */
interface Status<Meaning> {
  id: number;
  name: string;
  means: Meaning[];
}

class Statuses<Meaning extends string> {
  readonly #all: Status<Meaning>[];

  constructor(all: [id: number, name: string, flags: Record<Meaning, string | number>][]) {
    // The records mix numeric flags with text flags, and the text "0" would count as true by
    // itself; `Number` turns it into 0. So { default: '1', confirmed: '0', sent: '1' } becomes
    // ['default', 'sent'].
    this.#all = all.map(([id, name, flags]) => ({
      id,
      name,
      means: (Object.keys(flags) as Meaning[]).filter((meaning) => Number(flags[meaning])),
    }));
  }

  has(id: number): boolean {
    return this.#all.some((status) => status.id === id);
  }

  /**
   * An unknown id gives "" here and false in `is`, so neither tells a missing status from one
   * without a name or that meaning.
   */
  nameOf(id: number): string {
    return this.#all.find((status) => status.id === id)?.name ?? '';
  }

  is(id: number, meaning: Meaning): boolean {
    return this.#all.some((status) => status.id === id && status.means.includes(meaning));
  }

  /**
   * Several statuses may share a meaning; the order of the configuration decides which one is
   * taken. If there is none, the plain `Error` isn't a `Refusal`, so `refusalOf` logs it and
   * answers with 500.
   */
  first(meaning: Meaning): number {
    const found = this.#all.find(({ means }) => means.includes(meaning));
    if (!found) throw new Error(`No status means "${meaning}"`);
    return found.id;
  }
}

/**
 * The list is built from the configuration at each call, so a result that is kept doesn't follow
 * later changes. The keys of the flags object are the meanings that callers may ask for.
 */
export const leadStatuses = (store: Store) =>
  new Statuses(
    company(store).lead_statuses.map((one) => [
      one.lead_status_id,
      one.lead_status_name,
      {
        default: one.lead_status_default,
        estimated: one.lead_status_estimated,
        declined: one.lead_status_declined,
      },
    ]),
  );

export const estimateStatuses = (store: Store) =>
  new Statuses(
    company(store).estimate_statuses.map((one) => [
      one.est_status_id,
      one.est_status_name,
      {
        default: one.est_status_default,
        confirmed: one.est_status_confirmed,
        declined: one.est_status_declined,
        sent: one.est_status_sent,
      },
    ]),
  );

export const workorderStatuses = (store: Store) =>
  new Statuses(
    company(store).workorder_statuses.map((one) => [
      one.wo_status_id,
      one.wo_status_name,
      { default: one.is_default, finished: one.is_finished },
    ]),
  );

/**
 * `paid` is the flag `completed` under another name.
 */
export const invoiceStatuses = (store: Store) =>
  new Statuses(
    company(store).invoice_statuses.map((one) => [
      one.invoice_status_id,
      one.invoice_status_name,
      {
        default: one.default,
        overdue: one.is_overdue,
        paid: one.completed,
        overpaid: one.is_overpaid,
        sent: one.is_sent,
      },
    ]),
  );
