import type { MediaFile } from '../../core/media-file';

/** A picked file that holds its own name as text. */
export function pickedFile(name: string, changes: Partial<MediaFile> = {}): MediaFile {
  const url = `data:text/plain;base64,${btoa(name)}`;
  return { uuid: `id ${name}`, name, ext: name.split('.')[1], url, show_client: true, ...changes };
}
