import { signal } from '@angular/core';
import { version } from 'fabric';
import type { MediaFile, PictureRegion, SerializedCanvas } from '../../core/media-file';
import { loadPicture } from '../../offline/files/pictures';
import {
  Drawing,
  drawingOf,
  exportFormat,
  exportSize,
  fitInto,
  isBlank,
  isWhole,
  serialize,
  viewSize,
  WHOLE,
} from './drawing';
import { renderPicture, sizeOf } from './render';
import { withTimeLimit } from './time-limit';

const THUMBNAIL = { width: 192, height: 192 };

/** A picture in the open editor. Its record isn't changed until the user saves. */
export class EditedPicture {
  drawing: Drawing;
  /** The regions before each crop, which undo goes back to; the latest last. */
  readonly crops: PictureRegion[];
  /** Data URL of a small version, because twenty photos at their full size don't fit into a phone's memory. */
  readonly thumbnail = signal('');

  constructor(readonly file: MediaFile) {
    this.drawing = drawingOf(file.objects);
    this.crops = isWhole(this.drawing.region) ? [] : [WHOLE];
  }

  get canvas(): SerializedCanvas {
    return serialize(this.drawing, version, this.file.objects?.madeOn);
  }

  /** Loads the picture. To save memory, the caller keeps it only as long as necessary. */
  load(): Promise<HTMLImageElement> {
    return withTimeLimit(loadPicture(this.file.url ?? ''));
  }

  /** Renders the edited picture as a data URL. An unchanged picture isn't compressed a second time. */
  async render(): Promise<string> {
    const { drawing, file } = this;
    const format = exportFormat(file);
    if (isBlank(drawing) && file.url?.startsWith(`data:${format.type}`)) return file.url;
    const image = await this.load();
    return renderPicture(image, drawing, exportSize(sizeOf(image), drawing), format);
  }

  /**
   * Renders the thumbnail. A picture that can't be loaded keeps its placeholder; the user is told when they choose it.
   */
  async renderThumbnail(): Promise<void> {
    try {
      const image = await this.load();
      const size = fitInto(viewSize(sizeOf(image), this.drawing), THUMBNAIL);
      this.thumbnail.set(await renderPicture(image, this.drawing, size, { type: 'image/jpeg' }));
    } catch (error) {
      console.error('Error while drawing a thumbnail: ', error);
    }
  }
}
