export { WORK_LISTS } from '../../core/stored-keys';

/** Storage key of the list of temporary ids, with the server's ids for them. */
export const IDS_LIST = 'temporary_ids';

/** Storage key of the place in the order that was given out last. */
export const LAST_PLACE_KEY = 'waiting_last';

/** Storage key of the notes about the entries of a list. */
export const notesKey = (list: string) => `${list}_owners`;

/** Storage key, without the page's number, of the receipts: progress of a replay that the lists don't show yet. */
export const RECEIPTS_KEY = 'waiting_receipts_';

/** Storage key that takes up some room while there is enough, so that a full device can still note what it sends. */
export const RESERVE_KEY = 'waiting_reserve';

/** Storage key, without the time and the list's key, of a damaged list that was put aside. */
export const ASIDE_KEY = 'waiting_aside_';

/** Storage key that is there until the user has read that a list was put aside. */
export const UNREAD_KEY = 'waiting_unread';
