/*
 * Coordinates the drawing board, the picture session, the zoom and the saving step of one open
 * editor. The tool buttons go through `setEditorMode`, which keeps one tool active at a time and
 * refuses while no picture is ready. After the first rendering, `start` sets up the canvas, the
 * size, the pictures and the first selection, in that order. From then on the user ends the dialog
 * through `uploadAll`, which passes the pictures to `onUpload`, or through `leave`, which makes
 * the keeper give up; both call `close`.
 */
import {
  afterNextRender,
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  input,
  signal,
  untracked,
  viewChild,
  ViewEncapsulation,
} from '@angular/core';
import { toObservable, toSignal } from '@angular/core/rxjs-interop';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { filter, firstValueFrom } from 'rxjs';
import { AlertService } from '../../core/alert/alert.service';
import { DataStoreService } from '../../core/data-store.service';
import type { MediaFile } from '../../core/media-file';
import { closeOnBack } from '../../core/platform/close-on-back';
import { IconComponent } from '../../core/ui/icon.component';
import { ignoreSecondTap } from '../../core/ui/second-tap';
import { holdRestartWhile } from '../../core/unsaved';
import type { ImageEditorOptions } from '../../offline/files/editor-options';
import { FileService } from '../../offline/files/file.service';
import { ConfigService } from '../../company/config.service';
import { isShortcutFor, NO_ZOOM } from '../zoom/zoom';
import { ZoomPinchPanDirective } from '../zoom/zoom-pinch-pan.directive';
import { CropFrameComponent } from './crop-frame.component';
import { DrawingBoardService } from './drawing-board.service';
import type { EditedPicture } from './edited-picture';
import { EditorMode } from './editor-mode';
import { EditorSessionService } from './editor-session.service';
import { EditorStripComponent } from './editor-strip.component';
import { HandBackService } from './hand-back.service';
import { PaintBarComponent } from './paint-bar.component';
import { StickerPanelComponent } from './sticker-panel.component';

const PAINT_COLOR = 'paint_color';
/** Pixels around the bin's centre within which a dragged object is dropped into it. */
const TRASH_REACH = 35;

/** Dialog that draws on, crops and rotates pictures before they are attached. `FileService.openCropper` opens it. */
@Component({
  selector: 'image-editor',
  imports: [
    CropFrameComponent,
    EditorStripComponent,
    IconComponent,
    PaintBarComponent,
    StickerPanelComponent,
    TranslatePipe,
    ZoomPinchPanDirective,
  ],
  providers: [DrawingBoardService, EditorSessionService],
  host: { class: 'image-editor', '[class._full]': 'toggleCropFull()' },
  templateUrl: './image-editor.dialog.html',
  styleUrl: './image-editor.dialog.css',
  encapsulation: ViewEncapsulation.None,
})
export class ImageEditorModalComponent {
  readonly images = input<MediaFile[]>([]);
  readonly multiple = input(false);
  readonly onUpload = input.required<ImageEditorOptions['onUpload']>();
  readonly onCloseBtn = input<() => void>();
  readonly backupImagesMapKey = input<string>();
  /**
   * Gets copies of the pictures at each change. If it says that they were restored, the editor
   * counts as changed from the start.
   */
  readonly keeper = input<ImageEditorOptions['keeper']>();
  readonly close = input.required<() => void>();

  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly config = inject(ConfigService);
  private readonly store = inject(DataStoreService);
  private readonly handBack = inject(HandBackService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly host: HTMLElement = inject(ElementRef).nativeElement;
  protected readonly board = inject(DrawingBoardService);
  protected readonly session = inject(EditorSessionService);

  private readonly stage = viewChild.required<ElementRef<HTMLElement>>('stage');
  private readonly trash = viewChild.required<ElementRef<HTMLElement>>('trash');
  private readonly canvas = viewChild.required<ElementRef<HTMLCanvasElement>>('canvas');
  private readonly background = viewChild.required<ElementRef<HTMLCanvasElement>>('background');
  private readonly zoom = viewChild.required(ZoomPinchPanDirective);
  private readonly strip = viewChild(EditorStripComponent);

  protected readonly showPhotos = toSignal(inject(FileService).showPhotoOnCropper$);
  protected readonly toggleCropFull = signal(false);
  /** Whether the editor is hidden, while the pictures are returned to the caller. */
  protected readonly hideEditor = signal(false);
  /**
   * `pending` means that no tool is active. The three computed flags below derive from this one
   * signal, so two tools can't be on together.
   */
  private readonly editorMode = signal<EditorMode>(EditorMode.pending);
  protected readonly painting = computed(() => this.editorMode() === EditorMode.paint);
  protected readonly isCropping = computed(() => this.editorMode() === EditorMode.crop);
  protected readonly showStickers = computed(() => this.editorMode() === EditorMode.sticker);
  protected readonly paintColor = signal('#192a56');
  protected readonly brushSize = signal(4);
  protected readonly scale = computed(() => this.zoom().styles().scale);

  /**
   * Counts the files that the strip is still reading. It is undefined while there is no strip,
   * which `uploadAll` treats like zero.
   */
  private readonly reading$ = toObservable(computed(() => this.strip()?.fileInput().reading()));
  /** Resolves when all stickers that the user has picked are on the picture. */
  private addingStickers: Promise<unknown> = Promise.resolve();
  /**
   * True while the question about leaving is open, so that a second Escape or back press doesn't
   * ask it again.
   */
  private isAsking = false;

  constructor() {
    ignoreSecondTap();
    // a new photo counts only once it is saved
    const isNew = () => this.images().some(({ notDownloaded }) => notDownloaded);
    holdRestartWhile(() => isNew() || this.session.isChanged);
    // The stored colour arrives later than the first rendering may; until then, or if none is
    // stored, the default applies.
    void this.store.get(PAINT_COLOR).then((color) => color && this.paintColor.set(color));
    // before the dialog's own listener, which closes it on Escape; the user may press a key before the first rendering
    const onKey = (event: KeyboardEvent) => this.onKey(event);
    document.addEventListener('keydown', onKey, true);
    this.destroyRef.onDestroy(() => document.removeEventListener('keydown', onKey, true));
    afterNextRender(() => this.start());
    // The colour and width are read even when no brush is active, so the effect depends on them as
    // well as on the tool. Without the paint tool the board gets undefined.
    effect(() => {
      const brush = { color: this.paintColor(), width: this.brushSize() };
      this.board.setBrush(this.painting() ? brush : undefined);
    });
    effect(() => {
      const scale = this.scale();
      // Only the scale may trigger this effect, so signals that the board reads in `setZoom` must
      // not become dependencies.
      untracked(() => this.board.setZoom(scale));
    });
    closeOnBack(
      () => true,
      () => void this.stepBack(),
    );
  }

  // ── tools ──

  protected addText(): void {
    if (this.setEditorMode(EditorMode.pending)) this.board.addText();
  }

  protected toggleStickers(): void {
    this.toggle(EditorMode.sticker);
  }

  protected closeStickers(): void {
    if (this.showStickers()) this.toggleStickers();
  }

  protected togglePaintMode(): void {
    this.toggle(EditorMode.paint);
  }

  protected startCrop(): void {
    // A second tap ends cropping, and the call is refused while no picture is ready. The mode is
    // therefore checked again before the zoom is reset.
    this.toggle(EditorMode.crop);
    if (this.isCropping()) this.resetZoom();
  }

  protected addSticker(path: string): void {
    this.putToolDown();
    const adding = this.board.addSticker(path).catch((error) => {
      console.error('Error while loading sticker: ', error);
      this.alert.error(this.translate.instant('a.somethingWrong'));
    });
    // Chains the new sticker to the earlier ones, so that waiting for this one promise covers them
    // all. A failed sticker is caught above and doesn't block saving.
    this.addingStickers = Promise.all([this.addingStickers, adding]);
  }

  protected addNewNumberPicker(): void {
    this.putToolDown();
    this.board.addNewNumberPicker();
  }

  protected updatePaint(color: string): void {
    // Outside of painting, the palette recolours text and leaves the brush's colour and the stored
    // one as they are.
    if (!this.painting()) return this.board.recolorText(color);
    this.paintColor.set(color);
    void this.store.set(PAINT_COLOR, color);
  }

  protected rotateCanvas(delta: number): void {
    if (!this.setEditorMode(EditorMode.pending)) return;
    this.resetZoom();
    this.session.rotateCanvas(delta);
  }

  /** Undoes the last step. An active brush stays active. */
  protected undo(): void {
    // Setting the paint mode again looks idle, but it deselects the object and tells whether a
    // picture is ready.
    if (this.setEditorMode(this.painting() ? EditorMode.paint : EditorMode.pending)) {
      this.session.undo();
    }
  }

  // ── the strip ──

  protected addImages(files: MediaFile[]): void {
    this.session.addImages(files);
    this.session.renderThumbnails();
  }

  protected chooseImg(picture: EditedPicture): void {
    const shown = this.session.selectedImage();
    if (picture === shown) return;
    // The brush stays active from one picture to the next, while the other tools are put down.
    if (!this.painting()) this.setEditorMode(EditorMode.pending);
    // The zoom must be stored before the selection changes, as `follow` then sets the zoom of the
    // newly selected picture.
    if (shown) this.zoom().storeImageZoomedStyle(shown.file);
    this.follow(this.session.chooseImg(picture));
  }

  protected deleteImg(picture: EditedPicture): void {
    // the second tap of a double tap may come before the last delete mark is gone
    if (this.session.pictures().length < 2) return;
    this.setEditorMode(EditorMode.pending);
    // The selected picture may be another than the deleted one. Its present zoom is stored first,
    // because `follow` sets the zoom again from what is stored for the selection.
    this.zoom().storeImageZoomedStyle(this.session.selectedImage()!.file);
    this.follow(this.session.deleteImg(picture));
    this.stage().nativeElement.focus();
  }

  // ── the end ──

  /** Saves the pictures and returns them to the caller. The close icon does the same as Save. */
  protected async uploadAll(): Promise<void> {
    // `hideEditor` is set before the first wait, so a second tap on Save ends here instead of
    // saving twice.
    if (this.hideEditor() || this.board.textForEditing()) return;
    this.setEditorMode(EditorMode.pending);
    this.hideEditor.set(true);
    // what the user has just added is a part of what they save
    await this.addingStickers;
    // Goes on once the strip has no file left to read. The default value matters when the editor
    // is destroyed during the wait: the stream then completes, and without a default the promise
    // would reject.
    await firstValueFrom(this.reading$.pipe(filter((count) => !count)), { defaultValue: 0 });
    // `isOpen` is a function because the answer can change during the saving, which asks again
    // after its waits.
    const [key, isOpen] = [this.backupImagesMapKey(), () => !this.destroyRef.destroyed];
    const images = await this.handBack
      .processImagesBeforeUploading(this.session.pictures(), key, isOpen)
      .finally(() => this.hideEditor.set(false));
    // The list is empty when no picture could be rendered, or when the dialog is gone. In the
    // first case the editor is visible again by now, and the user's work is still there.
    if (!images.length) return;
    // The dialog closes even if the caller's callback throws.
    try {
      this.onUpload()(images);
      if (key?.includes('scheme')) this.onCloseBtn()?.();
    } finally {
      this.close()();
    }
  }

  private start(): void {
    const stage = this.stage().nativeElement;
    const hasCanvas = this.board.createCanvas(this.canvas().nativeElement, {
      stage,
      isOverTrash: (pointer) => this.isOverTrash(pointer),
      // While an object is held, zooming is off, so that the same fingers don't move the picture
      // too.
      holdObject: (isHeld) => this.allowZoom(!isHeld),
    });
    // Comes before the early return below, so that the spinner also ends when the editor can't
    // open.
    this.config.modalSpinner.set(false);
    if (!hasCanvas || !this.images().length) {
      console.error('image editor error: ', hasCanvas ? 'No images found' : 'No canvas');
      this.alert.error(this.translate.instant('a.somethingWrong'));
      return this.close()();
    }

    const sizes = new ResizeObserver(([{ contentRect }]) => this.session.resize(contentRect));
    sizes.observe(stage);
    this.destroyRef.onDestroy(() => sizes.disconnect());

    this.session.attach(this.background().nativeElement);
    // The observer first reports after a later layout, but the first picture needs a size now.
    this.session.resize(stage.getBoundingClientRect());
    this.session.addImages(this.images());
    // the caller has the pictures as they were given
    this.session.changed$.subscribe(() => {
      const pictures = this.session.pictures();
      // Passes on copies of all pictures, with the current drawing as `objects`, so the files
      // themselves stay unchanged until they are saved.
      this.keeper()?.keep(pictures.map(({ file, canvas }) => ({ ...file, objects: canvas })));
    });
    // A restored drawing isn't saved yet, so leaving must ask even if the user changes nothing
    // more.
    this.session.isChanged = !!this.keeper()?.isRestored;
    const shown = this.session.chooseImg(this.session.pictures()[0]);
    this.follow(shown);
    if (this.showPhotos()) void shown.then(() => this.session.renderThumbnails());
  }

  /** Restores the zoom of the picture that is being loaded. When none could be loaded, the editor closes. */
  private follow(change: Promise<void>): void {
    // `chooseImg` and `deleteImg` must have set the new selection by the time they return their
    // promise, as it is read here before the loading ends.
    this.zoom().setCurrentImageZoom(this.session.selectedImage()!.file);
    void change.then(() => this.session.pictures().length || this.leave());
  }

  /** Changes the tool and deselects the object. Returns false while there is no picture to use a tool on. */
  private setEditorMode(mode: EditorMode): boolean {
    if (!this.session.imageIsReady()) return false;
    this.board.deselect();
    this.editorMode.set(mode);
    // Must follow the change of mode, since `allowZoom` reads the mode: after a switch to paint or
    // crop, zooming stays off despite the true.
    this.allowZoom(true);
    return true;
  }

  private toggle(mode: EditorMode): void {
    this.setEditorMode(this.editorMode() === mode ? EditorMode.pending : mode);
  }

  private putToolDown(): void {
    this.setEditorMode(EditorMode.pending);
    // `onKey` hands keys to the board only when the stage is their target, so the focus goes back
    // there from the tool's button.
    this.stage().nativeElement.focus();
  }

  private allowZoom(isAllowed: boolean): void {
    this.zoom().toggleZoomPinchPan(!isAllowed || this.painting() || this.isCropping());
  }

  private resetZoom(): void {
    this.zoom().setCurrentImageZoom(this.session.selectedImage()!.file, NO_ZOOM);
  }

  private isOverTrash({ clientX, clientY }: { clientX: number; clientY: number }): boolean {
    const { x, y, width, height } = this.trash().nativeElement.getBoundingClientRect();
    // The larger of the two distances counts, which makes the reach a square. At scale 1, a
    // pointer 30 to the right and 20 below the centre has distance 30 and hits; at 40 to the right
    // it misses.
    const distance = Math.max(
      Math.abs(clientX - x - width / 2),
      Math.abs(clientY - y - height / 2),
    );
    // The reach grows with the zoom, but no further than twofold: 35 at scale 1, 52.5 at 1.5, and
    // 70 from 2 on.
    return distance <= TRASH_REACH * Math.min(this.scale(), 2);
  }

  private onKey(event: KeyboardEvent): void {
    const target = event.target as Element;
    // a question or the camera may lie over the editor
    const dialog = target.closest('dialog, [role=dialog], [role=alertdialog]');
    // Keys from another dialog are left to that dialog, and keys that compose a character are left
    // to the input method.
    if ((dialog && !dialog.contains(this.host)) || event.isComposing) return;
    const isStage = this.session.imageIsReady() && target === this.stage().nativeElement;
    const isUndo = (event.ctrlKey || event.metaKey) && !event.shiftKey && /^z$/i.test(event.key);

    // Escape works in each state, as `escape` decides what to end. The other keys are left alone
    // during saving and typing, so Ctrl+Z in a text remains the text's own. A key that nobody here
    // uses returns before it is stopped.
    if (event.key === 'Escape') void this.escape();
    else if (this.hideEditor() || this.board.isTyping) return;
    else if (isUndo) this.undo();
    else if (!isStage || !isShortcutFor(target, event) || !this.board.onKey(event)) return;
    event.preventDefault();
    event.stopPropagation();
  }

  /** Does the same as the escape key, unless the browser has left the screen, and so closed the editor. */
  private async stepBack(): Promise<void> {
    // Waits one microtask, so that a teardown in the same turn has already marked the dialog as
    // destroyed.
    await Promise.resolve();
    if (!this.destroyRef.destroyed) await this.escape();
  }

  /** Ends one thing at a time: typing, the tool or the selection, and at last the editor. */
  private async escape(): Promise<void> {
    if (this.hideEditor() || this.isAsking) return;
    if (this.board.isTyping) return this.board.exitTextEdit();
    // Putting the tool down also deselects the object, so one press ends both.
    if (this.editorMode() !== EditorMode.pending || this.board.selectedObject()) {
      return this.putToolDown();
    }
    const question = this.translate.instant('x.leaveWithoutSaving');
    if (this.session.isChanged) {
      this.isAsking = true;
      const mayLeave = await this.alert.confirm(question);
      this.isAsking = false;
      if (!mayLeave) return;
    }
    this.leave();
  }

  private leave(): void {
    this.keeper()?.giveUp();
    this.close()();
  }
}
