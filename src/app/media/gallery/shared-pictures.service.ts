import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { fetchBytes } from '../../core/bytes';
import { formatDate } from '../../core/dates';
import { getActualFileName } from '../../core/files';
import { digestOfBytes } from '../../offline/files/held-files.service';
import type { Read, SharedRecord } from '../../offline/merge/shared-record';
import type { Clash } from '../../offline/merge/three-way';
import type { Payload } from '../../offline/offline-request';
import type { Call } from '../../offline/temporary-ids';
import { ConfigService } from '../../signin/config.service';
import { drawingOf, type PaintRecord } from '../editor/editor-image.service';

/** A picture on the server, as it was when the user began to draw on it. */
export interface SeenPicture extends Payload {
  /** Path of the picture on the server. */
  file: string;
  /** Digest of the picture's drawing; "" when it isn't known. */
  drawing: string;
  /** Digest of the picture itself, for when the server couldn't be asked for the drawing. */
  madeOn?: string;
  /** Time of the last edit. */
  changed?: string | null;
}

/**
 * Detects that a colleague has drawn on the same picture. Two drawings can't be merged, so the user decides whether the
 * later one counts.
 */
@Service()
export class SharedPictures implements SharedRecord {
  private readonly config = inject(ConfigService);
  private readonly translate = inject(TranslateService);

  readonly kind = 'decision';
  readonly shape = { fixed: ['file', 'madeOn', 'changed'] };

  async read(_: Call, read: Read, seen: Payload[]): Promise<Payload | undefined> {
    const [{ file }] = seen as SeenPicture[];
    const { data } = await read<{ data?: PaintRecord }>('/paint/source', { file });
    if (!data) return undefined;
    const now = { file, drawing: drawingOf(data.paint_source_data), changed: data.updated_at };
    const isKnown = (seen as SeenPicture[]).some(({ drawing }) => drawing === now.drawing);
    return isKnown || (await this.isStill(seen[0] as SeenPicture, data)) ? seen[0] : now;
  }

  describe({ mine, theirs }: Clash) {
    const timeOf = (version?: Payload) => formatDate(this.config, (version as SeenPicture).changed);
    const name = getActualFileName((theirs as SeenPicture).file);
    const outcome = this.translate.instant('x.yoursWouldReplaceIt');
    return { name, mine: timeOf(mine), theirs: `${timeOf(theirs)}, ${outcome}` };
  }

  /** Whether the server still has the picture that was opened without network. */
  private async isStill({ madeOn }: SeenPicture, now: PaintRecord): Promise<boolean> {
    if (!madeOn) return false;
    if (!now.paint_source_path) return true; // nobody has ever edited it
    return madeOn === (await digestOfBytes(await fetchBytes(this.config.url() + now.paint_path)));
  }
}
