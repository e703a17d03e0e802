import { HttpBackend, HttpHandlerFn } from '@angular/common/http';
import { inject } from '@angular/core';
import type { MediaFile } from '../../core/media-file';
import { UPLOAD_BACKEND } from './upload-backend';

/** A provider: uploads go to the server that the test plays, like all other requests. */
export const playedUploads = {
  provide: UPLOAD_BACKEND,
  useFactory: (): HttpHandlerFn => {
    const backend = inject(HttpBackend);
    return (request) => backend.handle(request);
  },
};

/** A picked file that holds its own name as text. */
export function pickedFile(name: string, changes: Partial<MediaFile> = {}): MediaFile {
  const url = `data:text/plain;base64,${btoa(name)}`;
  return { uuid: `id ${name}`, name, ext: name.split('.')[1], url, show_client: true, ...changes };
}
