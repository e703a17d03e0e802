/**
 * The ids of the stores of map markers. Each store's latches are named after it. The misspelt `AgendaFieldworkoerMap` is part
 * of the app's interface, so it stays.
 */
export type MarkerStoreId =
  'LeadMap' | 'WorkorderMap' | 'AgendaEstimatorMap' | 'AgendaFieldworkoerMap' | 'TiSchemeMap';

/** The signals of `CoreService` by their names, with the types of their values. */
export interface AppEvents extends Record<`${MarkerStoreId}Loaded`, void> {
  /** The company's configuration has been applied. */
  config: true;
  login: true;
  logout: void;
  /** What the device held for the user who has signed out is removed. */
  logout_complete: void;
  /** The server no longer accepts the session: the user has to sign in again. */
  sessionEnded: void;
  /** The session has a new access token, maybe with other rights. */
  tokenRenewed: void;
  /** The user has answered whether the app may use the position. */
  locationConsent: void;
  /** Whether the server can be reached. */
  online: boolean;
  /** Whether the spinner above the whole app shows. */
  spinner: boolean;
  /** The queue has sent changes, or something else has made the shown records stale. */
  sync: true;
  /** A change has reached the server without the queue. */
  serverChanged: void;
  leadCreated: void;
  /** Maps are drawn anew, at the given camera if there is one. */
  mapreset: { coordinate: { lat: number; lng: number }; zoom?: number } | undefined;
  /** The ids of a linked collection have changed. */
  [changed: `${string}_changed`]: void;
}

/** The latches of `CoreService`. */
export type AppLatch =
  | 'config'
  | 'usersLoaded'
  | 'taskCategories'
  | MarkerStoreId
  | `${MarkerStoreId}Loaded`
  | `${string}_loaded`;
