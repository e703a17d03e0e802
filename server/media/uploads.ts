/** Adds files to the records of a project, hides them from the client, and deletes them. */
import { forFieldWorkers } from '../core/access.ts';
import {
  type Call,
  type CallRequest,
  type Domain,
  existing,
  Refusal,
  sentFiles,
} from '../core/domain.ts';
import { idOf, isOn } from '../core/fields.ts';
import type { Row, Store, Table } from '../core/store.ts';
import { dropFromDrafts } from '../estimates/drafts.ts';
import { invoices } from '../clients/invoices/tables.ts';
import { estimates, lines, type StoredLine } from '../estimates/tables.ts';
import { leads, type StoredLead } from '../leads/tables.ts';
import { noteOnProject } from '../messaging/notes.ts';
import { isTemporary, ownId, realId } from '../offline/temporary-ids.ts';
import { workorders } from '../workorders/tables.ts';
import {
  fileAt,
  files,
  filesOf,
  type Owner,
  removeFile,
  showFile,
  type StoredFile,
} from './files.ts';
import { isRepeat, takeFiles } from './sent-files.ts';

export const uploadsDomain: Domain = {
  calls: {
    'POST /leads/preupload': preupload,
    'POST /estimates/preupload': forFieldWorkers(preupload),
    'POST /estimates/services/preupload': forFieldWorkers(preupload),
    'POST /leads/upload': (request) => {
      const { lead_id, Lead_id } = request.body;
      // `lead_id` is read as a plain id first; only without it is `Lead_id` resolved, which may be
      // temporary.
      const id = idOf(lead_id) || realId(request, 'lead', Lead_id);
      return upload(request, { kind: 'lead', id });
    },
    'POST /estimates/upload': forFieldWorkers((request) => {
      // An invoice takes the file even if the request names its estimate as well.
      const invoice = idOf(request.body.invoice_id);
      const owner: Owner = invoice ? { kind: 'invoice', id: invoice } : namedEstimate(request);
      return upload(request, owner);
    }),
    'POST /estimates/services/upload': forFieldWorkers((request) => {
      const line = namedLine(request);
      if (!line) return upload(request, namedEstimate(request));
      const owner: Owner = { kind: 'line', id: line.id };
      // Files are counted before and after, because a repeated or refused upload adds nothing and
      // must not leave a note on the project.
      const had = filesOf(request.store, owner).length;
      const taken = upload(request, owner);
      if (filesOf(request.store, owner).length > had) noteOnLine(request, line, 'were added to');
      return taken;
    }),
    'POST /workorders/upload': forFieldWorkers((request) => {
      const { id, workorder_id } = request.body;
      // `id` may be temporary. It is resolved last, since `workorder_id` can already give the real
      // id.
      const workorder = ownId(id) || idOf(workorder_id) || realId(request, 'workorder', id);
      return upload(request, { kind: 'workorder', id: workorder });
    }),

    'GET /files/:id/delete': forFieldWorkers(deleteFile),
    'POST /files/:id/delete': forFieldWorkers(deleteFile),

    'POST /leads/hide_photo': hidePhoto('lead'),
    'POST /estimates/hide_photo': forFieldWorkers(hidePhoto('estimate')),
    'POST /workorders/hide_photo': forFieldWorkers(hidePhoto('workorder')),
    'POST /invoices/hide_photo': forFieldWorkers(hidePhoto('invoice')),
  },
};

/**
 * Kinds of record that reach their lead through an estimate. A kind that is neither here nor
 * handled in `projectOf`, such as a library file, has no project.
 */
const belowEstimate: Record<string, Table<Row & { estimate: number }>> = {
  line: lines,
  workorder: workorders,
  invoice: invoices,
};

/** Finds the project of a record; undefined when there is no such record. */
export function projectOf(store: Store, { kind, id }: Owner): StoredLead | undefined {
  if (kind === 'lead') return store.get(leads, id);
  const below = belowEstimate[kind];
  // A line, for example, leads to its estimate and that to its lead. A gap anywhere in the chain
  // ends as a lookup of id 0, and so as undefined.
  const estimate = kind === 'estimate' ? id : below && store.get(below, id)?.estimate;
  return store.get(leads, store.get(estimates, estimate ?? 0)?.lead ?? 0);
}

export const nameOf = (kind: Owner['kind']) => (kind === 'workorder' ? 'work order' : kind);

/**
 * Stores files without an owner, until a save claims them. The client is the named lead's if that
 * lead exists, otherwise the one in the request.
 */
function preupload(request: CallRequest) {
  const { store, body } = request;
  return takeFiles(request, store.get(leads, idOf(body.lead_id))?.client ?? idOf(body.client_id));
}

/**
 * Stores files for a record after checking that the ids in the request belong to one project.
 * Nothing is stored if they disagree.
 */
function upload(request: CallRequest, owner: Owner) {
  const { store, body } = request;
  const lead = existing(projectOf(store, owner), nameOf(owner.kind));
  const agree = (['lead', 'estimate', 'workorder', 'invoice'] as const).every((kind) => {
    // An id that is missing or leads to no project counts as agreeing, so only a record of another
    // project is a conflict.
    const id = idOf(body[`${kind}_id`]);
    // a work order or an invoice may have gone while the file waited on the device
    return (projectOf(store, { kind, id }) ?? lead).id === lead.id;
  });
  if (!agree || (idOf(body.client_id) || lead.client) !== lead.client) {
    throw new Refusal(409, 'These records do not belong together');
  }
  return takeFiles(request, lead.client, owner);
}

/**
 * Falls back on the estimate of the named lead. With neither, the id is 0, for which `upload`
 * finds no project and refuses.
 */
function namedEstimate({ store, body }: CallRequest): Owner {
  const id = idOf(body.estimate_id) || store.find(estimates, { lead: idOf(body.lead_id) })?.id;
  return { kind: 'estimate', id: id ?? 0 };
}

/** Finds the line that a request names, or one that waits for pictures; undefined if there is neither. */
function namedLine(request: CallRequest): StoredLine | undefined {
  const { store, body } = request;
  const ids = [body.estimate_service_id, body.service_id];
  // The first id that isn't temporary wins. If its line is gone the request is refused, as the
  // pictures must not slip to some other line.
  const id = ids.map(ownId).find(Boolean);
  if (id) return existing(store.get(lines, id), 'line');

  // Temporary ids of lines can be as small as 1 and recur in other estimates, so they are searched
  // for within this estimate only.
  const all = store.list(lines, { estimate: namedEstimate(request).id });
  const tempId = idOf(body.serviceId) || idOf(ids.find(isTemporary));
  if (tempId) {
    const named = all.find((line) => line.tempId === tempId);
    return existing(named, 'line');
  }

  // pictures that were held on the device come after the save, line by line
  const waiting = all.filter((line) => line.heldPictures).sort((a, b) => a.order - b.order);
  const had = (line: StoredLine) => filesOf(store, { kind: 'line', id: line.id });
  const hasThem = (line: StoredLine) =>
    sentFiles(body).every((sent) => had(line).some((file) => isRepeat(request, sent, file)));
  return waiting.find(hasThem) ?? waiting.find((line) => !had(line).length);
}

function deleteFile(request: CallRequest): void {
  const { store, params } = request;
  const file = store.get(files, idOf(params.id));
  // Already deleted: a repeated call ends quietly, as the first one did.
  if (!file) return;
  if (file.ownerKind === 'library') throw new Refusal(403, 'A library file cannot be deleted');
  if (file.ownerKind === 'payment') throw new Refusal(403, 'A receipt cannot be deleted');
  removeFile(store, file);
  // A file without an owner may still be listed in a draft, which would otherwise name a file that
  // is gone.
  if (!file.ownerKind) dropFromDrafts(store, file.path);
  if (file.ownerKind !== 'line') return;
  // Only files of a line leave a note, and the line's name is read from its own record for it.
  noteOnLine(request, store.need(lines, file.ownerId!), 'were removed from');
}

function noteOnLine(request: CallRequest, line: StoredLine, what: string): void {
  // The line was found just before, and its project is reached through its estimate.
  const lead = projectOf(request.store, { kind: 'line', id: line.id })!;
  const subject = { type: 'Estimate', id: line.estimate } as const;
  noteOnProject(request, lead, `Files ${what} "${line.name}"`, subject);
}

/**
 * Makes the call that shows a file to the client or hides it: any file of the named record's project, or one that the
 * user has just uploaded for it.
 */
function hidePhoto(kind: Owner['kind']): Call {
  return ({ store, user, body }) => {
    // A function, so the record is looked up only for a file that has an owner. A file just
    // uploaded needs no saved record yet.
    const project = () =>
      existing(projectOf(store, { kind, id: idOf(body[`${kind}_id`]) }), nameOf(kind));
    // An owned file must belong to the named record's project, by whatever kind of record: an
    // estimate's call can hide the photo of a line. A file without an owner must be the user's own
    // upload.
    const isTheirs = ({ ownerKind, ownerId, uploader }: StoredFile) =>
      ownerKind
        ? projectOf(store, { kind: ownerKind, id: ownerId! })?.id === project().id
        : uploader === user.id;
    const file = existing(fileAt({ store, user }, body.path, isTheirs), 'file');
    // Checked again on the file that was found, before its visibility is changed.
    if (!isTheirs(file)) throw new Refusal(404, `This ${nameOf(kind)} has no such file`);
    showFile(store, file, isOn(body.show));
  };
}
