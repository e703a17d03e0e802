import type { FileRow } from '../../../../server/media/records';
import { newFileKey } from '../../core/files';
import type { MediaFile } from '../../core/media-file';
import type { Raw } from './raw';

/** A server's path is completed by the company's address; any other stays. */
export function fullAddress(path: string | null | undefined, companyUrl: string): string {
  return path?.startsWith('uploads') ? companyUrl + path : (path ?? '');
}

/** A file of the company's server. `key` tells it apart on the screen. */
export function createImageFromNewBackendResponse(
  raw: Raw<FileRow>,
  companyUrl: string,
  key?: string,
): MediaFile {
  const url = fullAddress(raw.full_path, companyUrl);
  const name = raw.filename ?? '';
  const type = raw.type ?? '';
  return {
    uuid: key || raw.name || newFileKey(),
    name,
    fileName: name,
    ext: raw.extension ?? '',
    type,
    serverType: type,
    url,
    serverUrl: url,
    editedUrl: url,
    filepath: raw.full_path ?? '',
    show_client: true,
    id: raw.id ?? undefined,
    client_id: raw.client_id ?? undefined,
    createdAt: raw.created_at || '',
    updatedAt: raw.updated_at || '',
    paintId: Number(raw.id),
    paintSourcePath: raw.full_path ?? '',
    paintSourceData: '',
    deg: 0,
    width: null,
    height: null,
    crop: [],
    steps: [{ url: '', deg: 0 }],
  };
}
