import {
  ApplicationRef,
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  input,
  isSignal,
  linkedSignal,
  Signal,
  signal,
  untracked,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { dataUrlToBlobConversion } from '../../core/bytes';
import { ModalService } from '../../core/modal/modal.service';
import { questionAbout } from '../../core/text';
import { IconComponent } from '../../core/ui/icon.component';
import { FileService } from '../../offline/files/file.service';
import type { UploadRequest } from '../../offline/queue/sync-endpoints';
import { ConfigService } from '../../company/config.service';
import { fullAddress } from '../../company/models/server-image';
import type { GalleryActions, MediaFile } from '../../core/media-file';
import { EditorImageService } from '../editor/editor-image.service';
import type { DeleteRequest, FilesInfo } from './file-calls';
import { FileChangesService } from './file-changes.service';
import {
  actionsOf,
  GalleryItem,
  isSignature,
  keyOf,
  kindOf,
  pathOnServer,
  placeOf,
} from './gallery-item';
import { GalleryPaneComponent } from './gallery-pane.component';
import { PictureEditsService } from './picture-edits.service';
import { StepSwipeDirective, stepToward } from './step-swipe.directive';

/** Viewer for the files of a list, one at a time, over the whole screen. */
@Component({
  selector: 'app-gallery',
  imports: [GalleryPaneComponent, IconComponent, StepSwipeDirective, TranslatePipe],
  templateUrl: './gallery.dialog.html',
  host: { class: 'gallery', '(document:keydown)': 'press($event)' },
  styleUrl: './gallery.dialog.css',
  encapsulation: ViewEncapsulation.None,
})
export class GalleryComponent {
  /**
   * The files to show. Pass a signal to keep them up to date, as a file may reach the server while the user looks at
   * it.
   */
  readonly files = input.required<GalleryItem[] | Signal<GalleryItem[]>>();
  readonly currentIndex = input(0);
  readonly actions = input<Partial<GalleryActions>>();
  readonly info = input<FilesInfo>();
  /** Id of the job that the files belong to. */
  readonly fwId = input<number>();
  readonly deleteRequest = input<DeleteRequest>();
  /** Name of the screen that owns the list; "payment" and "treeInventory" store the drawings on their pictures. */
  readonly invokedBy = input<string>();
  readonly backupImagesMapKey = input<string>();
  /**
   * Called after an edit: with arguments for a picture that only its screen has, without them if the edit was uploaded
   * or held.
   */
  readonly onItemEdited = input<(index?: number, editedUrl?: string, image?: MediaFile) => void>();
  /**
   * Adds a picture beside the others, for when a colleague has drawn on the same one. Returns false if the screen
   * can't.
   */
  readonly addPicture = input<(picture: File) => boolean>();
  /** How files are added to the record that has the pictures. */
  readonly uploadRequest = input<UploadRequest>();
  readonly onViewPdf = input<() => void>();
  readonly onItemDeleted = input<(index: number, item: GalleryItem) => void>();
  readonly onItemHide = input<(index: number, state: boolean, item: GalleryItem) => void>();
  readonly close = input.required<() => void>();

  private readonly alert = inject(AlertService);
  private readonly app = inject(ApplicationRef);
  private readonly translate = inject(TranslateService);
  private readonly config = inject(ConfigService);
  private readonly fileService = inject(FileService);
  private readonly changes = inject(FileChangesService);
  private readonly edits = inject(PictureEditsService);
  private readonly editorImages = inject(EditorImageService);
  private readonly modal = inject(ModalService);
  private readonly router = inject(Router);
  private readonly destroyRef = inject(DestroyRef);
  private readonly pane = viewChild(GalleryPaneComponent);
  private readonly element: HTMLElement = inject(ElementRef).nativeElement;

  // by the files' keys
  private readonly deleted = signal<string[]>([]);
  private readonly shown = signal<Record<string, boolean>>({});
  /** Whether a question is open, or a request is running. */
  protected readonly isBusy = signal(false);
  /** Whether the picture is being loaded for the editor. */
  protected readonly isOpening = signal(false);
  protected readonly canEdit = computed(() => !!this.pane()?.isShown() && !this.isBusy());

  protected readonly keyOf = keyOf;
  protected readonly items = computed(() => {
    const files = this.files();
    return (isSignal(files) ? files() : files)
      .filter((item) => !this.deleted().includes(keyOf(item)))
      .map((item) => ({
        filepath: pathOnServer(item),
        ...item,
        show_client: this.shown()[keyOf(item)] ?? item.show_client,
      }));
  });
  /**
   * Index of the shown file. It follows the file when others are added or removed, and steps back when the file itself
   * is removed.
   */
  protected readonly index = linkedSignal<GalleryItem[], number>({
    source: this.items,
    computation: (items, before) => {
      const was = before?.source[before.value];
      if (!was) return Math.max(0, Math.min(untracked(this.currentIndex), items.length - 1));
      const same = placeOf(was, items);
      return same >= 0 ? same : Math.max(0, Math.min(before.value, items.length) - 1);
    },
  });
  protected readonly current = computed(() => this.items().slice(this.index(), this.index() + 1));
  protected readonly ofList = computed(() =>
    this.info()?.estimate_services?.length
      ? { ...this.actions(), allowDelete: false, allowEditing: false }
      : this.actions(),
  );
  protected readonly actionsOf = actionsOf;

  constructor() {
    effect(() => this.items().length || untracked(() => this.close()()));
    // whoever deletes a picture decides on what they see
    effect(() => {
      const [file] = this.current();
      const { filepath = '' } = file ?? {};
      const isPicture = this.pane()?.isShown() && filepath && kindOf(file) === 'image';
      if (isPicture && actionsOf(file, this.ofList()).allowDelete)
        untracked(() => this.edits.noteShown(filepath));
    });
  }

  /**
   * Finds a file in the list while that changes, also after the dialog has closed. Its upload gives it a path, and loading its
   * record again another `uuid`, so after both changes it couldn't be found any more.
   */
  private follow(file: GalleryItem) {
    const indexNow = () => placeOf(file, this.items());
    const following = effect(() => void (file = this.items()[indexNow()] ?? file), {
      injector: this.app.injector,
    });
    return { indexNow, end: () => following.destroy() };
  }

  protected urlOf({ url, filepath }: GalleryItem): string {
    return this.edits.latest(filepath)?.address ?? fullAddress(url, this.config.url());
  }

  protected step(by: number): void {
    if (this.items()[this.index() + by]) this.index.update((index) => index + by);
  }

  protected press(event: KeyboardEvent): void {
    const isArrow = event.key === 'ArrowLeft' || event.key === 'ArrowRight';
    const isTaken = (event.target as Element).closest('audio, video, .qix-alert');
    if (!isArrow || isTaken || event.altKey || event.metaKey) return;
    event.preventDefault();
    this.step(stepToward(this.element, event.key === 'ArrowRight'));
  }

  protected downloadFile(item: GalleryItem): void {
    void this.fileService.downloadFile(this.urlOf(item), item.name, true);
  }

  protected viewPdf(item: GalleryItem): void {
    const { name, directory } = item;
    let url = this.urlOf(item);
    // a whole document doesn't fit into the page's address
    if (url.startsWith('data:')) url = URL.createObjectURL(dataUrlToBlobConversion(url));
    this.onViewPdf()?.();
    this.close()();
    const pdfQuery = { url, directory, name };
    // a screen would lie under the dialog that has opened this one
    if (this.modal.opened.size) this.modal.show({ component: 'pdf', pdfQuery });
    else void this.router.navigate(['/pdf'], { queryParams: pdfQuery });
  }

  protected async editImage(item: GalleryItem): Promise<void> {
    if (!this.canEdit() || this.isOpening()) return;
    if (isSignature(item)) {
      return this.alert.warning(this.translate.instant('a.signatureFileCannotBeEdited'));
    }
    const [invokedBy, onItemEdited] = [this.invokedBy(), this.onItemEdited()];
    const [addPicture, record] = [this.addPicture(), this.uploadRequest()];
    const { indexNow, end } = this.follow(item);
    this.isOpening.set(true);
    // where nothing is hidden, the list doesn't say what the client sees
    const isHidden = actionsOf(item, this.ofList()).allowHide && item.show_client === false;
    const shown = { ...item, url: this.urlOf(item), show_client: !isHidden };
    const image = await this.editorImages.createEditableImage(shown, invokedBy);
    this.isOpening.set(false);
    // the user may have left the picture meanwhile
    if (!image || this.destroyRef.destroyed || indexNow() !== this.index() || this.isBusy())
      return end();

    this.close()();
    await this.edits.edit(image, {
      key: this.backupImagesMapKey(),
      pathNow: () => this.items()[indexNow()]?.filepath,
      onSent: () => onItemEdited?.(),
      addPicture,
      record,
      onLocal: (edited) => {
        void this.editorImages.holdDrawing(edited, invokedBy);
        if (indexNow() >= 0) onItemEdited?.(indexNow(), edited.editedUrl, edited);
      },
    });
    end();
  }

  protected async showClient(item: GalleryItem): Promise<void> {
    if (this.isBusy()) return;
    const [index, show] = [this.index(), !item.show_client];
    const mark = (state: boolean) => this.shown.update((all) => ({ ...all, [keyOf(item)]: state }));
    this.isBusy.set(true);
    mark(show);
    if (await this.changes.showClient(item, show, this.info())) {
      this.onItemHide()?.(index, show, item);
    } else mark(!show);
    this.isBusy.set(false);
  }

  protected async deleteFile(asked: GalleryItem): Promise<void> {
    if (this.isBusy()) return;
    this.isBusy.set(true);
    const { indexNow, end } = this.follow(asked);
    const question = questionAbout(this.translate.instant('a.confirmDeletionFile'), asked.name);
    const isSure = await this.alert.confirm(question, { class: '_danger' });
    // One that waits for its upload leaves the list with it. One that is being sent is deleted when the server has it.
    if (isSure && asked.uuid) await this.fileService.takeBack(asked.uuid);
    const item = this.items()[indexNow()];
    end();
    const isDeleted =
      isSure &&
      !!item &&
      (await this.changes.delete(item, this.deleteRequest(), this.fwId(), this.items()));
    if (isDeleted) {
      // the record may have been loaded again meanwhile
      const index = placeOf(item, this.items());
      const gone = this.items()[index] ?? item;
      this.deleted.update((keys) => [...keys, keyOf(gone)]);
      this.onItemDeleted()?.(index, gone);
    }
    this.isBusy.set(false);
  }
}
