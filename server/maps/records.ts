import type { DateTime } from '../core/records.ts';

/** The latest position of a user. A device without a position has sent 0.1, 0.1. */
export interface UserPosition {
  ut_user_id: number;
  ut_lat: number;
  ut_lng: number;
  ut_date: DateTime;
}
