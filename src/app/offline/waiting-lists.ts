export { WORK_LISTS } from '../core/stored-keys';

/** What the server has made of the temporary ids. */
export const IDS_LIST = 'temporary_ids';

/** The place in the order that was given out last. */
export const LAST_PLACE_KEY = 'waiting_last';

/** Beside each list stand the notes about its entries. */
export const notesKey = (list: string) => `${list}_owners`;
