import type { FileRow } from '../../../../server/media/records';
import { newFileKey } from '../../core/files';
import type { MediaFile } from '../../core/media-file';
import type { Raw } from './raw';

/** Puts the company's address before a path on the server; any other address stays. */
export function fullAddress(path: string | null | undefined, companyUrl: string): string {
  return path?.startsWith('uploads') ? companyUrl + path : (path ?? '');
}

/** Reads a file of the company's server. `key` identifies it on the screen. */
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
