import { filledPath, type PathTemplate, type WaitingPath } from '../../offline/calls';
import type { Payload } from '../../offline/queue/offline-request';
import type { GalleryItem } from './gallery-item';

export type ProjectStage = 'lead' | 'estimate' | 'workorder' | 'invoice';

/** The record that the files belong to, or the line of an estimate. */
export interface FilesInfo {
  entityType?: ProjectStage;
  entityId?: number;
  estimateId?: number;
  service?: unknown;
  serviceId?: number | string;
  /** Whether the client sees the added files. */
  showFiles?: boolean;
  /** Lines of a job, whose files can't be deleted here. */
  estimate_services?: unknown[];
}

export interface DeleteRequest {
  /**
   * HTTP method of the screen's request. It has no effect: the request is always a post, which can wait for the network
   * with an idempotency key.
   */
  method?: 'post' | 'get';
  /** Path with placeholders such as ":id". */
  url?: PathTemplate;
  /** Fields of the file that replace the placeholders. */
  urlParams?: (keyof GalleryItem)[];
  /** Body of the request. An empty `file` or `name` is replaced by the file's path. */
  body?: Record<string, unknown>;
}

export interface FileCall {
  path: WaitingPath;
  body: Payload;
}

const JOB_DELETE = '/jobs/delete_file';

/**
 * Makes the request that shows a file to the client or hides it; undefined if no record on the server has the file:
 * then its screen saves the choice.
 */
export function hideCall(path: string, show: boolean, info: FilesInfo = {}): FileCall | undefined {
  const { entityType, entityId, estimateId, service } = info;
  const kind = entityType && entityId ? entityType : 'estimate';
  const id = entityType && entityId ? entityId : service && estimateId;
  if (!path || !id) return undefined;
  return { path: `/${kind}s/hide_photo`, body: { [`${kind}_id`]: id, show, path } };
}

/**
 * Makes the request that deletes a file: from the screen's template, if the file has the fields for it, else as a file
 * of the job `fwId`.
 */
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
  const valueOf = (name: string) => item[params.find((param) => param === name)!];
  return { path: filledPath(template.url || JOB_DELETE, valueOf), body };
}
