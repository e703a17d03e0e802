import { isRecord } from '../../core/records';
import type { Payload } from './offline-request';

const FILE_LISTS = [
  ...['pre_uploaded_files', 'pre_uploaded_client_files', 'files', 'images', 'serviceimages'],
  ...['estimate_pdf_files', 'hidden_files', 'hidden_photos'],
];
const LINE_LISTS = ['estimates_service', 'items', 'bundles_services'];

export const listIn = <T = Payload>(value: unknown): T[] => (Array.isArray(value) ? value : []);

/** The "uploads/…" in a path or an address; "" for a file on the device. */
export function serverPathOf(address: unknown): string {
  return /^(?:https?:\/\/[^?]*?\/)?(uploads\/[^?]*)/.exec(String(address))?.[1] ?? '';
}

/** Applies `change` to the body of a save and to each of its lines, those in bundles too. */
export function mapLines(body: Payload, change: (line: Payload) => Payload): Payload {
  const changed = { ...change(body) };
  for (const key of LINE_LISTS.filter((key) => Array.isArray(body[key]))) {
    changed[key] = listIn(body[key]).map((line) => mapLines(line, change));
  }
  return changed;
}

export function linesOf(body: Payload): Payload[] {
  return LINE_LISTS.flatMap((key) => listIn(body[key])).flatMap((line) => [line, ...linesOf(line)]);
}

/** Leaves out the files that only the device has: the server can't use its paths, and the files follow on their own. */
export function withoutLocalFiles(body: Payload): Payload {
  const isOnServer = (file: unknown) =>
    (isRecord(file) ? [file.filepath, file.file] : [file]).some(serverPathOf);
  return mapLines(body, (line) => {
    const lists = FILE_LISTS.filter((key) => Array.isArray(line[key]));
    const cleaned = lists.map((key) => [key, listIn(line[key]).filter(isOnServer)]);
    return { ...line, ...Object.fromEntries(cleaned) };
  });
}
