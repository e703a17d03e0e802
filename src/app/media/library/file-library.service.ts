import { computed, effect, inject, Service, signal, untracked } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { FileRow } from '../../../../server/media/records';
import { AlertService } from '../../core/alert/alert.service';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { FrameService } from '../../core/frame.service';
import { HttpService, Reply } from '../../core/http.service';
import type { MediaFile } from '../../core/media-file';
import { ChangesService } from '../../offline/changes.service';
import { readUserList, writeUserList } from '../../offline/cache/own-records';
import { MARK } from '../../offline/replay/outcome';
import { AskService } from '../../offline/ask.service';
import { copyEntry, FileLibraryConfig, LibraryFile, parseRequestUrl } from './library-copy';
import { WaitingLibraryFiles } from './waiting-library-files.service';

/** What the photo strip that opens the sheet passes to it. */
export interface UploadAlertData extends FileLibraryConfig {
  /** Opens the strip's own file input, which still exists when the sheet has closed. */
  pickFiles: () => void;
  /** Opens the app's camera. It is set only where the system's file chooser offers none. */
  openCamera?: () => void;
  addFromLibrary: (entry: MediaFile) => void;
}

const STORE_KEY = 'fileLibrary';

/** The company's library of files, the copies that records get of them, and the state of the sheet that shows it. */
@Service()
export class FileLibraryService {
  private readonly core = inject(CoreService);
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly ask = inject(AskService);
  private readonly changes = inject(ChangesService);
  private readonly frame = inject(FrameService);
  private readonly copies = inject(WaitingLibraryFiles);

  private readonly list = signal<LibraryFile[]>([]);
  /** The library's files as they were last loaded, also before a restart. */
  readonly cloudFiles = this.list.asReadonly();
  /** The open sheet's data; null while it is closed. */
  readonly sheet = computed(() =>
    this.frame.showUploadAlert() ? (this.frame.uploadAlertData() as UploadAlertData) : null,
  );
  private opener?: object;
  /**
   * Entries of the waiting copies by their idempotency keys. Each is created once, because a strip changes its entries
   * in place.
   */
  private readonly entries = new Map<string, MediaFile>();

  constructor() {
    effect(() => {
      if (this.sheet() || this.copies.waiting().length) untracked(() => void this.restore());
    });
    this.core.on('logout').subscribe(() => {
      this.list.set([]);
      this.entries.clear();
    });
  }

  openSheet(opener: object, data: UploadAlertData): void {
    this.opener = opener;
    this.frame.uploadAlertData.set(data);
    // still true after the sheet's code couldn't be fetched: a change makes the page try again
    this.frame.showUploadAlert.set(false);
    this.frame.showUploadAlert.set(true);
  }

  /** Closes the sheet. With `opener`, only if that strip has opened it. */
  closeSheet(opener?: object): void {
    if (opener && opener !== this.opener) return;
    this.opener = undefined;
    this.frame.showUploadAlert.set(false);
    this.frame.uploadAlertData.set({});
  }

  /**
   * Loads the library's files. Returns false when that has failed and there is no stored list either; the user has been
   * told why.
   */
  async fetch(): Promise<boolean> {
    const answer = await this.ask.get<FileRow[]>('/files/library');
    if (Array.isArray(answer.data)) {
      this.list.set(answer.data.map(({ id, name, url, type }) => ({ id, name, url, type })));
      await writeUserList(this.store, this.http, this.list(), STORE_KEY);
    } else if (answer.failure !== 'left' && !(await this.restore()).length) {
      this.ask.tell(answer);
      return false;
    }
    return true;
  }

  /**
   * Copies a library file to a record, and returns the copy's entry for the strip; undefined when it has failed, which
   * the user has been told.
   */
  async copy(file: LibraryFile, config: FileLibraryConfig): Promise<MediaFile | undefined> {
    const mark = this.core.UUID();
    let made: FileRow | undefined;
    const outcome = await this.copies.duringFirstTry(mark, () =>
      this.changes.send(
        parseRequestUrl(config, file.id),
        { [MARK]: mark },
        (reply) => (made = (reply as Reply<FileRow>).data),
      ),
    );
    if (outcome === 'failed') return undefined;
    if (outcome === 'waiting') return this.waitingEntry(file, config, mark);

    const { entityType, entityId } = config;
    const text = (key: string) => this.translate.instant(key);
    const record = entityId || text('x.draft');
    const words = [text('a.libraryFile'), file.name, text('a.libraryCopiedTo')];
    this.alert.success([...words, text(`c.${entityType}`), record].join(' '));
    return copyEntry(file, config, mark, made);
  }

  /** Entries of the copies that wait for this record, whenever the user asked for them. */
  waitingFor(config?: FileLibraryConfig): MediaFile[] {
    if (!config) return [];
    return this.copies.waiting().flatMap(({ path, mark, isShown }) => {
      const file = this.list().find(({ id }) => parseRequestUrl(config, id) === path);
      return file ? this.waitingEntry(file, config, mark, isShown) : [];
    });
  }

  private waitingEntry(
    file: LibraryFile,
    config: FileLibraryConfig,
    mark: string,
    show_client = true,
  ) {
    const entry = this.entries.get(mark) ?? { ...copyEntry(file, config, mark), show_client };
    this.entries.set(mark, entry);
    return entry;
  }

  private async restore(): Promise<LibraryFile[]> {
    if (this.list().length) return this.list();
    const stored = await readUserList<LibraryFile>(this.store, this.http, STORE_KEY);
    if (stored.length && !this.list().length) this.list.set(stored);
    return this.list();
  }
}
