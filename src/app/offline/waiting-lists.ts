/** The stored lists of the work that waits for the network. */
export const WORK_LISTS = [
  'requests',
  'post_requests',
  'get_requests',
  'uploadRequests',
  'estimatesConfirmed',
  'wo_update_status_payload_holds',
] as const;

/** What the server has made of the temporary ids. */
export const IDS_LIST = 'temporary_ids';

/** The place in the order that was given out last. */
export const LAST_PLACE_KEY = 'waiting_last';

/** Beside each list stand the notes about its entries. */
export const notesKey = (list: string) => `${list}_owners`;
