import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { readFileAsDataURL } from '../../core/bytes';
import { extensionOfName } from '../../core/files';
import type { Reply } from '../../core/http.service';
import { ConfigService } from '../../company/config.service';
import type { Payload } from '../queue/offline-request';
import { CourierService } from '../replay/courier.service';
import { hasRefused, MARK, refusalMessage, Refused } from '../replay/outcome';
import type { UploadRequest } from '../queue/sync-endpoints';
import { Call, withServerIds } from '../queue/temporary-ids';
import type { HeldUploadRequest, Noted, ServerIds } from '../queue/waiting-work';
import { WaitingWorkService } from '../queue/waiting-work.service';
import {
  deleting,
  FileEntry,
  filesAt,
  hiding,
  isOfEstimate,
  isPreUpload,
  isShown,
  LINE_PRE_UPLOAD,
  PAINT_PATH,
  recordPath,
  StoredFile,
  uploadAfter,
  withLineFile,
} from './held-file';
import { Contents, digestOfBytes, HeldFilesService } from './held-files.service';
import { ImageBackupService } from './image-backup.service';
import { createFormData } from './upload-form';
import type { UploadedFile } from './upload.model';

/**
 * Sends held files and pictures for the replay, one file a request. Each step is noted in the file's entry before the
 * next begins, so that a replay goes on where another has ended.
 */
@Service()
export class ImageUploadSyncService {
  private readonly config = inject(ConfigService);
  private readonly translate = inject(TranslateService);
  private readonly courier = inject(CourierService);
  private readonly work = inject(WaitingWorkService);
  private readonly files = inject(HeldFilesService);
  private readonly backups = inject(ImageBackupService);

  /**
   * Uploads, paints and hides a file, and lets go of it. A file of an unsaved form stays until the form is saved. One
   * that the user has deleted meanwhile is deleted on the server.
   */
  async send(entry: FileEntry, ids: ServerIds): Promise<void> {
    const { item, note } = entry;
    const [file] = item.files;
    const call = withServerIds(entry, ids);
    const isSent = (held: Noted<HeldUploadRequest>) => held.note.mark === note.mark;
    if (note.isDeleted) {
      await this.delete(entry, call);
      await this.files.remove(isSent, note.owner);
      return;
    }
    const contents = await this.files.read(file);
    // the bytes go before the entry does
    if (!contents && !note.path) throw new Refused(this.translate.instant('x.fileLost'));

    if (contents) {
      const stored = await this.store(entry, call, contents);
      const isGone = !!note.record && stored.filepath !== note.path;
      if (isGone) await this.addToRecord(entry, note.record!, ids, contents.bytes);
      else if (!file.show_client) await this.hide(note.owner, call, stored.filepath);
      const filepath = isGone ? note.path! : stored.filepath;
      if (this.courier.canSend(note.owner))
        this.files.ended$.next({ file, stored: { ...stored, filepath } });
      if (isPreUpload(call.path)) return;
    }
    await this.files.remove(isSent, note.owner);
  }

  /**
   * Uploads the files of lines before their estimate, if the server has its lead, and returns the save that names them:
   * so the estimate arrives whole. A file that fails follows later, like all others.
   */
  async syncPreUpload(save: Payload, files: FileEntry[], ids: ServerIds): Promise<Payload> {
    const ofLines = files.filter(({ path }) => path === LINE_PRE_UPLOAD);
    const keys = ofLines.length ? await this.backups.getHoldsForPreupload('firstLine') : [];
    let body = save;
    for (const entry of ofLines.filter(({ note }) => keys.includes(note.key ?? ''))) {
      try {
        const contents = await this.files.read(entry.item.files[0]);
        if (!contents) continue;
        const { filepath } = await this.store(entry, withServerIds(entry, ids), contents);
        body = withLineFile(body, entry, filepath, this.config.url());
      } catch (error) {
        console.error('Error while sync files to preupload: ', error);
      }
    }
    return body;
  }

  /** Directs held files to the record that the server has made for them, with the ids in `made`. */
  async redirect(files: FileEntry[], save: Payload, made: Payload): Promise<void> {
    for (const entry of files) {
      const { owner, at, key = '' } = entry.note;
      const uploadRequest = uploadAfter(entry, save, made);
      const isHidden = !isShown(entry, save);
      const change = ({ item, note }: Noted<HeldUploadRequest>): Noted<HeldUploadRequest> => {
        if (note.at !== at) return { item, note };
        const file = isHidden ? { ...item.files[0], show_client: false } : item.files[0];
        // it was the form's upload that the server has refused
        const untried = { refusal: undefined, isClash: undefined, unanswered: undefined };
        return { note: { ...note, ...untried }, item: { ...item, uploadRequest, files: [file] } };
      };
      await this.work.edit('uploadRequests', (own) => own.map(change), owner);
      if (!this.courier.canSend(owner)) continue;
      await this.backups.changeBranchUploadRequest(key, uploadRequest);
      await this.backups.deletePreuploadBackupImagesKeysFromStorage(key, 'firstLine');
      await this.backups.deletePreuploadBackupImagesKeysFromStorage(key, 'secondLine');
    }
  }

  /** Makes sure that the server has a file once, and as it looks now. */
  private async store(entry: FileEntry, call: Call, contents: Contents): Promise<StoredFile> {
    let { sent } = entry.note;
    let stored = await this.find(entry, call);
    if (!stored) {
      const bytes = contents.origin ?? contents.bytes;
      sent = await digestOfBytes(bytes);
      await this.work.addNote(entry, { sent, path: undefined });
      stored = await this.upload(entry, call, bytes, sent);
    }
    await this.work.addNote(entry, { path: stored.filepath });

    // also a new picture that was edited again after it had left
    if (sent !== (await digestOfBytes(contents.bytes))) {
      await this.work.addNote(entry, { sent: '' }); // whatever the server shows now, it is painted over
      // one that has been deleted meanwhile is a new picture now, which its record doesn't have
      const { filepath } = await this.saveFile(entry, stored.filepath, contents);
      if (filepath) return { ...stored, filepath };
    }
    return stored;
  }

  /** Adds an edited picture to its record as a new one, after a colleague has deleted the picture that was edited. */
  private async addToRecord(
    entry: FileEntry,
    uploadRequest: UploadRequest,
    ids: ServerIds,
    bytes: Blob,
  ): Promise<void> {
    const { requestUrl: path, requestPayload: body } = uploadRequest;
    const call = withServerIds({ path, body }, ids);
    const upload = { ...entry, item: { ...entry.item, uploadRequest } };
    const { filepath } = await this.upload(upload, call, bytes, await digestOfBytes(bytes));
    if (!entry.item.files[0].show_client) await this.hide(entry.note.owner, call, filepath);
  }

  /** Finds a file that the server has already, after an upload without an answer or by a save that has claimed it. */
  private async find({ item, note }: FileEntry, call: Call): Promise<StoredFile | undefined> {
    const known = note.path ? { filepath: note.path } : undefined;
    const path = recordPath(call, new Date().toLocaleDateString('sv'));
    if (!path || note.sent === undefined) return known;

    const { data } = await this.courier.get<Reply<Payload>>(note.owner, path);
    const files = filesAt(call, data).filter(({ filepath }) => !note.kept?.includes(filepath));
    const named = files.find(({ filepath }) => filepath === note.path);
    if (named) return named;
    const { name } = item.files[0];
    for (const file of files.reverse()) {
      const { original_filename, filepath } = file;
      const mayBeIt = original_filename
        ? original_filename === name
        : extensionOfName(filepath) === extensionOfName(name);
      const bytes =
        mayBeIt && (await this.courier.download(note.owner, this.config.url() + filepath));
      if (bytes && (await digestOfBytes(bytes)) === note.sent) return file;
    }
    return undefined;
  }

  /** Deletes a file on the server, if that has it. */
  private async delete(entry: FileEntry, call: Call): Promise<void> {
    const { owner, mark } = entry.note;
    const stored = await this.find(entry, call).catch((failure) => {
      // the file has gone with its record
      if (hasRefused(failure)) return undefined;
      throw failure;
    });
    const deletion = stored && deleting(call, stored);
    if (deletion) await this.courier.post(owner, deletion.path, { ...deletion.body, [MARK]: mark });
  }

  private async upload(
    entry: FileEntry,
    call: Call,
    blob: Blob,
    sent: string,
  ): Promise<StoredFile> {
    const { uploadRequest, files } = entry.item;
    const [{ name, uuid }] = files;
    const { firstTry, at } = entry.note;
    // for a try that arrives late, and the repeat that a browser makes by itself when a connection breaks
    const mark = { [MARK]: firstTry?.sent === sent ? firstTry.mark : `${uuid} ${sent} ${at}` };
    const alias = uploadRequest.filesAttachedAlias || 'files';
    const asText = async () => {
      const url = await readFileAsDataURL(blob);
      return Object.fromEntries(Object.keys(call.body).map((field) => [field, url]));
    };
    const form = uploadRequest.parseFilesSeparately
      ? createFormData({ ...call.body, ...mark }, { alias, files: [{ blob, name }] })
      : createFormData(await asText());

    type Data = UploadedFile | UploadedFile[];
    const data = await this.courier.upload<Data>(entry.note.owner, call.path, form);
    const [file] = [data].flat();
    if (!file || file.error) throw new Refused(refusalMessage(file && { error: file.error }));
    return { filepath: '', ...file };
  }

  private async saveFile(
    { item, note }: FileEntry,
    file_url: string,
    contents: Contents,
  ): Promise<Partial<UploadedFile>> {
    const { objects, paint_id } = contents.painting ?? {};
    const form = createFormData({ file_url });
    form.append('file', contents.bytes, item.files[0].name);
    if (objects) form.append('objects', JSON.stringify(objects));
    if (paint_id) form.append('paint_id', JSON.stringify(paint_id));
    return (
      (await this.courier.upload<UploadedFile | undefined>(note.owner, PAINT_PATH, form)) ?? {}
    );
  }

  private async hide(owner: string, upload: Call, filepath: string): Promise<void> {
    const body = { ...upload.body };
    if (isOfEstimate(upload.path) && !body.estimate_id) {
      type Project = Reply<{ estimate?: Payload }>;
      const { data } = await this.courier.get<Project>(owner, `/project/details/${body.lead_id}`);
      body.estimate_id = data.estimate?.estimate_id;
    }
    const call = hiding({ ...upload, body }, filepath);
    if (call) await this.courier.post(owner, call.path, call.body);
  }
}
