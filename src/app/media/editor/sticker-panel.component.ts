/*
 * Offers the number badge and the stickers as buttons, and emits the choice for the parent to
 * place. The images come from a signal shared with the loader, and use the asset's path until
 * their data URL is there.
 */
import { Component, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { loadStickers, NUMBER_STICKER, stickers, stickerUrls } from './stickers';

@Component({
  selector: 'sticker-panel',
  imports: [TranslatePipe],
  host: { class: 'editor-panel editor-stickers' },
  template: `
    <button type="button" id="ieAddNewNumberPicker" class="ibtn" (click)="pickedNumber.emit()">
      <img [src]="urls()[number] || number" [alt]="'x.stickerNumber' | translate" />
    </button>
    @for (sticker of stickers; track sticker.path) {
      <button
        type="button"
        class="ibtn"
        [id]="'ieAddSticker' + $index"
        (click)="picked.emit(sticker.path)"
      >
        <img [src]="urls()[sticker.path] || sticker.path" [alt]="sticker.name | translate" />
      </button>
    }
  `,
})
export class StickerPanelComponent {
  readonly picked = output<string>();
  readonly pickedNumber = output<void>();

  protected readonly stickers = stickers;
  protected readonly number = NUMBER_STICKER;
  /**
   * Read-only here, since only `loadStickers` fills it. Stickers that finish loading while the
   * panel is open replace their fallback by themselves.
   */
  protected readonly urls = stickerUrls.asReadonly();

  constructor() {
    void loadStickers(); // those that were missed so far
  }
}

// The editor's code is fetched in idle time, and the stickers with it.
void loadStickers();
