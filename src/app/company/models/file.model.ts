/*
 * Turns two shapes of server file record into one app model, giving each result a fresh key from
 * `newFileKey`.
 */
import type { FileRow } from '../../../../server/media/records';
import { extensionOfName, newFileKey } from '../../core/files';
import type { MediaFile } from '../../core/media-file';
import type { Raw } from './raw';

/** A file of the company's server, for lists and the gallery. */
export interface FileModel extends Partial<Omit<MediaFile, 'id'>> {
  id?: number | null;
}

export type RawFile = Raw<FileRow>;

/**
 * One path fills both `filepath` and `file`; a null `checked` becomes undefined, which leaves the
 * visibility open.
 */
export function leadFile(raw: RawFile): FileModel {
  return {
    uuid: newFileKey(),
    id: raw.id,
    filepath: raw.full_path ?? '',
    file: raw.full_path ?? '',
    name: raw.original_filename ?? '',
    ext: raw.extension ?? '',
    type: raw.mime_type ?? '',
    show_client: raw.checked ?? undefined,
  };
}

/**
 * Derives `ext` from the name, and a missing `checked` counts as false here.
 */
export function estimateFile(raw: RawFile): FileModel {
  return {
    uuid: newFileKey(),
    id: raw.id,
    file: raw.filepath ?? '',
    name: raw.name ?? '',
    ext: extensionOfName(raw.name),
    show_client: raw.checked ?? false,
  };
}
