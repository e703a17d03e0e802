import { deedOf, keyOf, rowOf, SUBJECTS } from '../calls';
import { isForm, isPreUpload, photosIn, saveOf } from '../files/held-file';
import { isChainable, isChained, isProjectSave } from '../queue/offline-request';
import { SyncEndpoints } from '../queue/sync-endpoints';
import { Call, kindOf, LINE_STATUS, madeBy, namesIn, serverName } from '../queue/temporary-ids';
import { type Entry, isRefused, type ServerIds, type Waiting } from '../queue/waiting-work';

/** An entry at its place in the plan. It may be sent when it waits for none. */
export interface Step {
  entry: Entry;
  /** Entries that have to be sent before this one. All of them stand before it. */
  waitsFor: Entry[];
  /** Held files that learn their record from the answer to this save, or the photos of this report. */
  files: Entry<'uploadRequests'>[];
}

/** The most entries that go in one request. */
const BATCH = 50;

/** Whether a call changes a record that is there, so that a repeat does no harm. */
export const isChange = (call: Call) => !['makes', 'adds'].includes(deedOf(call));

/** Whether later work on the same record must not overtake a call. */
const isWriting = (call: Call) => deedOf(call) !== 'adds';

/**
 * The records of an entry whose later changes it holds back. Once it was refused, some go on: the user enters the right
 * working time or expenses after wrong ones, a crew's day goes on without a job that couldn't be booked or moved, and so do
 * a job's other lines while the user hasn't decided the status of one. What was to be added to a record and was refused has
 * left that as it was, and so has a refused signature: the estimate can be changed until its client signs anew.
 */
function heldBackBy(entry: Entry, subjects: string[]): string[] {
  if (!isRefused(entry.note)) return subjects;
  const hasLeftIt = entry.list === 'post_requests' && deedOf(entry) === 'makes';
  if (hasLeftIt || entry.list === 'estimatesConfirmed') return [];
  const free = ['team', 'times', 'expenses', ...(entry.path === LINE_STATUS ? ['job'] : [])];
  return subjects.filter((subject) => !free.includes(kindOf(subject)));
}

/**
 * Puts the queue in order: that in which the user has done things, but the making of a record before all that names it.
 * An entry waits for the making of what it names, and for earlier changes of its own record.
 */
export function plan({ entries, ids }: Waiting): Step[] {
  const oldestFirst = [...entries].sort((a, b) => a.note.at - b.note.at);
  const requests = oldestFirst.filter((entry) => entry.list === 'requests');

  // a save makes its lead only when nothing else does
  const makers = new Map<string, Entry>();
  const saves = requests.filter(({ path }) => isProjectSave(path));
  for (const entry of [...oldestFirst.filter(({ path }) => !isProjectSave(path)), ...saves]) {
    for (const name of madeBy(entry)) {
      if (!ids[name] && !makers.has(name)) makers.set(name, entry);
    }
  }

  for (const entry of oldestFirst) {
    const name = `workorder_${entry.note.hold?.workorderId}`;
    if (entry.note.hold?.workorderId && !ids[name]) makers.set(name, entry);
  }

  // one that is sent again writes the client's contacts anew, which may be known by the server's ids already
  const newClients = new Map<string, Entry>(
    requests
      .filter(({ path }) => path === SyncEndpoints.clients.create)
      .map((entry) => [serverName(`client_${entry.body.client_id}`, ids), entry]),
  );

  // a form's file counts from its save on: it must not take that past an earlier save of the project
  const isSave = (entry: Entry) =>
    entry.list === 'requests' ||
    (entry.list === 'post_requests' && entry.path === SyncEndpoints.estimates.addWork);
  const allSaves = oldestFirst.filter(isSave) as Entry<'requests' | 'post_requests'>[];
  const savesOf = new Map<Entry, Entry | undefined>(
    entries.map((entry) => [
      entry,
      entry.list === 'uploadRequests' ? saveOf(entry, allSaves, ids) : undefined,
    ]),
  );
  const placeOf = (entry: Entry) => Math.max(entry.note.at, savesOf.get(entry)?.note.at ?? 0);

  // a report waits for its photos, and names them by the paths that they have got
  const files = entries.filter((entry) => entry.list === 'uploadRequests');
  const posts = entries.filter((entry) => entry.list === 'post_requests');
  const photos = new Map<Entry, Entry<'uploadRequests'>[]>(
    posts.map((entry) => {
      const named = photosIn(entry);
      return [
        entry,
        named.length ? files.filter((it) => named.includes(it.item.files[0].uuid)) : [],
      ];
    }),
  );
  const uploaded = new Set<Entry>(
    [...photos].flatMap(([{ path }, own]) => own.filter(({ note }) => note.path || isForm(path))),
  );

  /**
   * Finds what has to come before a contact's deletion. With that the server gives their projects to whoever is the
   * primary contact then: those who may be it come first, and so do the projects.
   */
  const beforeDeletion = ({ path, body, note }: Entry): Entry[] => {
    if (keyOf(path) !== '/contacts/delete/:contact') return [];
    const clientOf = (call: Entry) => serverName(`client_${call.body.cc_client_id}`, ids);
    const contactOf = (one: unknown) => serverName(`contact_${one}`, ids);
    const gone = contactOf(path.split('/').at(-1));
    const { contacts, lead } = SyncEndpoints;
    // also a change that has taken a project from them
    const isOfProject = ({ path, body, note }: Entry) =>
      (path === lead.create || path === lead.update) &&
      !!body.lead_contact_id &&
      [body, ...(note.seen ?? [])].some((it) => contactOf(it.lead_contact_id) === gone);
    const isAdding = (call: Entry) =>
      call.path === contacts.create &&
      clientOf(call) === serverName(`client_${body.cc_client_id}`, ids);
    const before = entries.filter(
      (call) => call.note.at < note.at && (isAdding(call) || isOfProject(call)),
    );
    // the server keeps the last contact until it has another one
    const next =
      isRefused(note) && oldestFirst.find((call) => call.note.at > note.at && isAdding(call));
    return next ? [...before, next] : before;
  };

  // what a crew adds to an estimate holds no other work back, but a message about that estimate names its total
  const additions = posts.filter(({ path }) => path === SyncEndpoints.estimates.addWork);
  const additionsBefore = ({ note }: Entry, names: string[]) =>
    note.followsSave
      ? additions.filter(
          (work) => work.note.at < note.at && names.includes(`estimate_${work.body.estimate_id}`),
        )
      : [];

  const chainable = requests.filter(({ path }) => isChainable(path)).reverse();
  const byId = new Map<unknown, Entry>(chainable.map((request) => [request.item.id, request]));

  const steps = new Map<Entry, Step>();
  const begun = new Set<Entry>();
  const lastChanges = new Map<string, Entry>();
  const place = (entry: Entry): void => {
    if (begun.has(entry) || uploaded.has(entry)) return;
    begun.add(entry);
    const names = namesIn(entry);
    const save = savesOf.get(entry);
    const prevId = entry.list === 'requests' && entry.item.nextToSync?.prevId;
    const ownPhotos = photos.get(entry) ?? [];
    const needed = [
      ...names.map((name) => makers.get(name)),
      byId.get(prevId),
      !!entry.body.cc_client_id &&
        newClients.get(serverName(`client_${entry.body.cc_client_id}`, ids)),
      save,
      ...ownPhotos,
      ...beforeDeletion(entry),
      ...additionsBefore(entry, names),
    ].filter((other) => !!other);
    needed.forEach(place);
    if (save) steps.get(save)?.files.push(entry as Entry<'uploadRequests'>);

    const subjects = subjectsOf(entry, names, ids);
    const waitsFor = [...needed, ...subjects.map((subject) => lastChanges.get(subject))].filter(
      (other): other is Entry => !!other && steps.has(other),
    );
    for (const subject of heldBackBy(entry, subjects)) {
      if (isWriting(entry) || kindOf(subject) === 'primary') lastChanges.set(subject, entry);
    }
    steps.set(entry, { entry, waitsFor, files: ownPhotos });
  };
  oldestFirst.sort((a, b) => placeOf(a) - placeOf(b)).forEach(place);
  return [...steps.values()];
}

/** Whether a call that is made now has to wait behind the queue, although there is network. */
export const hasToWait = (waiting: Waiting, call: Call) => !!awaitedBy(waiting, call).length;

/** Entries that a call must not overtake: from the place of the entry with this mark, or else from the queue's end. */
export function awaitedBy({ entries, ids }: Waiting, call: Call, mark = ''): Entry[] {
  const note = { owner: '', at: Infinity, mark };
  const last: Entry = { ...call, list: 'post_requests', item: { url: call.path }, note };
  const isIt = (entry: Entry) => entry.note.mark === mark;
  const steps = plan({ entries: entries.some(isIt) ? entries : [...entries, last], ids });
  return steps.find(({ entry }) => isIt(entry))?.waitsFor ?? [];
}

/** The calls that are about the same record as this one. */
export function aboutSame<T extends Call>(calls: T[], call: Call, ids: ServerIds): T[] {
  const subjectsIn = ({ path, body }: Call) => {
    const entry = { path, body, list: 'post_requests', item: { url: path } } as Entry;
    return subjectsOf(entry, namesIn(entry), ids);
  };
  const subjects = subjectsIn(call);
  return calls.filter((other) => subjectsIn(other).some((it) => subjects.includes(it)));
}

/** Whether a later change of the same record waits for the entry at this place. */
export function isFollowed(waiting: Waiting, at: number): boolean {
  return plan(waiting).some(
    ({ entry, waitsFor }) => isWriting(entry) && waitsFor.some(({ note }) => note.at === at),
  );
}

/** The signatures that were given under this save of a project. */
export function signaturesOf(save: Entry, { entries, ids }: Waiting): Entry[] {
  const leadOf = ({ body }: Entry) => serverName(`lead_${body.lead_id || body.tmp_lead_id}`, ids);
  const later = entries.filter((it) => it.note.at > save.note.at && leadOf(it) === leadOf(save));
  const saves = later.filter(({ path }) => isProjectSave(path));
  return later.filter(
    ({ list, note }) =>
      list === 'estimatesConfirmed' && saves.every((next) => next.note.at > note.at),
  );
}

/** Entries with the statuses that the summary of a job gives its lines. None while another summary of the job waits. */
export function linesOf(summary: Entry, { entries }: Waiting): Entry[] {
  const isSummary = keyOf(summary.path) === '/jobs/stop_summary/:job';
  const job = summary.path.split('/').at(-1);
  const isOther = ({ path, note }: Entry) =>
    path === summary.path && note.mark !== summary.note.mark;
  if (!isSummary || entries.some(isOther)) return [];
  return entries.filter(({ note, body }) => note.isOfSummary && String(body.job_id) === job);
}

/** The messages that were to be sent once this entry is on the server. */
export const messagesAfter = ({ note }: Entry, waiting: Waiting): Entry[] =>
  plan(waiting)
    .filter(({ waitsFor }) => waitsFor.some((earlier) => earlier.note.mark === note.mark))
    .map(({ entry }) => entry)
    .filter((entry) => entry.note.followsSave);

/** Records whose changes keep their order with this entry. A file has none: it neither waits nor holds back. */
function subjectsOf(entry: Entry, names: string[], ids: ServerIds): string[] {
  const { list, path, body } = entry;
  if (list === 'uploadRequests') return [];
  if (list === 'formSubmitted')
    return entry.item.job_id ? [serverName(`job_${entry.item.job_id}`, ids)] : [];
  const { of } = rowOf(path);
  // a client's creation writes their first lead too
  if (typeof of === 'function')
    return [of(body), ...madeBy(entry)].map((name) => serverName(name, ids));
  const all = body.tmpEstId ? [...names, `estimate_${body.tmpEstId}`] : names;
  const own = [of].flat().map((subject) => {
    const kinds: readonly string[] = SUBJECTS[subject];
    return all.filter((name) => kinds.includes(kindOf(name)));
  });
  const subjects = (own.find((group) => group.length) ?? []).map((it) => serverName(it, ids));
  // what is said of the crew itself, and not of its jobs
  if (of === 'crew')
    return [...subjects, ...subjects.map((subject) => subject.replace('team_', 'crew_'))];
  // of the contacts that were made the primary one, the last has to win; a deletion depends on who that is
  const isPrimary =
    !!body.cc_client_id && (Number(body.cc_primary) > 0 || deedOf(entry) === 'deletes');
  return isPrimary
    ? [...subjects, `primary_${serverName(`client_${body.cc_client_id}`, ids)}`]
    : subjects;
}

/** Whether a step is a file of a form that hasn't been saved: nobody can tell yet which record it belongs to. */
export function isLoose(step: Step, steps: Step[]): boolean {
  const { entry } = step;
  return (
    entry.list === 'uploadRequests' &&
    isPreUpload(entry.path) &&
    !steps.some(({ files }) => files.includes(entry))
  );
}

/** Whether a step can go through `/sync`, which gives no ids back: a request whose answer is needed can't. */
export function isPlain({ entry, files }: Step): boolean {
  // what is merged is read first
  if (entry.list !== 'requests' || entry.note.seen) return false;
  return !isChained(entry.item) && !madeBy(entry).length && !files.length;
}

/**
 * Steps that go out in one call: the one at `first`, and behind a plain request those that can go with it. A request
 * that has failed goes alone: a whole call may have been turned down for its sake.
 */
export function nextSteps(steps: Step[], first: number, mayGo: (step: Step) => boolean): Step[] {
  const run = steps.slice(first, first + BATCH);
  const end = run.findIndex(
    (step) => !isPlain(step) || !mayGo(step) || step.entry.note.refusal !== undefined,
  );
  return end < 0 ? run : run.slice(0, end || 1);
}
