/*
 * Drives the sheet through `FileLibraryService`, which holds the open sheet's data and the
 * library's files; only view state is kept here, such as the tab, the loading and failure flags
 * and the copy in progress. Opening the sheet on the library tab, or switching to that tab while
 * it is open, starts a load, and the rows follow the service's list. A chosen file is copied by
 * the service, and the resulting entry goes to the callback of the strip that asked for it.
 */
import {
  Component,
  computed,
  effect,
  inject,
  signal,
  untracked,
  ViewEncapsulation,
} from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { fileType } from '../../core/files';
import { NetworkService } from '../../core/network.service';
import { IconComponent } from '../../core/ui/icon.component';
import { LoadFailureComponent } from '../../core/ui/load-failure.component';
import { PopmenuComponent } from '../../core/ui/popmenu.component';
import { SafeUrlPipe } from '../../core/ui/safe-url.pipe';
import { fileIcon } from '../file-icon';
import { FileLibraryService, UploadAlertData } from './file-library.service';
import type { LibraryFile } from './library-copy';

/** The sheet for adding files to a record: from the device, from the camera, or from the company's library. */
@Component({
  selector: 'core-file',
  imports: [IconComponent, LoadFailureComponent, PopmenuComponent, SafeUrlPipe, TranslatePipe],
  templateUrl: './file-library.component.html',
  host: { class: 'file-library' },
  styleUrl: './file-library.component.css',
  encapsulation: ViewEncapsulation.None,
})
export class FileLibraryComponent {
  protected readonly library = inject(FileLibraryService);
  private readonly isOnline = inject(NetworkService).isOnline;

  /** The open tab, which is the same when the sheet opens again. */
  protected readonly tab = signal<'upload' | 'library'>('upload');
  /**
   * Offline, the library is still offered as long as the service has a list to make rows from.
   */
  protected readonly hasLibrary = computed(() => this.isOnline() || !!this.rows().length);
  protected readonly showsLibrary = computed(() => this.tab() === 'library' && this.hasLibrary());
  protected readonly isLoading = signal(false);
  protected readonly hasFailed = signal(false);
  /** Id of the library file that is being copied. */
  protected readonly copying = signal<number | undefined>(undefined);
  /** Ids of the files whose pictures can't be loaded. */
  protected readonly unshown = signal<number[]>([]);
  protected readonly rows = computed(() =>
    this.library.cloudFiles().map((file) => {
      const kind = file.name.includes('.') ? fileType(file.name) : '';
      return { file, icon: fileIcon(kind), isPicture: kind === 'image' && !!file.url };
    }),
  );

  constructor() {
    effect(() => {
      // Only the sheet and the tab are tracked. Signals that `load` reads must not start it again.
      if (this.library.sheet() && this.tab() === 'library') untracked(() => void this.load());
    });
  }

  protected takePhoto({ openCamera }: UploadAlertData): void {
    this.library.closeSheet();
    openCamera?.();
  }

  protected async addFile(file: LibraryFile, sheet: UploadAlertData): Promise<void> {
    if (this.copying()) return;
    this.copying.set(file.id);
    const entry = await this.library.copy(file, sheet);
    this.copying.set(undefined);
    if (!entry) return;
    // During the copy the user may have closed this sheet or opened another strip's, so it is
    // closed only if its data is still the same object. The entry goes to the strip that asked in
    // either case.
    if (this.library.sheet() === sheet) this.library.closeSheet();
    sheet.addFromLibrary(entry);
  }

  protected hidePicture({ id }: LibraryFile): void {
    this.unshown.update((ids) => [...ids, id]);
  }

  protected async load(): Promise<void> {
    this.unshown.set([]);
    this.isLoading.set(true);
    // `fetch` also returns true when a stored list stands in for the answer, so a failed request
    // alone doesn't set this.
    this.hasFailed.set(!(await this.library.fetch()));
    this.isLoading.set(false);
  }
}
