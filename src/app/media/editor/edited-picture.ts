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

/** A picture while the editor is open. Its record isn't touched until the user saves. */
export class EditedPicture {
  drawing: Drawing;
  /** The regions that undo goes back to, the latest last. */
  readonly crops: PictureRegion[];
  /** Small, because twenty photos at their full size don't fit into a phone's memory. */
  readonly thumbnail = signal('');

  constructor(readonly file: MediaFile) {
    this.drawing = drawingOf(file.objects);
    this.crops = isWhole(this.drawing.region) ? [] : [WHOLE];
  }

  get canvas(): SerializedCanvas {
    return serialize(this.drawing, version, this.file.objects?.madeOn);
  }

  /** The caller keeps it only as long as it needs it. */
  load(): Promise<HTMLImageElement> {
    return withTimeLimit(loadPicture(this.file.url ?? ''));
  }

  /** As a data URL. A picture that nothing was done to isn't compressed a second time. */
  async render(): Promise<string> {
    const { drawing, file } = this;
    const format = exportFormat(file);
    if (isBlank(drawing) && file.url?.startsWith(`data:${format.type}`)) return file.url;
    const image = await this.load();
    return renderPicture(image, drawing, exportSize(sizeOf(image), drawing), format);
  }

  /** A picture that can't be loaded keeps its placeholder; that is reported when it is chosen. */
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
