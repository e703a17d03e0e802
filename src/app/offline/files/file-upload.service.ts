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

/** How the upload of files that are to be held has ended. Empty when they haven't been sent. */
interface Tried {
  /** Set when the files may have arrived without an answer; with their mark, if a single file went under it. */
  cutOff?: { mark?: string };
  refused?: Extract<UploadOutcome<unknown>, { end: 'refused' }>;
}

interface Upload {
  /** Ends the upload before it has set out; undefined once it has. */
  takeBack?: () => Promise<void>;
  ended: Promise<void>;
}

/** How files are stored on the device during their upload. */
interface SlowHold {
  /** Waits until files that are being stored are there; a quick upload no longer needs it. */
  settle: () => Promise<void>;
  /** The same for files that are taken back: from now on they aren't stored either. */
  stop: () => Promise<void>;
  /** Ends the hold. The files stay only if the session has ended, or if they wait for the replay. */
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
  private readonly backups = inject(ImageBackupService);
  private readonly progress = inject(FileUploadProgressService);
  private readonly ready$ = inject(ImagesNamesStateService).imagesAreReadyToShow$;

  // A weak line is for one file at a time: together none would arrive for long, nor in the order of the user's choice. What a
  // form or a message waits for doesn't stand behind the photos of a project.
  private readonly lines = { records: createLine(), forms: createLine() };
  /** Stores held files one after another, as the replay sends them in that order. */
  private readonly lineOfHolds = createLine();

  private readonly travelling = signal<{ file: MediaFile; request: UploadRequest }[]>([]);
  /** Files that are being uploaded to a record, also when the user has left the screen that sent them. */
  readonly underWay = this.travelling.asReadonly();
  /** The uploads of single files, by the files' `uuid`s. */
  private readonly uploads = signal<ReadonlyMap<string, Upload>>(new Map());
  /** Whether uploads that are still to set out are held at once. */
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
    // the reply renames the files
    const edited = files.filter(({ editedOffline }) => editedOffline).map(backupNameOf);
    const [owner, mark] = [currentOwner(this.http), options.mark ?? this.core.UUID()];
    const hold = this.holdWhenSlow(options, form, cutOffUnder(mark, files), owner);
    setUploadedFilesAmount(files.length, 'incrementTotal');
    const leave = this.setOut(options);
    const [{ uuid }] = files;
    const follow = (upload?: Upload) => {
      if (!form && files.length === 1) this.follow(uuid, upload);
    };
    let isTakenBack = false;
    const takeBack = async () => {
      isTakenBack = true;
      const stopped = hold.stop();
      follow();
      leave();
      errorHandler?.(new Error('Taken back'));
      await stopped;
      await this.held.drop([uuid], owner);
      await this.backups.forget(...edited);
    };
    const send = async () => {
      if (!this.isThere(owner)) return errorHandler?.(new Error('Signed out'));
      // an earlier file of the record may have been cut off meanwhile
      const mayGo = !this.isHolding && !(await this.isForReplay(options));
      const tried = mayGo ? await this.sendFiles(options, mark, form, image) : {};
      await hold.settle();
      if (tried) await this.handleOfflineFilesUpload(options, form, tried);
      // taken or dropped, the editor's state has no more use
      else if (edited.length) await this.backups.forget(...edited).catch(console.error);
    };
    try {
      const line = this.lines[isOfRecord(options.uploadRequest.requestUrl) ? 'records' : 'forms'];
      const ended = line(async () => {
        if (isTakenBack) return;
        follow({ ended });
        await send();
      });
      follow({ ended, takeBack });
      await ended;
    } finally {
      follow();
      setUploadedFilesAmount(files.length, 'incrementUploaded');
      leave();
      options.onKept?.();
      await hold.end();
    }
  }

  /** Lists files as under way to their record. Returns the function that ends this. */
  private setOut<T>({ files, uploadRequest: request }: FileUploadOptions<T>): () => void {
    if (isOfRecord(request.requestUrl))
      this.travelling.update((all) => [...all, ...files.map((file) => ({ file, request }))]);
    return () => this.travelling.update((all) => all.filter(({ file }) => !files.includes(file)));
  }

  /** Stores files on the device during their upload, once that takes long or the server ends the session. */
  private holdWhenSlow<T>(
    options: FileUploadOptions<T>,
    form: FormData | undefined,
    cutOff: { mark?: string },
    owner: string,
  ): SlowHold {
    // The files of a form belong to no record yet, and end with it. An estimate's draft outlasts the app.
    const { requestUrl } = options.uploadRequest;
    const isOfForm = isPreUpload(requestUrl);
    const isOfDraft = rowOf(requestUrl).uploads === 'draft';
    const isLasting = requestUrl === PAINT_PATH || (!form && (!isOfForm || isOfDraft));
    if (!isLasting) options.onKept?.();
    let holding: ReturnType<typeof this.holdDuringTry> | undefined;
    let isStopped = false;
    const keep = () => {
      if (isLasting && !isStopped) holding ??= this.holdDuringTry(options, form, cutOff, owner);
    };
    // A draft outlasts any sign-out, and names its files. Whoever signs out is told that other uploads end. But when the
    // server ends the session, nobody has asked the user, who signs in again and expects the files.
    let isSessionOver = false;
    const sessionEnd = this.core.on(isOfDraft ? 'logout' : 'sessionEnded').subscribe(() => {
      isSessionOver = true;
      keep();
    });
    // A phone may end the app in the next moment, as soon as the camera covers it. A photo that was just taken may exist only
    // here, and a draft that names its files at once would show them without their content.
    const slow = setTimeout(keep, isOfDraft || isOfRecord(requestUrl) ? 0 : SLOW_UPLOAD);
    const settle = async () => {
      clearTimeout(slow);
      await holding;
    };
    return {
      settle,
      stop: () => {
        isStopped = true;
        return settle();
      },
      end: async () => {
        clearTimeout(slow);
        for (const end of (await holding) ?? []) await end(isSessionOver);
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

  /** Holds those of the files whose upload hangs or waits behind it, for a user who goes on. The queue then sends them. */
  async holdHanging(uuids: string[]): Promise<void> {
    const underWay = uuids.flatMap((uuid) => this.uploads().get(uuid)?.ended ?? []);
    if (!underWay.length) return;
    this.isHolding = true;
    this.limits.endHangingUploads();
    await Promise.allSettled(underWay);
    this.isHolding = false;
  }

  private follow(uuid: string, upload?: Upload): void {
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
   * Whether the queue has to send the files: because their record has no server id yet, because they are held already,
   * or because earlier files of the record are, as the server lists files in the order in which they arrive.
   */
  private async isForReplay<T>({ files, uploadRequest }: FileUploadOptions<T>): Promise<boolean> {
    const { requestUrl, requestPayload } = uploadRequest;
    if (namesIn({ path: requestUrl, body: requestPayload }).some(isTemporaryName)) return true;
    const isSame = (other: UploadRequest) =>
      isOfRecord(requestUrl) &&
      other.requestUrl === requestUrl &&
      deepEqual(other.requestPayload, snapshot(requestPayload));
    const held = await this.held.waiting().catch(() => []);
    return held.some(
      ({ item, note }) =>
        files.some(({ uuid }) => uuid === item.files[0].uuid) ||
        ((note.refusal === undefined || note.unanswered) && isSame(item.uploadRequest)),
    );
  }

  /** Stores files during their upload, and returns the functions that end this. Never fails, as the upload goes on. */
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
    // a painting's payload is its bytes and its canvas, which are kept apart
    const request = uploadRequest.requestUrl === PAINT_PATH ? paintRequest : uploadRequest;
    return this.backups.destinationOf(request, directory);
  }

  /**
   * Holds files for the replay. `cb` gets their addresses on the device at once, and the server's when it has the
   * files, if the app still runs. A refused file stays in the queue for the user to decide.
   */
  private async handleOfflineFilesUpload<T>(
    options: FileUploadOptions<T>,
    form: FormData | undefined,
    { cutOff, refused }: Tried = {},
  ): Promise<void> {
    const { files, uploadRequest, cb, errorHandler, dontShowAlert, seen, record } = options;
    const isPainting = uploadRequest.requestUrl === PAINT_PATH;
    const reply = (data: UploadedFile[]) =>
      cb?.({ status: true, data: (isPainting ? data[0] : data) as T });
    const kept = files.filter(hasContent);
    const sent = Promise.all(kept.map(({ uuid }) => this.held.whenSent(uuid)));
    const local: UploadedFile[] = [];
    try {
      const destination = await this.destinationOf(options);
      const note = { seen, record, ...(refused && { refusal: refused.message ?? '' }) };
      await this.lineOfHolds(async () => {
        for (const file of kept) {
          const contents = await heldContents(file, options, form);
          const filepath = await this.held.hold(file, destination, contents, cutOff, note);
          local.push({ filepath: showHeld(file, filepath, contents.bytes) });
        }
      });
    } catch (error) {
      console.error('Error try upload file on device: ', error);
      if (!dontShowAlert)
        this.tell(isStorageFull(error) ? this.translate.instant('x.deviceFull') : '');
      return errorHandler?.(error);
    }

    if (cutOff && !dontShowAlert) {
      this.alert.info({
        text: this.translate.instant('a.yourDataWillSynchronized'),
        unique: 'held',
      });
    }
    void sent.then((stored) => stored.some(Boolean) && reply(stored.filter((file) => !!file)));
    this.ready$.next(true);
    // a drawing that was refused gives way to the old picture
    if (refused && isPainting) return errorHandler?.(refused.failure);
    reply(local);
    for (const { uuid, fileName, name, editedUrl, storedUrl = '' } of kept) {
      const notice = { url: '', editedUrl: editedUrl || storedUrl, uuid };
      this.loadedEditedImageUrl$.next({ ...notice, fileName: fileName || name });
    }
  }

  /** Uploads files. Undefined when the server has them, or the caller drops them; otherwise they have to be held. */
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
    // one without an address has nothing to send; one that can't be read is missed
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
    // Whoever fills in a form picks another file. But a photo, and what is drawn on it, may exist only here.
    const isPhoto = isPreUpload(url) && files.every(({ ext }) => imageExtensions.includes(ext));
    const canStay = isOfRecord(url) || url === PAINT_PATH || isPhoto;
    const isKept = outcome.end === 'refused' && isThere && canStay;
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

/** Note of an upload without an answer: a mark only for a single file, as the replay sends one file a request. */
const cutOffUnder = (mark: string, { length }: MediaFile[]) => (length === 1 ? { mark } : {});

/** Contents of a file that is to be held. The bytes of an edited picture are in the form that was made of it. */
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

/** Copy of a request with the mark added: the caller may send the original again with other contents. */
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
