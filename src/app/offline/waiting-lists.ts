export { WORK_LISTS } from '../core/stored-keys';

/** What the server has made of the temporary ids. */
export const IDS_LIST = 'temporary_ids';

/** The place in the order that was given out last. */
export const LAST_PLACE_KEY = 'waiting_last';

/** Beside each list stand the notes about its entries. */
export const notesKey = (list: string) => `${list}_owners`;

/** With a page's number: the progress of a replay that the lists don't show yet. */
export const RECEIPTS_KEY = 'waiting_receipts_';

/** Takes up some room while there is enough, so that a full device can still note what it sends. */
export const RESERVE_KEY = 'waiting_reserve';
