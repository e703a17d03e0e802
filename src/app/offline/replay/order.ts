import { deedOf, isAbout, keyOf, rowOf, SUBJECTS } from '../calls';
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

/**
 * Puts the queue in order: that in which the user has done things, but a record is made before all that names it. An
 * entry waits for what it needs, and for earlier changes of the same record.
 */
export function plan({ entries, ids }: Waiting): Step[] {
  const oldestFirst = [...entries].sort((a, b) => a.note.at - b.note.at);
  const makers = makersOfRecords(oldestFirst, ids);
  const clientCreations = creationsOfClients(oldestFirst, ids);
  const chainable = requestsInChains(oldestFirst);
  const saves = savesOfFiles(oldestFirst, ids);
  const photos = photosOfReports(oldestFirst);
  const corrections = correctionsAfterMessages(oldestFirst, ids);

  const neededBy = (entry: Entry, names: string[]): Entry[] =>
    [
      ...names.map((name) => makers.get(name)),
      entry.list === 'requests' && chainable.get(entry.item.nextToSync?.prevId),
      clientCreations.get(clientOf(entry, ids)),
      saves.get(entry),
      ...(photos.get(entry) ?? []),
      ...neededByDeletion(entry, oldestFirst, ids),
      ...neededByMessage(entry, oldestFirst, names),
      ...(corrections.get(entry) ?? []),
    ].filter((needed) => !!needed);

  const steps = new Map<Entry, Step>();
  const visited = new Set<Entry>(photosWithoutStep(photos));
  const lastChanges = new Map<string, Entry>();
  /** Adds the step of an entry behind the steps of all that the entry needs. */
  const place = (entry: Entry): void => {
    if (visited.has(entry)) return;
    visited.add(entry);
    const names = namesIn(entry);
    const needed = neededBy(entry, names);
    needed.forEach(place);

    const subjects = subjectsOf(entry, names, ids);
    const earlierChanges = subjects.map((subject) => lastChanges.get(subject));
    const waitsFor = [...needed, ...earlierChanges].filter(
      (earlier): earlier is Entry => !!earlier && steps.has(earlier),
    );
    for (const subject of heldBackBy(entry, subjects)) lastChanges.set(subject, entry);
    steps.set(entry, { entry, waitsFor, files: photos.get(entry) ?? [] });
    const save = saves.get(entry);
    if (save) steps.get(save)?.files.push(entry as Entry<'uploadRequests'>);
  };

  // A file that was picked in a form is placed where the form's save is. At its own place it would bring that save
  // forward, past an earlier save of the same project. The same goes for a message and the last correction after it.
  const placeOf = (entry: Entry) =>
    Math.max(
      entry.note.at,
      saves.get(entry)?.note.at ?? 0,
      corrections.get(entry)?.at(-1)?.note.at ?? 0,
    );
  [...oldestFirst].sort((a, b) => placeOf(a) - placeOf(b)).forEach(place);
  return [...steps.values()];
}

/** The entries that make the records which the server doesn't have yet, by the names of these records. */
function makersOfRecords(oldestFirst: Entry[], ids: ServerIds): Map<string, Entry> {
  const makers = new Map<string, Entry>();
  // The save of a project makes the project's lead only when no other entry does.
  const saves = oldestFirst.filter(({ path }) => isProjectSave(path));
  const others = oldestFirst.filter(({ path }) => !isProjectSave(path));
  for (const entry of [...others, ...saves]) {
    for (const name of madeBy(entry)) {
      if (!ids[name] && !makers.has(name)) makers.set(name, entry);
    }
  }
  // The confirmation of an estimate makes its work order.
  for (const entry of oldestFirst) {
    const workorderId = entry.note.hold?.workorderId;
    const name = `workorder_${workorderId}`;
    if (workorderId && !ids[name]) makers.set(name, entry);
  }
  return makers;
}

/** Name of the client whose contact a call is about; "" for other calls. */
const clientOf = ({ body }: Call, ids: ServerIds) =>
  body.cc_client_id ? serverName(`client_${body.cc_client_id}`, ids) : '';

/**
 * The creations of clients, by the names of these. A change of a client's contact waits for the creation even when the
 * server's id of the contact is known: a creation that is sent again writes the contacts anew, and would undo the
 * change.
 */
const creationsOfClients = (oldestFirst: Entry[], ids: ServerIds) =>
  new Map<string, Entry>(
    oldestFirst
      .filter(({ list, path }) => list === 'requests' && path === SyncEndpoints.clients.create)
      .map((entry) => [serverName(`client_${entry.body.client_id}`, ids), entry]),
  );

/** Requests that a later step of a chain may name as the one before it (`SyncStep.prevId`), by their ids. */
function requestsInChains(oldestFirst: Entry[]): Map<unknown, Entry> {
  const requests = oldestFirst.filter((entry) => entry.list === 'requests');
  const chainable = requests.filter(({ path }) => isChainable(path)).reverse();
  return new Map(chainable.map((request) => [request.item.id, request]));
}

/** The saves for which files were picked, by the entries of these files. */
function savesOfFiles(oldestFirst: Entry[], ids: ServerIds): Map<Entry, Entry> {
  const isSave = (entry: Entry): entry is Entry<'requests' | 'post_requests'> =>
    entry.list === 'requests' ||
    (entry.list === 'post_requests' && entry.path === SyncEndpoints.estimates.addWork);
  const allSaves = oldestFirst.filter(isSave);
  const saves = new Map<Entry, Entry>();
  for (const entry of oldestFirst) {
    const save = entry.list === 'uploadRequests' && saveOf(entry, allSaves, ids);
    if (save) saves.set(entry, save);
  }
  return saves;
}

/**
 * The photos of reports and trees, by the entries of these. A report names its photos by the paths that the server
 * gives.
 */
function photosOfReports(oldestFirst: Entry[]): Map<Entry, Entry<'uploadRequests'>[]> {
  const files = oldestFirst.filter((entry) => entry.list === 'uploadRequests');
  const photos = new Map<Entry, Entry<'uploadRequests'>[]>();
  for (const entry of oldestFirst) {
    const uuids = entry.list === 'post_requests' ? photosIn(entry) : [];
    if (uuids.length)
      photos.set(
        entry,
        files.filter(({ item }) => uuids.includes(item.files[0].uuid)),
      );
  }
  return photos;
}

/** Photos that aren't sent by themselves: the server has them already, or they go in the same request as their tree. */
const photosWithoutStep = (photos: Map<Entry, Entry<'uploadRequests'>[]>) =>
  [...photos].flatMap(([{ path }, files]) => files.filter(({ note }) => note.path || isForm(path)));

/**
 * What has to be sent before the deletion of a contact. The server gives the projects of a deleted contact to the
 * client's primary contact. Olivia adds the contact Ann, gives Bob's project to her, and deletes Bob: if the deletion
 * came first, the project might go to somebody else.
 */
function neededByDeletion(deletion: Entry, oldestFirst: Entry[], ids: ServerIds): Entry[] {
  if (keyOf(deletion.path) !== '/contacts/delete/:contact') return [];
  const client = clientOf(deletion, ids);
  const contactName = (id: unknown) => serverName(`contact_${id}`, ids);
  const deleted = contactName(deletion.path.split('/').at(-1));
  const { contacts, lead } = SyncEndpoints;
  const addsContact = (entry: Entry) =>
    entry.path === contacts.create && clientOf(entry, ids) === client;
  /** Whether an entry gives the contact a project, or takes one from them. */
  const movesProject = ({ path, body, note }: Entry) =>
    (path === lead.create || path === lead.update) &&
    !!body.lead_contact_id &&
    [body, ...(note.seen ?? [])].some(
      (version) => contactName(version.lead_contact_id) === deleted,
    );
  const { at } = deletion.note;
  const needed = oldestFirst.filter(
    (entry) => entry.note.at < at && (addsContact(entry) || movesProject(entry)),
  );
  // The server refuses to delete a client's last contact: the next one that the user has added then goes first.
  const next =
    isRefused(deletion.note) &&
    oldestFirst.find((entry) => entry.note.at > at && addsContact(entry));
  return next ? [...needed, next] : needed;
}

/** The lines that a crew has added to an estimate before the user wrote a message that names the estimate's total. */
function neededByMessage({ note }: Entry, oldestFirst: Entry[], names: string[]): Entry[] {
  if (!note.followsSave) return [];
  return oldestFirst.filter(
    ({ list, path, body, note: { at } }) =>
      list === 'post_requests' &&
      path === SyncEndpoints.estimates.addWork &&
      at < note.at &&
      names.includes(`estimate_${body.estimate_id}`),
  );
}

/**
 * What the user has changed after writing a message, by the messages: its text may name the price, the time or the address.
 * Marcus writes to a client that he comes at 9:00, and then moves the visit to 11:00. The message leaves last, when its text
 * is compared with what the company would write now. One that follows a save has no text yet, and keeps to that save. One in
 * the user's own words is compared with nothing, and may say why they delete the visit next.
 */
function correctionsAfterMessages(oldestFirst: Entry[], ids: ServerIds): Map<Entry, Entry[]> {
  const messages = oldestFirst.filter(
    ({ path, note }) => /^\/templates\/send/.test(path) && !!note.seen && !note.followsSave,
  );
  if (!messages.length) return new Map();
  const namesOf = (entry: Entry) =>
    [...namesIn(entry), ...estimateOfLine(entry)].map((name) => serverName(name, ids));
  const corrections = oldestFirst.filter(isCorrection).map((entry) => {
    // a change of another project of the client is no matter
    const isOfClient = isAbout(entry.path, 'client', 'contact');
    const names = namesOf(entry).filter((name) => isOfClient || kindOf(name) !== 'client');
    return { entry, names };
  });
  return new Map(
    messages.map((message) => {
      // only what the user saw says what a text message is about
      const seen = message.note.seen!.map((body) => ({ ...message, body }));
      const named = [message, ...seen].flatMap(namesOf);
      const later = corrections.filter(
        ({ entry, names }) =>
          entry.note.at > message.note.at && names.some((name) => named.includes(name)),
      );
      return [message, later.map(({ entry }) => entry)];
    }),
  );
}

/**
 * Whether an entry may change what a message says. None names the status of a work order, and one about a visit sets it: after
 * the user's own choice it would undo that.
 */
const isCorrection = ({ list, path, body }: Entry) =>
  (list === 'requests' || list === 'post_requests') &&
  path !== '/workorders/update_status' &&
  (isProjectSave(path) || ['changes', 'deletes'].includes(deedOf({ path, body })));

/** Whether a call only adds something to a record, such as a note. Later work on the record may overtake it. */
const isAddition = (call: Call) => deedOf(call) === 'adds';

/** The records of an entry whose later changes wait until it has been sent. */
function heldBackBy(entry: Entry, subjects: string[]): string[] {
  const changed = subjects.filter((subject) => !isAddition(entry) || kindOf(subject) === 'primary');
  if (!isRefused(entry.note)) return changed;
  // A refused booking hasn't changed the crew's day, so later changes of the day needn't wait for it. The same holds
  // for a refused signature: the estimate may be changed until its client signs anew.
  const hasNoEffect = entry.list === 'post_requests' && deedOf(entry) === 'makes';
  if (hasNoEffect || entry.list === 'estimatesConfirmed') return [];
  // After refused working times or expenses the user enters the right ones. A crew's day goes on without a job that
  // couldn't be moved, and a job's other lines go on without the one whose status was refused. Who can't be clocked out, as
  // a colleague has deleted that time, can clock in again.
  const ofLine = entry.path === LINE_STATUS ? ['job', 'estimate'] : [];
  const ofClock = entry.body.logout && !entry.body.login ? ['clock'] : [];
  const free = ['team', 'times', 'expenses', ...ofLine, ...ofClock];
  return changed.filter((subject) => !free.includes(kindOf(subject)));
}

/** Whether a call that is made now has to wait behind the queue, although there is network. */
export const hasToWait = (waiting: Waiting, call: Call) => !!awaitedBy(waiting, call).length;

/** Entries that a call must not overtake. Its place is that of the entry with this mark, or else the queue's end. */
export function awaitedBy({ entries, ids }: Waiting, call: Call, mark = ''): Entry[] {
  const note = { owner: '', at: Infinity, mark };
  const last: Entry = { ...call, list: 'post_requests', item: { url: call.path }, note };
  const hasMark = (entry: Entry) => entry.note.mark === mark;
  const steps = plan({ entries: entries.some(hasMark) ? entries : [...entries, last], ids });
  return steps.find(({ entry }) => hasMark(entry))?.waitsFor ?? [];
}

/** The calls that are about the same record as this one. */
export function aboutSame<T extends Call>(calls: T[], call: Call, ids: ServerIds): T[] {
  const subjectsIn = ({ path, body }: Call) => {
    const entry = { path, body, list: 'post_requests', item: { url: path } } as Entry;
    return subjectsOf(entry, namesIn(entry), ids);
  };
  const subjects = subjectsIn(call);
  return calls.filter((other) => subjectsIn(other).some((subject) => subjects.includes(subject)));
}

/** Whether a later change of the same record waits for the entry at this place. */
export function isFollowed(waiting: Waiting, at: number): boolean {
  return plan(waiting).some(
    ({ entry, waitsFor }) => !isAddition(entry) && waitsFor.some(({ note }) => note.at === at),
  );
}

/** The signatures that were given under this save of a project. */
export function signaturesOf(save: Entry, { entries, ids }: Waiting): Entry[] {
  const leadOf = ({ body }: Entry) => serverName(`lead_${body.lead_id || body.tmp_lead_id}`, ids);
  const later = entries.filter(
    (entry) => entry.note.at > save.note.at && leadOf(entry) === leadOf(save),
  );
  const laterSaves = later.filter(({ path }) => isProjectSave(path));
  return later.filter(
    ({ list, note }) =>
      list === 'estimatesConfirmed' && laterSaves.every((next) => next.note.at > note.at),
  );
}

/** Entries with the statuses that the summary of a job gives its lines. None while another summary of the job waits. */
export function lineStatusesOf(summary: Entry, { entries }: Waiting): Entry[] {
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

/**
 * The records whose changes keep their order with this entry. A file has none: it waits for no change, and no change
 * waits for it.
 */
function subjectsOf(entry: Entry, names: string[], ids: ServerIds): string[] {
  const { list, path, body } = entry;
  if (list === 'uploadRequests') return [];
  if (list === 'formSubmitted')
    return entry.item.job_id ? [serverName(`job_${entry.item.job_id}`, ids)] : [];
  const { of } = rowOf(path);
  // The creation of a client makes the client's first lead and contacts too.
  if (typeof of === 'function')
    return [of(body), ...madeBy(entry)].map((name) => serverName(name, ids));
  const allNames = body.tmpEstId ? [...names, `estimate_${body.tmpEstId}`] : names;
  const namesBySubject = [of].flat().map((subject) => {
    const kinds: readonly string[] = SUBJECTS[subject];
    return allNames.filter((name) => kinds.includes(kindOf(name)));
  });
  const firstNamed = namesBySubject.find((group) => group.length) ?? [];
  const subjects = [...firstNamed, ...estimateOfLine(entry)].map((name) => serverName(name, ids));
  // "team_7" is crew 7 with its jobs, "crew_7" only the crew itself. So after a refused note of the crew its jobs go
  // on, but not its later notes (`heldBackBy`).
  if (of === 'crew')
    return [...subjects, ...subjects.map((subject) => subject.replace('team_', 'crew_'))];
  // If Olivia makes Ann the client's primary contact, and then Bob, it has to be Bob in the end. A deletion depends on
  // who it is.
  const isAboutPrimary = Number(body.cc_primary) > 0 || deedOf(entry) === 'deletes';
  const client = clientOf(entry, ids);
  return client && isAboutPrimary ? [...subjects, `primary_${client}`] : subjects;
}

/**
 * The estimate of a line whose status the user changes. A save of the estimate contains the status too, so the one that was
 * chosen last has to come last. The work on a job doesn't wait for its estimate.
 */
function estimateOfLine({ path, body, note }: Entry): string[] {
  const [seen] = (path === LINE_STATUS && !body.job_id && note?.seen) || [];
  return seen?.estimate_id ? [`estimate_${seen.estimate_id}`] : [];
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
  // A change that is merged needs requests of its own: its record is read first.
  if (entry.list !== 'requests' || entry.note.seen) return false;
  return !isChained(entry.item) && !madeBy(entry).length && !files.length;
}

/**
 * Steps that go out in one call: the one at `first`, and behind a plain request those that can go with it. A request
 * that has failed goes alone, as it may have been the reason why the server turned down a whole call.
 */
export function nextSteps(steps: Step[], first: number, mayGo: (step: Step) => boolean): Step[] {
  const batch = steps.slice(first, first + BATCH);
  const end = batch.findIndex(
    (step) => !isPlain(step) || !mayGo(step) || step.entry.note.refusal !== undefined,
  );
  return end < 0 ? batch : batch.slice(0, end || 1);
}
