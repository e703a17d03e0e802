import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { fetchBytes } from '../../core/bytes';
import { formatDate } from '../../core/dates';
import { getActualFileName } from '../../core/files';
import { digestOfBytes } from '../../offline/files/held-files.service';
import type { ClashText, Read, SharedRecord } from '../../offline/merge/shared-record';
import type { Clash } from '../../offline/merge/three-way';
import type { Payload } from '../../offline/queue/offline-request';
import type { Call } from '../../offline/queue/temporary-ids';
import { ConfigService } from '../../company/config.service';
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
  protected readonly config = inject(ConfigService);
  protected readonly translate = inject(TranslateService);

  readonly kind = 'decision';
  readonly shape = { fixed: ['file', 'madeOn', 'changed'] };

  async read(_: Call, read: Read, seen: Payload[]): Promise<Payload | undefined> {
    const versions = seen as SeenPicture[];
    const [{ file }] = versions;
    const { data } = await read<{ data?: PaintRecord }>('/paint/source', { file });
    if (!data) return undefined;
    const now = { file, drawing: drawingOf(data.paint_source_data), changed: data.updated_at };
    const isKnown = versions.some(({ drawing }) => drawing === now.drawing);
    return isKnown || (await this.isStill(versions, data)) ? seen[0] : now;
  }

  describe({ mine, theirs }: Clash): ClashText {
    const outcome = this.translate.instant('x.yoursWouldReplaceIt');
    const now = `${this.timeOf(theirs)}, ${outcome}`;
    return { name: this.nameOf(theirs), mine: this.timeOf(mine), theirs: now };
  }

  protected timeOf = (version?: Payload) =>
    formatDate(this.config, (version as SeenPicture).changed);

  protected nameOf = (version?: Payload) => getActualFileName((version as SeenPicture).file);

  /** Whether the server still has a picture of which the device knows only the bytes. */
  private async isStill(versions: SeenPicture[], now: PaintRecord): Promise<boolean> {
    const known = versions.flatMap(({ madeOn }) => madeOn ?? []);
    if (!known.length) return false;
    if (!now.paint_source_path) return true; // nobody has ever edited it
    const bytes = await fetchBytes(this.config.url() + now.paint_path);
    return known.includes(await digestOfBytes(bytes));
  }
}

/** Asks before a picture is deleted on which somebody has drawn since the user saw it. */
@Service()
export class SharedPictureDeletion extends SharedPictures {
  override describe({ theirs }: Clash): ClashText {
    const drawn = this.translate.instant('x.drawnOnSince');
    return {
      name: `${this.nameOf(theirs)}: ${drawn}, ${this.timeOf(theirs)}`,
      mine: '',
      theirs: '',
    };
  }
}
