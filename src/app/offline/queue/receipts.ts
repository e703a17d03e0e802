import type { DataStoreService } from '../../core/data-store.service';
import { ifDamaged, readStored, writeStored } from './stored-work';
import { RECEIPTS_KEY } from './waiting-lists';
import type { KnownId, Noted, WorkList } from './waiting-work';

/** Receipt that the server has the version of an entry that bears this mark. */
export interface SentReceipt {
  list: WorkList;
  mark: string;
}

/** Receipt that the version of an entry with this mark leaves the device (`isTried`), or that the server has refused it. */
export interface TryReceipt {
  list: WorkList;
  tried: string;
  isTried: boolean;
}

/** Receipt of something new about a temporary id, such as the server's id. */
export interface IdReceipt {
  owner: string;
  time: number;
  known: KnownId;
}

/**
 * One step of a replay's progress. Writing a whole list after each step would cost the square of its length, so the
 * steps are noted here and the lists follow when the replay ends. Applying a receipt twice changes nothing.
 */
export type Receipt = SentReceipt | TryReceipt | IdReceipt;

const PAGE_SIZE = 25;

/** The receipts on the device, in pages, so that one more rewrites only the last page. Only the running replay writes. */
export class ReceiptBook {
  /** Number of the page that this tab has written last. */
  private last = 0;

  constructor(private readonly store: DataStoreService) {}

  async read(): Promise<Receipt[]> {
    return (await this.pages()).flat();
  }

  async add(receipts: Receipt[]): Promise<void> {
    let page = await this.page(this.last);
    if (!page) page = await this.page((this.last = 0)); // the pages have been cleared meanwhile
    while (page && page.length >= PAGE_SIZE) page = await this.page(++this.last);
    await writeStored(this.store, RECEIPTS_KEY + this.last, [...(page ?? []), ...receipts]);
  }

  /** Removes all receipts. The last page goes first, so an interruption leaves no gap. */
  async clear(): Promise<void> {
    for (let number = (await this.pages()).length; number--;) {
      await writeStored(this.store, RECEIPTS_KEY + number, null);
    }
  }

  private async pages(): Promise<Receipt[][]> {
    const pages: Receipt[][] = [];
    for (let page; (page = await this.page(pages.length));) {
      pages.push(page);
      // The replay may fill this page and begin the next one meanwhile, and reading on would leave a gap.
      if (page.length < PAGE_SIZE) break;
    }
    return pages;
  }

  /** Reads a page. A damaged one is removed with all after it: their entries are sent again, which does no harm. */
  private page(number: number): Promise<Receipt[] | null> {
    const dropRest = async () => {
      const numberOf = (key: string) => Number(key.slice(RECEIPTS_KEY.length));
      const keys = await this.store.keys(RECEIPTS_KEY);
      await this.store.removeMany(keys.filter((key) => numberOf(key) >= number));
      return null;
    };
    return readStored<Receipt[]>(this.store, RECEIPTS_KEY + number).catch(ifDamaged(dropRest));
  }
}

export const sentMarks = (receipts: Receipt[]) =>
  new Set(receipts.flatMap((receipt) => ('mark' in receipt ? receipt.mark : [])));

/** The entries with `isTried` in their notes as the receipts say. */
export function notedTries<T extends Noted<unknown>>(entries: T[], receipts: Receipt[]): T[] {
  const tries = new Map(receipts.flatMap((it) => ('tried' in it ? [[it.tried, it.isTried]] : [])));
  if (!tries.size) return entries;
  return entries.map((entry) => {
    const isTried = tries.get(entry.note.mark);
    return isTried === undefined ? entry : { ...entry, note: { ...entry.note, isTried } };
  });
}

export function joinKnown(older: KnownId | undefined, newer: KnownId): KnownId {
  const versions = new Set([older?.sent, newer.sent].filter((sent) => sent !== undefined));
  return { ...older, ...newer, ...(versions.size > 1 && { sent: '' }) };
}

/** The list of temporary ids, of all users, with what the receipts add to it. */
export function withReceipts(list: Noted<KnownId>[], receipts: Receipt[]): Noted<KnownId>[] {
  const all = new Map(list.map((noted) => [`${noted.note.owner} ${noted.item.name}`, noted]));
  for (const { owner, time, known } of receipts.filter((receipt) => 'known' in receipt)) {
    const key = `${owner} ${known.name}`;
    const note = { owner, at: time, mark: known.name };
    all.set(key, { item: joinKnown(all.get(key)?.item, known), note });
  }
  return [...all.values()];
}
