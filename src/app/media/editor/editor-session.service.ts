import { computed, DestroyRef, inject, Injectable, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { Subject } from 'rxjs';
import { AlertService } from '../../core/alert/alert.service';
import type { MediaFile, PictureRegion } from '../../core/media-file';
import { FileService } from '../../offline/files/file.service';
import { fitWithin, Size } from '../../offline/files/pictures';
import { cropRegion, Drawing, exportSize, fitInto, normalizeAngle, viewSize } from './drawing';
import { DrawingBoardService } from './drawing-board.service';
import { EditedPicture } from './edited-picture';
import { drawBackground, rebuildObjects, sizeOf } from './render';

/** Largest length of the shown picture's longer side in pixels: enough to zoom into. */
const LARGEST_BACKGROUND = 2560;

/** The pictures of an open editor: which one is shown and how large, and its crops and rotations. */
@Injectable()
export class EditorSessionService {
  private readonly alert = inject(AlertService);
  private readonly translate = inject(TranslateService);
  private readonly canvasElements$ = inject(FileService).fabricElements$;
  private readonly board = inject(DrawingBoardService);
  private readonly destroyRef = inject(DestroyRef);

  readonly pictures = signal<EditedPicture[]>([]);
  readonly selectedImage = signal<EditedPicture | undefined>(undefined);
  /** The selected picture, once it is on the screen. Only this one is kept decoded, to save memory. */
  private readonly backImage = signal<HTMLImageElement | undefined>(undefined);
  readonly imageIsReady = computed(() => !!this.backImage());
  /** Size of the selected picture on the screen, before zooming. */
  readonly size = signal<Size>({ width: 0, height: 0 });
  readonly hasObjects = signal(false);
  /** Whether the user would lose changes by leaving without saving. */
  isChanged = false;
  /** Emits when the user has changed a picture, or added or removed one. */
  readonly changed$ = new Subject<void>();

  private background!: HTMLCanvasElement;
  private room: Size = { width: 1, height: 1 };
  private choices = 0;
  private thumbnails = Promise.resolve();

  constructor() {
    this.board.changed$.subscribe(() => this.saveImg());
    this.destroyRef.onDestroy(() => {
      this.choices++;
      this.canvasElements$.next({});
      if (this.background) this.background.width = 0;
    });
  }

  attach(background: HTMLCanvasElement): void {
    this.background = background;
  }

  /** Adds pictures to the editor, but none whose `uuid` is there already. */
  addImages(files: MediaFile[]): void {
    for (const file of files) {
      if (this.pictures().some((picture) => picture.file.uuid === file.uuid)) continue;
      this.pictures.update((pictures) => [...pictures, new EditedPicture(file)]);
    }
    this.changed$.next();
  }

  /** Renders the missing thumbnails one after the other, because a phone has little memory. */
  renderThumbnails(pictures = this.pictures().filter(({ thumbnail }) => !thumbnail())): void {
    for (const picture of pictures) {
      this.thumbnails = this.thumbnails.then(() =>
        this.destroyRef.destroyed ? undefined : picture.renderThumbnail(),
      );
    }
  }

  /** Shows a picture; the latest call wins. A picture that can't be loaded is reported and removed. */
  async chooseImg(picture: EditedPicture): Promise<void> {
    const [choice, before] = [++this.choices, this.selectedImage()];
    this.board.deselect();
    if (before?.thumbnail()) this.renderThumbnails([before]);
    this.backImage.set(undefined);
    this.selectedImage.set(picture);
    try {
      const image = await picture.load();
      const objects = await rebuildObjects(picture.drawing.objects);
      if (choice !== this.choices) return;
      this.board.show(objects, picture.drawing.width, this.layOut(image, picture.drawing));
      this.backImage.set(image);
      this.stringifyImage();
    } catch (error) {
      if (choice !== this.choices) return;
      console.error('Error while cropper init: ', error);
      this.alert.error(`${this.translate.instant('x.fileUnreadable')} ${picture.file.name}`);
      await this.deleteImg(picture);
    }
  }

  async deleteImg(picture: EditedPicture): Promise<void> {
    const place = this.pictures().indexOf(picture);
    this.pictures.update((pictures) => pictures.filter((other) => other !== picture));
    this.changed$.next();
    const next = this.pictures().at(Math.max(0, place - 1));
    if (next && picture === this.selectedImage()) await this.chooseImg(next);
  }

  /** Adapts the shown picture to the room that the stage has now. */
  resize(room: Size): void {
    if (room.width < 1 || room.height < 1) return;
    this.room = room;
    const [image, picture] = [this.backImage(), this.selectedImage()];
    if (!image || !picture) return;
    this.size.set(fitInto(viewSize(sizeOf(image), picture.drawing), room));
    this.board.resize(this.size());
    this.stringifyImage();
  }

  /** Rotates the picture and its drawing by a quarter turn, clockwise for a positive `delta`. */
  rotateCanvas(delta: number): void {
    const deg = normalizeAngle(this.selectedImage()!.drawing.deg + delta);
    this.board.turn(delta, this.change({ deg }));
    this.saveImg();
  }

  /** Crops the picture to `frame`, in fractions of what is shown. The drawing is lost. */
  crop(frame: PictureRegion): void {
    const { drawing, crops } = this.selectedImage()!;
    crops.push(drawing.region);
    this.showRegion(cropRegion(drawing, frame));
  }

  /** Removes the top object, or undoes the last crop if there is none. */
  undo(): void {
    const region = !this.board.undo() && this.selectedImage()!.crops.pop();
    if (region) this.showRegion(region);
  }

  private showRegion(region: PictureRegion): void {
    this.board.show([], 0, this.change({ region }));
    this.saveImg();
  }

  private change(change: Partial<Drawing>): Size {
    const picture = this.selectedImage()!;
    const drawing = { ...picture.drawing, ...change };
    const size = this.layOut(this.backImage()!, drawing);
    picture.drawing = drawing;
    return size;
  }

  /** Draws the picture under the canvas, and returns its size on the screen. */
  private layOut(image: HTMLImageElement, drawing: Drawing): Size {
    const pixels = fitWithin(exportSize(sizeOf(image), drawing), LARGEST_BACKGROUND);
    drawBackground(this.background, image, drawing, pixels);
    this.size.set(fitInto(viewSize(sizeOf(image), drawing), this.room));
    return this.size();
  }

  private saveImg(): void {
    this.isChanged = true;
    this.stringifyImage();
    this.changed$.next();
  }

  /** Copies the canvas's objects into the picture's drawing at once, so that Save never misses one. */
  private stringifyImage(): void {
    const picture = this.selectedImage();
    if (!picture || !this.imageIsReady()) return;
    picture.drawing = { ...picture.drawing, ...this.board.getSerializedObjects() };
    this.hasObjects.set(picture.drawing.objects.length > 0);
    this.canvasElements$.next(picture.canvas);
  }
}
