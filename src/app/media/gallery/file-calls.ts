import type { GalleryItem } from './gallery-item';

export type ProjectStage = 'lead' | 'estimate' | 'workorder' | 'invoice';

/** Whose files they are: a record's, or those of an estimate's line. */
export interface FilesInfo {
  entityType?: ProjectStage;
  entityId?: number;
  estimateId?: number;
  service?: unknown;
  serviceId?: number | string;
  /** Whether the client sees the files that are added. */
  showFiles?: boolean;
  /** Of a job whose files aren't to be deleted from here. */
  estimate_services?: unknown[];
}

export interface DeleteRequest {
  /** The server takes either; the call goes as a post, which can wait for the network under its mark. */
  method?: 'post' | 'get';
  /** With places such as ":id". */
  url?: string;
  /** The file's fields that fill them. */
  urlParams?: (keyof GalleryItem)[];
  /** An empty `file` or `name` gets the file's path. */
  body?: Record<string, unknown>;
}

export interface FileCall {
  path: string;
  body: object;
}

const JOB_DELETE = '/jobs/delete_file';

/** None where no record of the server has the file: then its screen saves the choice. */
export function hideCall(path: string, show: boolean, info: FilesInfo = {}): FileCall | undefined {
  const { entityType, entityId, estimateId, service } = info;
  const [kind, id] =
    entityType && entityId ? [entityType, entityId] : ['estimate', service && estimateId];
  if (!path || !id) return undefined;
  return { path: `/${kind}s/hide_photo`, body: { [`${kind}_id`]: id, show, path } };
}

/** By the screen's template, if the file has what that asks for; else as a file of the job `fwId`. */
export function deleteCall(
  item: GalleryItem,
  template?: DeleteRequest,
  fwId?: number,
): FileCall | undefined {
  const file = item.filepath;
  if (!file) return undefined;
  const ofJob = { file, id: fwId };
  const params = template?.urlParams ?? [];
  if (!template || !params.every((name) => item[name])) {
    return fwId ? { path: JOB_DELETE, body: ofJob } : undefined;
  }
  const body: Record<string, unknown> = { ...(template.body ?? ofJob) };
  for (const name of ['file', 'name']) if (name in body) body[name] ||= file;
  const fill = (url: string, name: keyof GalleryItem) => url.replace(`:${name}`, `${item[name]}`);
  return { path: params.reduce(fill, template.url || JOB_DELETE), body };
}
