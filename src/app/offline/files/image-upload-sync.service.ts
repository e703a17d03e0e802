import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { readable } from '../../core/alert/alert.model';
import { AlertService } from '../../core/alert/alert.service';
import { readFileAsDataURL } from '../../core/bytes';
import { DataStoreService } from '../../core/data-store.service';
import { extensionOfName } from '../../core/files';
import type { Reply } from '../../core/http.service';
import { isRecord, isTemporaryId } from '../../core/records';
import { ConfigService } from '../../company/config.service';
import { rowOf } from '../calls';
import type { Payload } from '../queue/offline-request';
import { linesOf } from '../queue/save-body';
import { CourierService } from '../replay/courier.service';
import { userOf } from '../cache/own-records';
import { readDrafts } from '../input/drafts-on-device';
import { KeptInputService } from '../input/kept-input.service';
import { MARK, noneIfRefused, refusalMessage, Refused } from '../replay/outcome';
import type { UploadRequest } from '../queue/sync-endpoints';
import { Call, withServerIds } from '../queue/temporary-ids';
import type { HeldUploadRequest, Noted, ServerIds } from '../queue/waiting-work';
import { WaitingWorkService } from '../queue/waiting-work.service';
import {
  deleting,
  drawingOn,
  FileEntry,
  filesAt,
  hiding,
  isLineOf,
  isOfEstimate,
  isPreUpload,
  isShown,
  LINE_PRE_UPLOAD,
  PAINT_PATH,
  recordPath,
  StoredFile,
  uploadAfter,
  uuidOf,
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
  private readonly alert = inject(AlertService);
  private readonly config = inject(ConfigService);
  private readonly data = inject(DataStoreService);
  private readonly kept = inject(KeptInputService);
  private readonly translate = inject(TranslateService);
  private readonly courier = inject(CourierService);
  private readonly work = inject(WaitingWorkService);
  private readonly files = inject(HeldFilesService);
  private readonly backups = inject(ImageBackupService);

  /**
   * Brings a held file to the server, and removes it from the queue. A file of a form that isn't saved yet stays until the
   * form is saved. A file that the user has deleted since it left the device is deleted on the server.
   */
  async send(waiting: FileEntry, ids: ServerIds): Promise<void> {
    const entry = waiting.note.isDeleted ? waiting : await this.followDraft(waiting, ids);
    const { item, note } = entry;
    const call = withServerIds(entry, ids);
    const isSent = (held: Noted<HeldUploadRequest>) => held.note.mark === note.mark;
    if (note.isDeleted) {
      await this.delete(entry, call);
      await this.files.remove(isSent, note.owner);
      return;
    }
    const contents = await this.files.read(item.files[0]);
    // `remove` deletes the content before the entry. If the app has ended between the two, the server has the file. Of a
    // first upload that was answered, only the record tells that.
    if (!contents && !note.path && !(await this.find(entry, call)))
      throw new Refused(this.translate.instant('x.fileLost'));
    const sent = contents && (await this.sendContents(entry, call, ids, contents));
    // what the user was drawing on it when the app ended
    if (sent) await this.kept.move(drawingOn(item.files[0].uuid), drawingOn(uuidOf(sent.filepath)));
    if (!sent || !isPreUpload(call.path)) {
      sent?.tell();
      await this.files.remove(isSent, note.owner);
      return;
    }
    // Another device may have saved the draft during the upload, and so without this file. If nobody can tell, the file is on the
    // server all the same.
    const followed = await this.followDraft(entry, ids, sent.filepath).catch(() => entry);
    // The screens hear of one path only: with that of the draft, the estimate would show the file a second time.
    if (followed === entry) sent.tell();
    else await this.send(followed, ids);
  }

  /** Adds a picture on which a colleague has drawn meanwhile as a new one, so that both drawings stay. */
  async addBeside(entry: FileEntry, ids: ServerIds): Promise<void> {
    const { item, note } = entry;
    const contents = await this.files.read(item.files[0]);
    if (!contents) throw new Refused(this.translate.instant('x.fileLost'));
    await this.addToRecord(entry, note.record!, ids, contents.bytes);
    await this.files.remove(({ note: { mark } }) => mark === note.mark, note.owner);
    if (this.courier.canSend(note.owner))
      this.alert.info(readable(this.translate.instant('a.addedBesideOther')));
  }

  /**
   * Uploads a file, with what was drawn on it, and hides it from the client if need be. Gives the file's path on the server, and
   * what tells the screens of it.
   */
  private async sendContents(
    entry: FileEntry,
    call: Call,
    ids: ServerIds,
    contents: Contents,
  ): Promise<{ filepath: string; tell: () => void }> {
    const { item, note } = entry;
    const [file] = item.files;
    const stored = await this.store(entry, call, contents);
    // Olivia has drawn on a picture that Marcus has deleted since: the server has stored hers as another one
    const isNewPicture = !!note.record && stored.filepath !== note.path;
    if (isNewPicture) await this.addToRecord(entry, note.record!, ids, contents.bytes);
    else if (!file.show_client) await this.hide(note.owner, call, stored.filepath);
    // the screens know the picture by the path that it had
    const filepath = isNewPicture ? note.path! : stored.filepath;
    const tell = () => {
      if (this.courier.canSend(note.owner))
        this.files.ended$.next({ file, stored: { ...stored, filepath } });
    };
    return { filepath: stored.filepath, tell };
  }

  /**
   * Uploads the files of an estimate's lines before the estimate, if the server has its lead, and returns the save with their
   * paths: so the estimate arrives with its files. A file that fails is uploaded after the save, like all others.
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
        // what the server has refused was the upload to the form, not to this record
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

  /**
   * Directs a draft's file to the estimate that another device has made of the draft, if there is one: Olivia takes photos in a
   * garden, and saves the estimate at her desk before her phone has sent them. Gives the entry as it is then. `uploaded`: where the
   * server has the file, if that was just sent to the draft.
   */
  async followDraft(entry: FileEntry, ids: ServerIds, uploaded?: string): Promise<FileEntry> {
    const { path, item, note } = entry;
    const { lead_id } = withServerIds(entry, ids).body;
    const isOfDraft = rowOf(path).uploads === 'draft' && !!lead_id && !isTemporaryId(lead_id);
    if (!isOfDraft || note.path) return entry;
    type Project = Reply<{ estimate?: Payload }>;
    const project = await this.courier
      .get<Project>(note.owner, `/project/details/${lead_id}`)
      .catch(noneIfRefused);
    const { estimate_id, client_id, estimates_service, user } = project?.data?.estimate ?? {};
    if (!estimate_id || (uploaded && JSON.stringify(project).includes(uploaded))) return entry;
    const save = { estimates_service };
    const lines = linesOf(save);
    // the line of a photo may be gone, or only on this device
    if (path === LINE_PRE_UPLOAD && !lines.some((line) => isLineOf(entry, line))) return entry;
    // a colleague may have made an estimate of their own
    const isOwn = isRecord(user) && String(user['id']) === userOf(note.owner);
    const isInDraft = await readDrafts(this.data);
    if (!isOwn && !lines.some(({ tempId }) => !!tempId && isInDraft(String(tempId)))) return entry;
    const made = { client_id, lead_id, estimate_id };
    await this.redirect([entry], save, made);
    const uploadRequest = uploadAfter(entry, save, made);
    const { requestUrl, requestPayload } = uploadRequest;
    return { ...entry, path: requestUrl, body: requestPayload, item: { ...item, uploadRequest } };
  }

  /** Makes sure that the server has a file once, and a picture with what was drawn on it last. */
  private async store(entry: FileEntry, call: Call, contents: Contents): Promise<StoredFile> {
    let { sent } = entry.note;
    let stored = await this.find(entry, call);
    if (!stored) {
      const bytes = contents.origin ?? contents.bytes;
      const isRepeat = sent !== undefined;
      sent = await digestOfBytes(bytes);
      await this.work.addNote(entry, { sent, path: undefined });
      stored = await this.upload(entry, call, bytes, sent);
      if (isRepeat && (await this.isDeleted(entry, call, stored.filepath)))
        stored = await this.upload(entry, call, bytes, sent, stored.filepath);
    }
    await this.work.addNote(entry, { path: stored.filepath });

    if (sent === (await digestOfBytes(contents.bytes))) return stored;
    // from now on the server may show the picture with the drawing or without it, and a repeat sends the drawing again
    await this.work.addNote(entry, { sent: '' });
    // the server gives the picture another path if it was deleted there meanwhile: see `sendContents`
    const { filepath } = await this.savePainting(entry, stored.filepath, contents);
    return filepath ? { ...stored, filepath } : stored;
  }

  /** Adds an edited picture to its record as a new one, after a colleague has deleted the picture, or drawn on it. */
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

  /**
   * Finds a file that the server has already. If the answer to its upload was lost, its record lists a file with this name and
   * these bytes.
   */
  private async find({ item, note }: FileEntry, call: Call): Promise<StoredFile | undefined> {
    const known = note.path ? { filepath: note.path } : undefined;
    const path = recordPath(call, new Date().toLocaleDateString('sv'));
    if (!path || note.sent === undefined) return known;

    const { data } = await this.courier.get<Reply<Payload>>(note.owner, path);
    const files = filesAt(call, data).filter(({ filepath }) => !note.kept?.includes(filepath));
    const atPath = files.find(({ filepath }) => filepath === note.path);
    if (atPath) return atPath;
    const { name } = item.files[0];
    for (const file of files.reverse()) {
      const { original_filename, filepath } = file;
      const mayBeSame = original_filename
        ? original_filename === name
        : extensionOfName(filepath) === extensionOfName(name);
      const bytes =
        mayBeSame && (await this.courier.download(note.owner, this.config.url() + filepath));
      if (bytes && (await digestOfBytes(bytes)) === note.sent) return file;
    }
    return undefined;
  }

  /**
   * Whether a file was deleted that the server has just given as the answer to a repeated upload. It answers that as the first
   * time: Diego has missed the answer, sees his photo twice, and deletes the one that is on the server.
   */
  private async isDeleted({ item, note }: FileEntry, call: Call, path: string): Promise<boolean> {
    if (await this.find({ item, note: { ...note, path } } as FileEntry, call)) return false;
    return !(await this.courier.download(note.owner, this.config.url() + path));
  }

  /** Deletes a file on the server, if that has it. */
  private async delete(entry: FileEntry, call: Call): Promise<void> {
    const { owner, mark } = entry.note;
    // a refusal: the record was deleted, and the file with it
    const stored = await this.find(entry, call).catch(noneIfRefused);
    const deletion = stored && deleting(call, stored);
    if (deletion) await this.courier.post(owner, deletion.path, { ...deletion.body, [MARK]: mark });
  }

  /** Uploads a file. `deleted`: the path that it got from an earlier try, if it was deleted there since. */
  private async upload(
    entry: FileEntry,
    call: Call,
    blob: Blob,
    sent: string,
    deleted = '',
  ): Promise<StoredFile> {
    const { uploadRequest, files } = entry.item;
    const [{ name, uuid }] = files;
    const { firstTry, at } = entry.note;
    // The server takes a mark once: an earlier try may arrive late, and a browser repeats a request whose connection breaks.
    const first = firstTry?.sent === sent ? firstTry.mark : `${uuid} ${sent} ${at}`;
    const mark = { [MARK]: first + deleted };
    const alias = uploadRequest.filesAttachedAlias || 'files';
    // an upload without files in its form has the picture in each of its members, as a data URL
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

  private async savePainting(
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
