/*
 * Lets the user pick a colour and, while painting, the width of the brush. The parent owns the
 * current colour: a pick is only emitted, and the pressed mark follows when the parent passes the
 * new colour back in. The width is a two-way binding that changes while the slider moves.
 */
import { Component, input, model, output, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../core/ui/icon.component';

/**
 * The swatches appear in this order. A colour must be written exactly as the parent passes it,
 * lower case included, because the pressed mark compares the strings.
 */
const colors = Object.entries({
  '#2f3640': 'x.colorBlack',
  '#f5f6fa': 'x.colorWhite',
  '#e1b12c': 'x.colorYellow',
  '#0097e6': 'x.colorBlue',
  '#c23616': 'x.colorRed',
  '#8c7ae6': 'x.colorPurple',
  '#44bd32': 'x.colorGreen',
  '#718093': 'x.colorGrey',
  '#192a56': 'x.colorNavy',
});

/** The palette for the brush or the selected text, and the brush's width. */
@Component({
  selector: 'paint-bar',
  imports: [IconComponent, TranslatePipe],
  host: { class: 'editor-paint' },
  template: `
    <!-- a press on a colour leaves the focus in the text that is being typed -->
    <button
      #toggle
      type="button"
      id="ieIsShowPalette"
      class="ibtn"
      [attr.aria-expanded]="isShowPalette()"
      [attr.aria-label]="'c.color' | translate"
      (mousedown)="$event.preventDefault()"
      (click)="isShowPalette.set(!isShowPalette())"
    >
      <app-icon [name]="isShowPalette() ? 'x' : 'palette'" />
    </button>
    @if (isShowPalette()) {
      <div class="editor-panel editor-colors">
        @for (swatch of colors; track swatch[0]) {
          <button
            type="button"
            id="ieUpdatePaint"
            [style.--paint]="swatch[0]"
            [attr.aria-pressed]="swatch[0] === color()"
            [attr.aria-label]="swatch[1] | translate"
            (mousedown)="$event.preventDefault()"
            (click)="pick(swatch[0], $event, toggle)"
          ></button>
        }
      </div>
    }
    @if (painting()) {
      <input
        #slider
        id="ieBrushSize"
        type="range"
        min="1"
        max="30"
        [value]="brushSize()"
        [style.--paint]="color()"
        [attr.aria-label]="'x.brushSize' | translate"
        (input)="brushSize.set(slider.valueAsNumber)"
      />
      <span class="editor-nib" [style.--paint]="color()" [style.--nib.px]="brushSize()"></span>
    }
  `,
})
export class PaintBarComponent {
  readonly painting = input.required<boolean>();
  readonly color = input<string>();
  readonly brushSize = model.required<number>();
  readonly picked = output<string>();

  protected readonly colors = colors;
  protected readonly isShowPalette = signal(false);

  protected pick(color: string, { target }: Event, toggle: HTMLElement): void {
    // A swatch picked by keyboard has the focus and vanishes with the palette, so the focus moves
    // to the toggle first. After a mouse press the focus never left the text, and it must stay
    // there.
    if (target === document.activeElement) toggle.focus();
    this.isShowPalette.set(false);
    this.picked.emit(color);
  }
}
