/** Accepts the files of an upload, and makes the reply for each. */
import { addDays, today } from '../core/clock.ts';
import { type CallRequest, Refusal, type SentFile, sentFiles } from '../core/domain.ts';
import type { Store } from '../core/store.ts';
import { company } from '../company/company.ts';
import {
  addFile,
  fileRow,
  files,
  filesOf,
  type Owner,
  removeFile,
  type StoredFile,
} from './files.ts';
import type { FileRow } from './records.ts';

/** Number of days after which an uploaded file without a record is removed. */
const UNCLAIMED_DAYS = 30;

type Refused = Pick<FileRow, 'name' | 'filename' | 'original_filename' | 'error'>;

/**
 * Stores the uploaded files and returns an entry for each, in the order sent. Without an owner they wait for a save
 * that claims them.
 */
export function takeFiles(
  request: CallRequest,
  client: number,
  owner?: Owner,
): (FileRow | Refused)[] {
  const { store, user, web, body } = request;
  removeUnclaimed(store);
  const had = owner ? filesOf(store, owner) : [];
  return sentFiles(body).map((sent) => {
    try {
      checkSize(store, sent);
      const file =
        had.find((former) => isRepeat(request, sent, former)) ??
        addFile(store, { ...sent, uploader: user.id, client, owner });
      return fileRow(file, web);
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      const { name } = sent;
      return { name, filename: name, original_filename: name, error: error.message };
    }
  });
}

export function checkSize(store: Store, { bytes }: SentFile): void {
  if (bytes.length > company(store).max_file_size * 1024) {
    throw new Refusal(413, 'This file is too large');
  }
}

/** Whether a file was uploaded before: a device that didn't get the answer sends the same file again. */
export function isRepeat({ store, user }: CallRequest, sent: SentFile, file: StoredFile): boolean {
  if (file.uploader !== user.id || file.sentName !== sent.name) return false;
  const bytes = store.contents(file.paint?.source ?? file.path);
  return !!bytes && Buffer.compare(bytes, sent.bytes) === 0;
}

function removeUnclaimed(store: Store): void {
  const oldest = addDays(today(), -UNCLAIMED_DAYS);
  for (const file of store.list(files, { ownerId: null })) {
    if (file.created_at < oldest) removeFile(store, file);
  }
}
