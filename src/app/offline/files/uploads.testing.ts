import { HttpBackend, HttpXhrBackend } from '@angular/common/http';
import type { MediaFile } from '../../core/media-file';

/** A provider that sends uploads to the test's fake server, like all other requests. */
export const playedUploads = { provide: HttpXhrBackend, useExisting: HttpBackend };

/** A picked file that holds its own name as text. */
export function pickedFile(name: string, changes: Partial<MediaFile> = {}): MediaFile {
  const url = `data:text/plain;base64,${btoa(name)}`;
  return { uuid: `id ${name}`, name, ext: name.split('.')[1], url, show_client: true, ...changes };
}
