import { digest } from '../../core/digest';
import type { Estimate } from '../../../../server/estimates/records';
import type { FileRow } from '../../../../server/media/records';
import { photosOf, rowOf } from '../calls';
import { isProjectSave, Payload } from '../queue/offline-request';
import { linesOf, listIn, mapLines, serverPathOf } from '../queue/save-body';
import { getUploadRequest, SyncEndpoints, UploadRequest } from '../queue/sync-endpoints';
import { Call, serverName } from '../queue/temporary-ids';
import type { Entry, HeldFile, ServerIds } from '../queue/waiting-work';

export type FileEntry = Entry<'uploadRequests'>;
type Save = Entry<'requests' | 'post_requests'>;

export const PAINT_PATH = '/paint/save';
const LEAD_PRE_UPLOAD = '/leads/preupload';
export const LINE_PRE_UPLOAD = '/estimates/services/preupload';

/**
 * Makes a `uuid` from a picture's path, by which the queue recognises a second edit. The `uuid` in a list changes with
 * each start of the app.
 */
export const uuidOf = (path: string) => `picture_${digest(path)}`;
/** Name under which the device keeps what is being drawn on a picture. */
export const drawingOn = (uuid?: string) => `drawing ${uuid}`;

export const paintRequest: UploadRequest = {
  requestUrl: PAINT_PATH,
  requestPayload: {},
  filesAttachedAlias: 'files',
  parseFilesSeparately: true,
};

const isOfReport = (path: string) => rowOf(path).uploads === 'report';

/** Whether a file that is uploaded to this path belongs to no record until a save or a report names it. */
export const isPreUpload = (path: string) => {
  const { uploads } = rowOf(path);
  return uploads === 'form' || uploads === 'draft' || uploads === 'report';
};

/** Whether the server adds a file that is uploaded to this path to a record that is there. */
export const isOfRecord = (path: string) => rowOf(path).uploads === 'record';

/** Key of the held images of an upload request. Without an id in the request, each call gives a new key. */
export function provideUniqBackupMapKey(request?: Partial<UploadRequest> | null): string {
  if (!request?.requestUrl) return '';
  const path = request.requestUrl.replace(/^\/estimates\/preupload/, '/estimates/upload');
  const members = ['serviceId', 'service', 'estimate_service_id', 'id', 'lead_id', 'estimate_id'];
  const id = members.map((member) => request.requestPayload?.[member]).find(Boolean);
  return `${path}_${id ?? Date.now()}`;
}

// ── files of records that are still to be saved ──

const namesFound = new WeakMap<object, Set<string>>();

/**
 * The file names in a value: the last part of each text. They are cached, as each held file is looked for in each
 * queued save.
 */
function fileNamesIn(value: object): Set<string> {
  let names = namesFound.get(value);
  if (!names) {
    names = new Set();
    JSON.stringify(value, (_, member) => {
      if (typeof member === 'string') names!.add(member.slice(member.lastIndexOf('/') + 1));
      return member;
    });
    namesFound.set(value, names);
  }
  return names;
}

const mentions = (value: object, { fileName, uuid }: HeldFile) =>
  fileNamesIn(value).has(fileName) || fileNamesIn(value).has(uuid);

/** Whether a file was picked for this line. */
export const isLineOf = ({ body, note }: FileEntry, line: Payload) =>
  body.serviceId
    ? String(line.tempId) === String(body.serviceId)
    : !!note.key && line.backupImagesKey === note.key;

/**
 * Finds the queued request that saves the form in which a file was picked. `requests` are all that wait, oldest first.
 */
export function saveOf(file: FileEntry, requests: Save[], ids: ServerIds): Save | undefined {
  if (!isPreUpload(file.path) || isOfReport(file.path)) return undefined;
  const isNamedBy = ({ body }: Save) => mentions(body, file.item.files[0]);
  const hasKey = ({ item }: Save) =>
    !!file.note.key && 'nextToSync' in item && item.nextToSync?.backupImagesKey === file.note.key;

  if (file.path === LEAD_PRE_UPLOAD) {
    const { clients, lead } = SyncEndpoints;
    const creations = requests.filter(
      ({ path }) => path === clients.create || path === lead.create,
    );
    return creations.find(isNamedBy) ?? creations.find(hasKey);
  }
  // the latest save counts, as its lines take the place of those in earlier saves
  const latestFirst = [...requests].reverse();
  const saves = latestFirst.filter(({ path }) => isProjectSave(path));
  if (file.path === LINE_PRE_UPLOAD) {
    const added = latestFirst.filter(({ path }) => path === SyncEndpoints.estimates.addWork);
    const hasLine = ({ body }: Save) => linesOf(body).some((line) => isLineOf(file, line));
    return [...saves, ...added].find(hasLine);
  }
  const leadOf = ({ lead_id, tmp_lead_id }: Payload) =>
    serverName(`lead_${lead_id || tmp_lead_id}`, ids);
  return saves.find((save) => leadOf(save.body) === leadOf(file.body) || hasKey(save));
}

/** Whether the client may see a held file. The user may have hidden it in the form after it was held. */
export function isShown({ item }: FileEntry, save: Payload): boolean {
  const [file] = item.files;
  const hidden = [save, ...linesOf(save)].flatMap((line) => [
    ...[line.hidden_files, line.hidden_photos],
    ...[line.pre_uploaded_files, line.pre_uploaded_client_files, line.files].map((list) =>
      listIn(list).filter((entry) => entry?.show_client === false),
    ),
  ]);
  return file.show_client && !mentions(hidden, file);
}

/** Adds the file of a line to the save that names the line. The file is on the server by now. */
export function withLineFile(save: Payload, file: FileEntry, path: string, site: string): Payload {
  const { name, type } = file.item.files[0];
  const show_client = isShown(file, save);
  const add = (list: unknown) => [...listIn<unknown>(list).filter((it) => it !== path), path];
  const uploaded = { file: site + path, filepath: path, isNew: true, name, type, show_client };
  const named = mapLines(save, (line) => {
    if (!isLineOf(file, line)) return line;
    const others = listIn(line.pre_uploaded_files).filter(({ filepath }) => filepath !== path);
    return { ...line, files: add(line.files), pre_uploaded_files: [...others, uploaded] };
  });
  for (const key of show_client ? ['estimate_pdf_files'] : ['hidden_files', 'hidden_photos']) {
    named[key] = add(named[key]);
  }
  return named;
}

/** Upload request that brings a file straight to the record that its save has made. */
export function uploadAfter(file: FileEntry, save: Payload, made: Payload): UploadRequest {
  const { client_id, lead_id, estimate_id } = made;
  if (file.path === LEAD_PRE_UPLOAD) {
    return { ...getUploadRequest('lead')!, requestPayload: { client_id, lead_id } };
  }
  const requestPayload = { client_id, lead_id, estimate_id };
  if (file.path !== LINE_PRE_UPLOAD) return { ...getUploadRequest('estimate')!, requestPayload };
  const serviceId = linesOf(save).find((line) => isLineOf(file, line))?.tempId;
  return { ...getUploadRequest('service')!, requestPayload: { ...requestPayload, serviceId } };
}

// ── photos of reports ──

/** Upload request for the photos of a report at this path. Fails for any other path. */
export function photoRequestOf(path: string): UploadRequest {
  return { ...paintRequest, requestUrl: photosOf(path)!.upload };
}

/** Whether a call at this path takes its photos along, in a form. */
export const isForm = (path: string) => photosOf(path)?.upload === path;

/** Body of a report with its photos: those on the server by their paths, those that are held by their `uuid`s. */
export const withPhotos = (path: string, body: Payload, photos: string[]): Payload => ({
  ...body,
  [photosOf(path)!.member]: photos,
});

/** Photos that the body of a report names, as `withPhotos` has put them there. */
export const photosIn = ({ path, body }: Call): string[] => {
  const photos = photosOf(path);
  return listIn(photos && body[photos.member]);
};

/** Body of a report with the server's paths of its photos. A photo that the user has given up since is left out. */
export function withPhotoPaths(
  { path, body }: Call,
  photos: Pick<FileEntry, 'item' | 'note'>[],
): Payload {
  if (!photosOf(path) || isForm(path)) return body;
  const pathOf = (photo: string) =>
    serverPathOf(photo) || photos.find(({ item }) => item.files[0].uuid === photo)?.note.path;
  const paths = photosIn({ path, body }).map(pathOf);
  return withPhotos(path, body, paths.filter((it) => !!it) as string[]);
}

// ── files on their records ──

export type StoredFile = Partial<FileRow> & { filepath: string };

/** Whether the server adds a file that is uploaded to this path to an estimate, or to one of its lines. */
export const isOfEstimate = (path: string) =>
  path === '/estimates/upload' || path === '/estimates/services/upload';

/** Path by which the server gives the record of an upload; undefined when a repeat of the upload does no harm. */
export function recordPath({ path, body }: Call, today: string): string | undefined {
  if (path === '/leads/upload') return `/leads/fetch/${body.lead_id ?? body.Lead_id}`;
  if (path === '/jobs/upload') return `/jobs/fetch/${body.id}/${today}`;
  if (!isOfEstimate(path) && path !== '/workorders/upload') return undefined;
  if (body.estimate_id) return `/estimates/fetch/${body.estimate_id}`;
  return body.lead_id ? `/project/details/${body.lead_id}` : undefined;
}

/** The files of a record among which an upload would be listed. */
export function filesAt({ path, body }: Call, data: Payload = {}): StoredFile[] {
  const record = (data.estimate ?? data) as Partial<Estimate> & Payload;
  const ofLine = (lines: unknown, id: unknown) => {
    const all = linesOf({ items: lines });
    const found = all.filter((line) => `${line.id}` === `${id}` || `${line.tempId}` === `${id}`);
    return (found.length ? found : all).flatMap((line) => listIn(line.files));
  };
  const lists: Record<string, () => unknown> = {
    '/leads/upload': () => data.files,
    '/jobs/upload': () =>
      body.service ? ofLine(data.estimate_services, body.service) : data.files,
    '/workorders/upload': () => record.payment_files,
    '/estimates/upload': () =>
      body.invoice_id ? record.client_files_invoices : record.client_files,
    '/estimates/services/upload': () =>
      ofLine(record.estimates_service, body.estimate_service_id || body.serviceId),
  };
  return listIn<string | FileRow>(lists[path]()).map((file) =>
    typeof file === 'string' ? { filepath: serverPathOf(file) } : file,
  );
}

/** Call that hides an uploaded file in the client's documents; undefined for files that clients never see. */
export function hiding({ path, body }: Call, filepath: string): Call | undefined {
  const hide = (kind: string, id: unknown): Call => ({
    path: `/${kind}s/hide_photo`,
    body: { [`${kind}_id`]: id, show: false, path: filepath },
  });
  if (path === '/leads/upload') return hide('lead', body.lead_id ?? body.Lead_id);
  if (path === '/workorders/upload') return hide('workorder', body.id);
  if (!isOfEstimate(path)) return undefined;
  return body.invoice_id ? hide('invoice', body.invoice_id) : hide('estimate', body.estimate_id);
}

/** Call that deletes an uploaded file; undefined when the record doesn't tell the file's id. */
export function deleting({ path, body }: Call, { id, filepath }: StoredFile): Call | undefined {
  if (path === '/jobs/upload')
    return { path: '/jobs/delete_file', body: { file: filepath, id: body.id } };
  return id ? { path: `/files/${id}/delete`, body: {} } : undefined;
}
