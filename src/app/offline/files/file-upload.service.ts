import { inject, Service, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { BehaviorSubject, filter, firstValueFrom, Subject, takeUntil } from 'rxjs';
import { AlertService } from '../../core/alert/alert.service';
import { stringIsObjectUrl } from '../../core/bytes';
import { CoreService } from '../../core/core.service';
import { FileUploadProgressService } from '../../core/file-upload-progress.service';
import { imageExtensions } from '../../core/files';
import { HttpService } from '../../core/http.service';
import { createLine } from '../../core/in-line';
import { NetworkService } from '../../core/network.service';
import type { MediaFile } from '../../core/media-file';
import { deepEqual, isRecord } from '../../core/records';
import { isStorageFull } from '../../core/storage-full';
import { TimeLimitInterceptor } from '../../core/time-limit.interceptor';
import { rowOf } from '../calls';
import { HeldCallsService } from '../queue/held-calls.service';
import { snapshot } from '../queue/offline-request';
import { ConfigService } from '../../company/config.service';
import { fullAddress } from '../../company/models/server-image';
import { currentOwner } from '../cache/own-records';
import { MARK } from '../replay/outcome';
import { isTemporaryName, namesIn } from '../queue/temporary-ids';
import { setUploadedFilesAmount } from '../queue/upload-amount';
import { isOfRecord, isPreUpload, PAINT_PATH, paintRequest } from './held-file';
import { Contents, contentsOf, HeldFilesService } from './held-files.service';
import { backupNameOf, ImageBackupService } from './image-backup.service';
import { ImagesNamesStateService } from './images-names-state.service';
import { uploadForm } from './upload-form';
import { UploadSenderService } from './upload-sender.service';
import type { UploadRequest } from '../queue/sync-endpoints';
import type {
  EditedImageNotice,
  FileUploadOptions,
  UploadCallOptions,
  UploadedFile,
  UploadOutcome,
  UploadReply,
} from './upload.model';

/**
 * Milliseconds after which a drawing or the file of a message is also stored on the device during its upload. A quick
 * upload needn't pay for that.
 */
const SLOW_UPLOAD = 1000;

/** What is known of an upload whose files go into the queue. Empty if the upload has never set out. */
interface Tried {
  /** Set if no answer has come: the server may have the files. `mark` is that of the upload, if it had a single file. */
  cutOff?: { mark?: string };
  refused?: Extract<UploadOutcome<unknown>, { end: 'refused' }>;
}

/** An upload for those who want to take it back, or to wait for its end. */
interface Upload {
  /** Takes the file back; undefined once the upload has set out. */
  takeBack?: () => Promise<void>;
  ended: Promise<void>;
}

/** What `addFiles` knows of its files while they wait for their turn, and during their upload. */
interface Job<T> {
  options: FileUploadOptions<T>;
  form?: FormData;
  image?: MediaFile;
  owner: string;
  mark: string;
  /** The `uuid` of the file, if there is only one and it can be taken back. */
  uuid?: string;
  /** Names of the states in which the image editor has left the pictures. */
  edited: string[];
  backup: UploadBackup;
  /** Ends the listing in `underWay`. */
  leave: () => void;
  isTakenBack?: boolean;
}

/** The files of an upload that are also stored on the device until the upload has ended. */
interface UploadBackup {
  /**
   * Waits until the device has the files, if it is storing them. If it hasn't begun to, it no longer does so because
   * the upload is slow.
   */
  settle: () => Promise<void>;
  /** Does the same for files that the user has taken back: these aren't stored at a sign-out either. */
  stop: () => Promise<void>;
  /** Removes the files again, unless the session is over or the queue has taken them. */
  end: () => Promise<void>;
}

/** Uploads files for screens: with progress, callbacks and an alert when an upload fails. */
@Service()
export class FileUploadService {
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  private readonly network = inject(NetworkService);
  private readonly config = inject(ConfigService);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly sender = inject(UploadSenderService);
  private readonly limits = inject(TimeLimitInterceptor);
  private readonly held = inject(HeldFilesService);
  private readonly calls = inject(HeldCallsService);
  private readonly backups = inject(ImageBackupService);
  private readonly progress = inject(FileUploadProgressService);
  private readonly ready$ = inject(ImagesNamesStateService).imagesAreReadyToShow$;

  // Files are uploaded one after another. Ten photos at once would share a weak network: the first would arrive as late as the
  // last, and in any order. A form or a message that waits for its file doesn't wait for a project's ten photos too.
  private readonly lines = { records: createLine(), forms: createLine() };
  /** Puts files into the queue one after another, as the replay sends them in that order. */
  private readonly lineOfHolds = createLine();

  private readonly toRecords = signal<{ file: MediaFile; request: UploadRequest }[]>([]);
  /** Files that are being uploaded to a record, also when the user has left the screen that sent them. */
  readonly underWay = this.toRecords.asReadonly();
  /** The uploads of single files, by the files' `uuid`s. */
  private readonly uploads = signal<ReadonlyMap<string, Upload>>(new Map());
  /** Whether files whose turn comes now go into the queue without a try, as the network hangs and the user goes on. */
  private isHolding = false;
  readonly loadedEditedImageUrl$ = new BehaviorSubject<EditedImageNotice>({
    url: '',
    editedUrl: '',
    uuid: '',
    fileName: '',
  });
  readonly uploadProgress$ = new Subject<void>();

  constructor() {
    this.held.ended$.subscribe(({ file: { uuid, fileName }, stored }) => {
      if (!stored?.filepath) return;
      const url = fullAddress(stored.filepath, this.config.url());
      this.loadedEditedImageUrl$.next({ url, editedUrl: url, uuid, fileName, id: stored.id });
    });
  }

  /**
   * Uploads files when those before them are through, and counts them in the top bar from start to end. A `form` is
   * sent as it is, in place of the files. `image` is an edited picture whose new address the reply brings.
   */
  async addFiles<T = UploadedFile[]>(
    options: FileUploadOptions<T>,
    form?: FormData,
    image?: MediaFile,
  ): Promise<void> {
    const { files, errorHandler } = options;
    if (!files.length) {
      const failure = new Error('No files to upload!');
      errorHandler?.(failure);
      throw failure;
    }
    const canGo = this.network.isOnline() && !(await this.isForReplay(options));
    if (!canGo) return this.handleOfflineFilesUpload(options, form).finally(options.onKept);

    const job = this.begin(options, form, image);
    try {
      const line = this.lines[isOfRecord(options.uploadRequest.requestUrl) ? 'records' : 'forms'];
      const ended = line(async () => {
        if (job.isTakenBack) return;
        this.follow(job.uuid, { ended });
        await this.sendOrHold(job);
      });
      this.follow(job.uuid, { ended, takeBack: () => this.takeBackJob(job) });
      await ended;
    } finally {
      this.follow(job.uuid);
      setUploadedFilesAmount(files.length, 'incrementUploaded');
      job.leave();
      options.onKept?.();
      await job.backup.end();
    }
  }

  /** Counts the files, lists them as under way, and sees to it that the device has them if the upload takes long. */
  private begin<T>(options: FileUploadOptions<T>, form?: FormData, image?: MediaFile): Job<T> {
    const { files } = options;
    const owner = currentOwner(this.http);
    const mark = options.mark ?? this.core.UUID();
    const backup = this.storeIfSlow(options, form, cutOffUnder(mark, files), owner);
    setUploadedFilesAmount(files.length, 'incrementTotal');
    return {
      options,
      form,
      image,
      owner,
      mark,
      uuid: !form && files.length === 1 ? files[0].uuid : undefined,
      // the reply renames the files
      edited: files.filter(({ editedOffline }) => editedOffline).map(backupNameOf),
      backup,
      leave: this.setOut(options),
    };
  }

  /** Uploads the files whose turn has come. What can't be sent now goes into the queue. */
  private async sendOrHold<T>(job: Job<T>): Promise<void> {
    const { options, form, edited } = job;
    if (!this.isThere(job.owner)) return options.errorHandler?.(new Error('Signed out'));
    // an earlier file of the record may have gone into the queue meanwhile
    const mayGo = !this.isHolding && !(await this.isForReplay(options));
    const tried = mayGo ? await this.sendFiles(options, job.mark, form, job.image) : {};
    await job.backup.settle();
    if (tried) await this.handleOfflineFilesUpload(options, form, tried);
    // the server has the pictures, or nobody wants them any more
    else if (edited.length) await this.backups.forget(...edited).catch(console.error);
  }

  /** Takes back a single file whose turn hasn't come yet. */
  private async takeBackJob<T>(job: Job<T>): Promise<void> {
    job.isTakenBack = true;
    const stopped = job.backup.stop();
    this.follow(job.uuid);
    job.leave();
    job.options.errorHandler?.(new Error('Taken back'));
    await stopped;
    await this.held.drop([job.uuid!], job.owner);
    await this.backups.forget(...job.edited);
  }

  /** Lists files as under way to their record. Returns the function that ends this. */
  private setOut<T>({ files, uploadRequest: request }: FileUploadOptions<T>): () => void {
    if (isOfRecord(request.requestUrl))
      this.toRecords.update((all) => [...all, ...files.map((file) => ({ file, request }))]);
    return () => this.toRecords.update((all) => all.filter(({ file }) => !files.includes(file)));
  }

  /**
   * Stores files on the device too if their upload takes long, or if the session ends before it has. Otherwise they would
   * be lost with the app, or with the session.
   */
  private storeIfSlow<T>(
    options: FileUploadOptions<T>,
    form: FormData | undefined,
    cutOff: { mark?: string },
    owner: string,
  ): UploadBackup {
    // The files of a form belong to no record yet, and end with the form. But the draft of an estimate outlasts the app.
    const { requestUrl } = options.uploadRequest;
    const isOfDraft = rowOf(requestUrl).uploads === 'draft';
    const isOfForm = isPreUpload(requestUrl) && !isOfDraft;
    const mayStay = requestUrl === PAINT_PATH || (!form && !isOfForm);
    if (!mayStay) options.onKept?.();
    let storing: ReturnType<typeof this.holdDuringTry> | undefined;
    let isStopped = false;
    const store = () => {
      if (mayStay && !isStopped) storing ??= this.holdDuringTry(options, form, cutOff, owner);
    };
    // Who signs out has been told that uploads end with that. When the server ends the session, nobody has been asked, and
    // the files wait for the next sign-in. Those of a draft stay in both cases, as the draft stays and names them.
    let isSessionOver = false;
    const sessionEnd = this.core.on(isOfDraft ? 'logout' : 'sessionEnded').subscribe(() => {
      isSessionOver = true;
      store();
    });
    // A phone may end the app as soon as the camera opens. A photo for a record or a draft is stored before that, as it may
    // exist nowhere else.
    const slow = setTimeout(store, isOfDraft || isOfRecord(requestUrl) ? 0 : SLOW_UPLOAD);
    const settle = async () => {
      clearTimeout(slow);
      await storing;
    };
    return {
      settle,
      stop: () => {
        isStopped = true;
        return settle();
      },
      end: async () => {
        clearTimeout(slow);
        for (const endHold of (await storing) ?? []) await endHold(isSessionOver);
        sessionEnd.unsubscribe();
      },
    };
  }

  /** Whether a file is being uploaded, or waits for those before it. A template that calls this is updated too. */
  isUnderWay(uuid: string): boolean {
    return this.uploads().has(uuid);
  }

  /** Whether the upload of a file waits for those before it. A template that calls this is updated when it changes. */
  isQueued(uuid: string): boolean {
    return !!this.uploads().get(uuid)?.takeBack;
  }

  /** Takes back a file whose upload waits for those before it. For one that has set out, waits until it has ended. */
  async takeBack(uuid: string): Promise<void> {
    const upload = this.uploads().get(uuid);
    await (upload?.takeBack?.() ?? upload?.ended)?.catch(console.error);
  }

  /**
   * Ends the uploads of these files that hang or wait for their turn, for a user who goes on meanwhile. The queue then sends
   * the files.
   */
  async holdHanging(uuids: string[]): Promise<void> {
    const underWay = uuids.flatMap((uuid) => this.uploads().get(uuid)?.ended ?? []);
    if (!underWay.length) return;
    this.isHolding = true;
    this.limits.endHangingUploads();
    await Promise.allSettled(underWay);
    this.isHolding = false;
  }

  /** Notes how far the upload of a single file is; without `upload`, that it has ended. */
  private follow(uuid: string | undefined, upload?: Upload): void {
    if (!uuid) return;
    this.uploads.update((others) => {
      const uploads = new Map(others);
      if (upload) uploads.set(uuid, upload);
      else uploads.delete(uuid);
      return uploads;
    });
  }

  /** Releases the object URLs that stood in for the file until it was uploaded. */
  revokeBlobUrl(file: MediaFile): void {
    for (const field of ['storedUrl', 'serverUrl'] as const) {
      if (!stringIsObjectUrl(file[field])) continue;
      URL.revokeObjectURL(file[field]!);
      file[field] = '';
    }
  }

  /**
   * Whether the queue has to send the files: because the server doesn't have their record yet, or because the queue has
   * these files or earlier ones of the same record. The server lists files in the order in which they arrive.
   */
  private async isForReplay<T>({ files, uploadRequest }: FileUploadOptions<T>): Promise<boolean> {
    const { requestUrl, requestPayload } = uploadRequest;
    if (namesIn({ path: requestUrl, body: requestPayload }).some(isTemporaryName)) return true;
    const isForSameRecord = (held: UploadRequest) =>
      isOfRecord(requestUrl) &&
      held.requestUrl === requestUrl &&
      deepEqual(held.requestPayload, snapshot(requestPayload));
    const held = await this.held.waiting().catch(() => []);
    return held.some(({ item, note }) => {
      const isRefused = note.refusal !== undefined && !note.unanswered;
      return (
        files.some(({ uuid }) => uuid === item.files[0].uuid) ||
        (!isRefused && isForSameRecord(item.uploadRequest))
      );
    });
  }

  /** Stores files during their upload. Returns a function for each that ends this. Never fails, as the upload goes on. */
  private async holdDuringTry<T>(
    options: FileUploadOptions<T>,
    form: FormData | undefined,
    cutOff: { mark?: string },
    owner: string,
  ): Promise<((stays: boolean) => Promise<void>)[]> {
    const ends: ((stays: boolean) => Promise<void>)[] = [];
    try {
      const destination = await this.destinationOf(options);
      await this.lineOfHolds(async () => {
        for (const file of options.files.filter(hasContent)) {
          const contents = await heldContents(file, options, form);
          const note = { seen: options.seen, record: options.record, owner };
          ends.push(await this.held.holdDuringTry(file, destination, contents, cutOff, note));
        }
      });
      options.onKept?.();
    } catch (error) {
      console.error('Error while holding a file during its upload: ', error);
    }
    return ends;
  }

  private destinationOf<T>({ uploadRequest, directory = '' }: FileUploadOptions<T>) {
    // the payload of a painting is the picture and the drawing on it, which are stored as files
    const request = uploadRequest.requestUrl === PAINT_PATH ? paintRequest : uploadRequest;
    return this.backups.destinationOf(request, directory);
  }

  /**
   * Puts files into the queue. `cb` gets their addresses on the device at once, and later those on the server, if the app
   * still runs when the files have arrived there. A refused file stays in the queue until the user decides about it.
   */
  private async handleOfflineFilesUpload<T>(
    options: FileUploadOptions<T>,
    form: FormData | undefined,
    { cutOff, refused }: Tried = {},
  ): Promise<void> {
    const { uploadRequest, cb, errorHandler, dontShowAlert, seen, record } = options;
    const isPainting = uploadRequest.requestUrl === PAINT_PATH;
    const reply = (data: UploadedFile[]) =>
      cb?.({ status: true, data: (isPainting ? data[0] : data) as T });
    const files = options.files.filter(hasContent);
    const whenSent = Promise.all(files.map(({ uuid }) => this.held.whenSent(uuid)));
    const onDevice: UploadedFile[] = [];
    try {
      const destination = await this.destinationOf(options);
      const note = { seen, record, ...(refused && { refusal: refused.message ?? '' }) };
      await this.lineOfHolds(async () => {
        for (const file of files) {
          const contents = await heldContents(file, options, form);
          const filepath = await this.held.hold(file, destination, contents, cutOff, note);
          onDevice.push({ filepath: showHeld(file, filepath, contents.bytes) });
        }
      });
    } catch (error) {
      console.error('Error try upload file on device: ', error);
      if (!dontShowAlert)
        this.tell(isStorageFull(error) ? this.translate.instant('x.deviceFull') : '');
      return errorHandler?.(error);
    }

    if (cutOff && !dontShowAlert) this.calls.tellWaiting();
    void whenSent.then((stored) => stored.some(Boolean) && reply(stored.filter((file) => !!file)));
    this.ready$.next(true);
    // the screen shows the picture as it was before a drawing that the server has refused
    if (refused && isPainting) return errorHandler?.(refused.failure);
    reply(onDevice);
    for (const { uuid, fileName, name, editedUrl, storedUrl = '' } of files) {
      const notice = { url: '', editedUrl: editedUrl || storedUrl, uuid };
      this.loadedEditedImageUrl$.next({ ...notice, fileName: fileName || name });
    }
  }

  /**
   * Uploads files. Undefined when nothing is left to do: the server has the files, or nobody needs them. Otherwise they
   * have to go into the queue.
   */
  private async sendFiles<T>(
    options: FileUploadOptions<T>,
    mark: string,
    given?: FormData,
    image?: MediaFile,
  ): Promise<Tried | undefined> {
    const { files, uploadRequest, cb, errorHandler, preuploadCb, dontShowAlert } = options;
    const { requestUrl: url } = uploadRequest;
    const owner = currentOwner(this.http);
    const { form, sent } = given
      ? { form: given, sent: files }
      : await uploadForm(files, uploadRequest);
    // a file without an address has no content to send; any other that `uploadForm` has left out couldn't be read
    const unread = files.filter((file) => file.url && !sent.includes(file));
    if (!sent.length || (unread.length && uploadRequest.parseFilesSeparately)) {
      this.progress.setErrorUuids(unread.map(({ uuid }) => uuid));
      if (!dontShowAlert) this.tell();
    }
    if (!sent.length) {
      errorHandler?.(new Error('No files to upload!'));
      return undefined;
    }

    options.subj?.next(true);
    const request = { url, request: withMark(form, mark), files: sent, preuploadCb };
    const outcome = await this.sendWithProgress<T>(request);
    const isThere = this.isThere(owner);
    if (outcome.end === 'unreached' && isThere) return { cutOff: cutOffUnder(mark, files) };
    // Of a form's files only photos stay after a refusal: the user can pick a document again, but not a photo that exists
    // nowhere else.
    const isPhoto = isPreUpload(url) && files.every(({ ext }) => imageExtensions.includes(ext));
    const mayStay = isOfRecord(url) || url === PAINT_PATH || isPhoto;
    const isKept = outcome.end === 'refused' && isThere && mayStay;
    const hooks = { cb, dontShowAlert, errorHandler: isKept ? undefined : errorHandler };
    this.report({ ...request, ...hooks }, outcome, owner, image);
    if (outcome.end === 'answered') sent.forEach((file) => this.revokeBlobUrl(file));
    return isKept ? { refused: outcome } : undefined;
  }

  /** Tells the caller how an upload has ended, and the user of a failure if they are still signed in. */
  private report<T>(
    call: UploadCallOptions<T>,
    outcome: UploadOutcome<T>,
    owner: string,
    image?: MediaFile,
  ): void {
    const isThere = this.isThere(owner);
    if (isThere) this.alert.destroyLoading();
    try {
      if (outcome.end === 'answered') {
        if (image) this.announce(image, outcome.reply);
        for (const cb of [call.cb ?? []].flat()) cb(outcome.reply);
      } else {
        if (isThere && !call.dontShowAlert)
          this.tell(outcome.end === 'refused' ? outcome.message : '', call.files);
        call.errorHandler?.(outcome.failure);
      }
    } catch (error) {
      console.error('Error while uploading image: ', error);
    }
    this.ready$.next(true);
  }

  private isThere(owner: string): boolean {
    return !!owner && owner === currentOwner(this.http);
  }

  private async sendWithProgress<T>(call: UploadCallOptions<T>): Promise<UploadOutcome<T>> {
    const uuids = (call.files ?? []).map(({ uuid }) => uuid);
    call.preuploadCb?.();
    for (const uuid of uuids) this.progress.addFileToMap(uuid);
    this.ready$.next(true);
    const outcome = await this.sender.send<T>(call.url, call.request, (percent) => {
      for (const uuid of uuids) {
        if (!this.progress.getFileUploadState(uuid)?.value) this.uploadProgress$.next();
        this.progress.setFileUploadState(uuid, percent);
      }
    });
    for (const uuid of uuids) this.progress.removeFileFromMap(uuid);
    return outcome;
  }

  private announce(image: MediaFile, { data }: UploadReply<unknown>): void {
    const { filepath, paint_path } = (data ?? {}) as UploadedFile;
    const url = fullAddress(filepath ?? paint_path, this.config.url()) || (image.editedUrl ?? '');
    const fileName = image.fileName || image.name;
    this.loadedEditedImageUrl$.next({ url, editedUrl: url, uuid: image.uuid, fileName });
  }

  private tell(reason?: string, files: MediaFile[] = []): void {
    const names = files.map(({ name }) => name).join(', ');
    const failed = this.translate.instant(names ? 'a.errorFileUploading' : 'a.errorUploadingFiles');
    const text = names
      ? [`${failed} ${names}`, reason].filter(Boolean).join(': ')
      : reason || failed;
    this.alert.error({ text, unique: 'upload' });
  }

  // Part of the service's interface, not used by the app's screens.

  /** Sends one upload. Without network it waits, as long as the app runs. It ends in `cb` or in `errorHandler`. */
  async uploadFile<T = UploadedFile[]>(
    call: UploadCallOptions<T>,
    image?: MediaFile,
  ): Promise<void> {
    const marked = { ...call, request: withMark(call.request, this.core.UUID()) };
    const owner = currentOwner(this.http);
    for (;;) {
      const outcome = await this.sendWithProgress(marked);
      const mayWait = outcome.end === 'unreached' && this.isThere(owner);
      if (!mayWait || !(await this.isOffline())) return this.report(marked, outcome, owner, image);
      if (!(await this.backOnline())) return call.errorHandler?.(new Error('Signed out'));
    }
  }

  /** Whether the network is gone. A request fails a moment before the device says so, and this waits for that. */
  private async isOffline(): Promise<boolean> {
    return !this.network.isOnline() || !(await firstValueFrom(this.network.isOnline$));
  }

  /** Waits for the network. Resolves to false when the user signs out first. */
  private backOnline(): Promise<boolean> {
    const online = this.network.isOnline$.pipe(filter(Boolean), takeUntil(this.core.on('logout')));
    return firstValueFrom(online, { defaultValue: false });
  }
}

/**
 * What the queue notes of an upload without an answer. Two files that left in one request have no mark there, as the replay
 * sends each in a request of its own.
 */
const cutOffUnder = (mark: string, { length }: MediaFile[]) => (length === 1 ? { mark } : {});

/** The contents of a file for the queue. An edited picture is in `form` as it looks now. */
async function heldContents<T>(
  file: MediaFile,
  { uploadRequest }: FileUploadOptions<T>,
  form?: FormData,
): Promise<Contents> {
  const isPainting = uploadRequest.requestUrl === PAINT_PATH;
  const contents = await contentsOf(file, isPainting || !!file.editedOffline);
  const picture = form?.get('file');
  return picture instanceof Blob ? { ...contents, bytes: picture } : contents;
}

const hasContent = ({ url, editedUrl }: MediaFile) => !!(url || editedUrl);

/** Makes a copy of a request with the mark: the caller may send the original once more with other contents. */
function withMark(request: FormData | object, mark: string): FormData | object {
  if (!(request instanceof FormData))
    return isRecord(request) ? { ...request, [MARK]: mark } : request;
  const form = new FormData();
  request.forEach((value, name) => form.append(name, value));
  form.set(MARK, mark);
  return form;
}

/** Gives a held file its address on the screen and returns it: for a picture an object URL, which can be shown. */
function showHeld(file: MediaFile, filepath: string, bytes: Blob): string {
  if (!imageExtensions.includes(file.ext)) return (file.storedUrl = filepath);
  const url = stringIsObjectUrl(file.editedUrl) ? file.editedUrl! : URL.createObjectURL(bytes);
  file.storedUrl = file.editedUrl = url;
  file.serverUrl ||= url;
  return url;
}
