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

/** The keys of `DataStoreService` by kind, except for the caches. */
const DATA_KEYS: Table = [
  ['work', new RegExp(`^(${WORK_LISTS.join('|')}|temporary_ids)(_owners)?$`), /^(waiting|turn)_/],
  // What a waiting request keeps beside the lists: a status, its chain step, and its id by client and lead.
  ['work', /^(wo_update_status_payload|nextToSync|\d+)_\d+$/],
  // The times of jobs without a summary, under their owner.
  ['work', /^job_work /],
  // A tap on "Clock in" or "Clock out" that isn't in a list yet, and the forms that were filled for it, under their owner.
  ['work', /^(start_tracker|stop_tracker|filledClockForms) /],
  // A picture in a form of the form service that is being filled, or waits.
  ['file', /^form\.picture_/],
  ['setting', 'lang', 'mode', 'bigMode', 'showTrackerOnDashboard', 'appBase'],
  ['setting', 'onboarding_passed', 'allow_getting_my_location', 'paint_color'],
  ['setting', TRACKER_OWNER_KEY],
  ['form', /^local_form_/],
  // A document store of drafts, also when it has been put aside under its owner's name.
  ['draft', /^\w*draftDocuments( |$)/i, /^estimateDraft_/],
  // What is typed and not sent yet, and in a form of the form service; under its owner. It may hold pictures.
  ['draft', /^typed_/, /^form\.data\S+ /, /^(chatsWithDraftIds|chat_\d+_data) /],
  ['session', 'authorization', 'token_expire', 'user', 'permissions', 'configurations', 'page'],
  ['session', 'formio_config', 'recent_changes', 'records_access', 'moved_clients'],
  ['session', 'editor_address', 'corrected_clock_outs', 'moved_taxes'],
];

/**
 * The keys of the caches: what they hold may go at any time, as the server has it or the user doesn't miss it. The app takes
 * every key for one that isn't in `DATA_KEYS`; a test finds those that are in neither.
 */
const CACHE_KEYS: Table = [
  ['cache', 'cached_chats', 'chat_user', /^chat_\d+_messages$/, /^global_search(_query)?$/],
  ['cache', /^offline_(transport|tools|crew|services|servicesMap|products|bundles|tags)$/],
  ['cache', 'time_zone', /^latLong/, 'seenPictures', 'navigation_info', 'navigatedFrom'],
  ['cache', /^(Lead|Workorder|AgendaEstimator|AgendaFieldworkoer|TiScheme)Map$/],
  ['cache', 'clientProjectsFilters', 'workorderSelectFilters', 'woSelectCameraConfig'],
  ['cache', 'fwagenda', 'fwdashboard', 'agendaTab', 'estimatorAgendaDates', /^agendaTasks/],
  ['cache', 'repairFormEquipmentTypes', 'repairFormEquipment', 'incidentFormJobs'],
  // Without them, the user is asked again for a form that they have filled or skipped.
  ['cache', 'event_forms', /^form_/, 'skippedForms', 'jobForms'],
  // What was drawn on a picture, so that it can be changed. The picture itself shows it too.
  ['cache', /^(payment|treeinventory)objects/],
];

/** The other keys of the web view's storage by kind, without "quorv_". One that isn't listed belongs to the session. */
const WEB_VIEW_KEYS: Table = [
  // Without it, a payment whose answer was lost might be paid again.
  ['work', 'sent_payments'],
  // What the user has to be told, and hasn't closed yet.
  ['work', 'unread_alerts'],
  // Without it, nobody is told that a payment may not have been taken.
  ['work', 'unanswered_payments'],
  ['setting', 'deviceID', 'mode', 'css_variables', 'app_insets', 'buildInfo', 'lastTimeUsed'],
  ['setting', 'network_status', 'language', 'translates', 'words'],
  // Sign-out takes the token out of the headers and leaves the app's version.
  ['setting', 'http_headers'],
  // Only the user who saved the lists' filters gets to see them.
  [
    'setting',
    /^\w+_filters$/,
    /^workorder\w+Filters$/,
    'filters_owner',
    'filters_first',
    'filters_chosen_on',
  ],
  ['draft', /draft_data_(id|url)$/i],
];

/** Finds the kind of a stored key, which is given with its prefix. */
export function kindOfKey(key: string): KeyKind {
  return key.startsWith(DATA_PREFIX)
    ? (find(DATA_KEYS, key.slice(DATA_PREFIX.length)) ?? 'cache')
    : (find(WEB_VIEW_KEYS, key.replace(/^quorv_/, '')) ?? 'session');
}

/** Whether a key of `DataStoreService`, without its prefix, has been given a kind. */
export const isListed = (key: string) => !!find([...DATA_KEYS, ...CACHE_KEYS], key);

/**
 * Whether a crew needs a cached value on the same day, also without network: its jobs and their forms. On a full device, it
 * goes only after all other caches.
 */
export const isOfCrewsDay = (key: string) =>
  /^(jobDocuments|event_forms|form_.+|skippedForms|jobForms)$/.test(key.slice(DATA_PREFIX.length));

export const goesAtSignOut = (key: string) => ['session', 'cache'].includes(kindOfKey(key));

function find(table: Table, name: string): KeyKind | undefined {
  const fits = (key: string | RegExp) => (typeof key === 'string' ? key === name : key.test(name));
  return table.find(([, ...keys]) => keys.some(fits))?.[0];
}
