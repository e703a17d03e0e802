import type { FileRow } from '../../../../server/media/records';
import { extensionOfName } from '../../core/files';
import type { MediaFile } from '../../core/media-file';
import { filledPath, type PathTemplate, type WaitingPath } from '../../offline/calls';
import type { ProjectStage } from '../gallery/file-calls';

export type LibraryFile = Pick<FileRow, 'id' | 'name' | 'url' | 'type'>;

/** The record to which library files are copied. */
export interface FileLibraryConfig {
  entityType: ProjectStage;
  /** Id of the record. An unsaved estimate has none, and is identified by its client and its lead. */
  entityId?: number;
  clientId?: number;
  leadId?: number;
  /** Path of the request that makes a copy, with placeholders for the fields above and ":fileId". */
  fileLibraryRequestUrl?: PathTemplate;
}

export function parseRequestUrl(config: FileLibraryConfig, fileId: number): WaitingPath {
  const values: Record<string, unknown> = { ...config, fileId };
  const copyPath = `/files/:fileId/copy/${config.entityType}/:entityId` as const;
  return filledPath(config.fileLibraryRequestUrl || copyPath, (name) => values[name]);
}

/**
 * Makes a copy's entry for the strip. Until the server has made the copy, its `uuid` is the request's idempotency key.
 */
export function copyEntry(
  { id: libraryId, name, url, type }: LibraryFile,
  config: FileLibraryConfig,
  mark: string,
  copy?: Pick<FileRow, 'id' | 'filepath'>,
): MediaFile {
  const { entityType, entityId } = config;
  const call = { path: parseRequestUrl(config, libraryId), mark };
  return {
    uuid: copy ? String(copy.id) : mark,
    name,
    fileName: name,
    ext: extensionOfName(name),
    type,
    serverUrl: url,
    show_client: true,
    ...(copy && { id: copy.id, filepath: copy.filepath }),
    libraryFileData: { libraryId, entity: entityType, entityId, call },
    projectFileData: { entityType, entityId },
  };
}
