/** Prefix of the keys of `DataStoreService`, wherever they are stored. */
export const DATA_PREFIX = 'quorvin_';

/** Keys of the lists that hold the work that waits for the network. */
export const WORK_LISTS = [
  'requests',
  'post_requests',
  'get_requests',
  'uploadRequests',
  'estimatesConfirmed',
  'wo_update_status_payload_holds',
  'formSubmitted',
] as const;

/**
 * Key under which the device stores for whom the phone's tracker runs. The tracker outlives the app, so the next run
 * must be able to take it over or stop it. The key is removed only once the tracker has stopped.
 */
export const TRACKER_OWNER_KEY = 'gps_tracker_owner';

/** Kind of a stored key, which decides where it is stored and what removes it: see the table in src/app/README.md. */
export type KeyKind = 'work' | 'file' | 'setting' | 'form' | 'draft' | 'session' | 'cache';

type Table = [kind: KeyKind, ...keys: (string | RegExp)[]][];

/** The keys of `DataStoreService` by kind. One that isn't listed is a cache. */
const DATA_KEYS: Table = [
  ['work', new RegExp(`^(${WORK_LISTS.join('|')}|temporary_ids)(_owners)?$`), /^(waiting|turn)_/],
  // What a waiting request keeps beside the lists: a status, its chain step, and its id by client and lead.
  ['work', /^(wo_update_status_payload|nextToSync|\d+)_\d+$/],
  // The times of jobs without a summary, under their owner.
  ['work', /^job_work /],
  // A tap on "Clock in" or "Clock out" that isn't in a list yet, under its owner.
  ['work', /^(start|stop)_tracker /],
  // A picture in a form of the form service that is being filled, or waits.
  ['file', /^form\.picture_/],
  ['setting', 'lang', 'mode', 'bigMode', 'showTrackerOnDashboard', 'appBase'],
  ['setting', 'onboarding_passed', 'allow_getting_my_location', 'paint_color'],
  ['setting', TRACKER_OWNER_KEY],
  ['form', /^local_form_/],
  // A document store of drafts, also when it has been put aside under its owner's name.
  ['draft', /^\w*draftDocuments( |$)/i, /^estimateDraft_/],
  // What is typed and not sent yet, and in a form of the form service; under its owner. It may hold pictures.
  ['draft', /^typed_/, /^form\.data\S+ /],
  ['session', 'authorization', 'token_expire', 'user', 'permissions', 'configurations', 'page'],
  ['session', 'formio_config', 'recent_changes', 'records_access'],
];

/** The other keys of the web view's storage by kind, without "quorv_". One that isn't listed belongs to the session. */
const WEB_VIEW_KEYS: Table = [
  // Without it, a payment whose answer was lost might be paid again.
  ['work', 'sent_payments'],
  ['setting', 'deviceID', 'mode', 'css_variables', 'app_insets', 'buildInfo', 'lastTimeUsed'],
  ['setting', 'network_status', 'language', 'translates', 'words'],
  // Sign-out takes the token out of the headers and leaves the app's version.
  ['setting', 'http_headers'],
  // Only the user who saved the lists' filters gets to see them.
  ['setting', /^\w+_filters$/, /^workorder\w+Filters$/, 'filters_owner'],
  ['draft', /draft_data_(id|url)$/i],
];

/** Finds the kind of a stored key, which is given with its prefix. */
export function kindOfKey(key: string): KeyKind {
  return key.startsWith(DATA_PREFIX)
    ? (find(DATA_KEYS, key.slice(DATA_PREFIX.length)) ?? 'cache')
    : (find(WEB_VIEW_KEYS, key.replace(/^quorv_/, '')) ?? 'session');
}

export const goesAtSignOut = (key: string) => ['session', 'cache'].includes(kindOfKey(key));

function find(table: Table, name: string): KeyKind | undefined {
  const fits = (key: string | RegExp) => (typeof key === 'string' ? key === name : key.test(name));
  return table.find(([, ...keys]) => keys.some(fits))?.[0];
}
