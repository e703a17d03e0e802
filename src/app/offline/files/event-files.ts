// Part of the app's interface, not used by its screens.

import { cutUrlToServerPath } from '../../core/files';

/** A file of a job's line. */
export interface ServiceFile {
  full_path: string;
  /** Address to show: an object URL of the file's content, or its server address when that can't be had. */
  serverUrl?: string;
  editedUrl?: string;
  loading?: boolean;
}

/** A file of a job itself, not of one of its lines. */
export interface ServiceImage extends Required<ServiceFile> {
  client_id: number;
  filename: string;
  /** File name without the extension. */
  name: string;
  ext: string;
  mime_type: string;
  path: string;
  url: string;
}

interface EventLine {
  is_bundle?: number;
  files?: ServiceFile[];
  items?: { files?: ServiceFile[] }[];
}

/** Members of a job that have to do with files. */
export interface EventWithFiles {
  /** The job's own files: the server's paths, until they are turned into records. */
  files?: (string | ServiceImage)[];
  estimate_services?: EventLine[];
  services?: EventLine[];
}

/** Files of a job's lines. The files of a bundle are those of its items. */
export function lineFilesOf(event: EventWithFiles): ServiceFile[] {
  return (event.estimate_services ?? event.services ?? [])
    .flatMap((line) => (line.is_bundle === 1 ? (line.items ?? []) : [line]))
    .flatMap(({ files }) => files ?? []);
}

const pictureTypes = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
]);

/** Makes the record of a file from the server's path or address. Fails for any other text. */
export function serviceImageOf(address: string, companyUrl: string): ServiceImage {
  const path = cutUrlToServerPath(address);
  const parts = path.split('/');
  if (parts[0] !== 'uploads') throw new Error(`Error while creating service image: ${address}`);
  const filename = parts.at(-1)!;
  const [, name = filename, ext = ''] = /^(.*)\.([^.]*)$/.exec(filename) ?? [];
  const url = companyUrl + path;
  return {
    client_id: Number(parts[2]),
    filename,
    name,
    ext,
    mime_type: pictureTypes.get(ext) ?? 'application/octet-stream',
    path,
    full_path: path,
    url,
    serverUrl: url,
    editedUrl: url,
    loading: false,
  };
}
