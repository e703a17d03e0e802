/*
 * Unfolds the lines of an estimate one by one, so that a client can read what they are about to
 * sign. A tap on a row goes through `toggle` into the `opened` set, and the template reads that
 * set to decide which details to build. A bundle's parts are shown by the same component inside
 * the open row. That inner copy has a set of its own, which is lost when the outer row folds, so
 * its rows start folded again.
 */
import { Component, inject, input, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { writeQuantity } from '../../clients/projects/lines/line-texts';
import { ColonPipe } from '../../core/ui/colon.pipe';
import { IconComponent } from '../../core/ui/icon.component';
import { EditFontPipe } from '../../formengine/controls/textarea/edit-font.pipe';
import { PhotosComponent } from '../../media/photos/photos.component';
import { ConfigService } from '../../company/config.service';
import { MoneyPipe } from '../../company/format/money.pipe';
import type { ServiceModel } from '../../company/models/service.model';
import { onlyToRead, uncountedAs } from './sign-rules';

/** The lines that the client accepts, as rows that unfold; the caller puts them into a card. */
@Component({
  selector: 'estimate-sign-items',
  imports: [ColonPipe, EditFontPipe, IconComponent, MoneyPipe, PhotosComponent, TranslatePipe],
  template: `
    @for (line of items(); track line) {
      @let isOpen = opened().has(line);
      <div class="line">
        <button type="button" class="row" [attr.aria-expanded]="isOpen" (click)="toggle(line)">
          <span class="row-text">
            <span>
              @if (line.TI?.title) {
                <bdi>{{ line.TI?.title }}</bdi>, {{ 'c.priority' | translate | colon }}
                {{ line.TI?.priority }}
              } @else {
                <bdi>{{ line.name }}</bdi>
              }
              @if (line.type === 'product') {
                ({{ quantityOf(line) }})
              }
            </span>
            @if (uncountedAs(line); as reason) {
              <span>{{ reason | translate }}</span>
            }
          </span>
          <b class="num" dir="ltr" [class.muted]="uncountedAs(line)">{{ line.price | money }}</b>
          <app-icon [name]="isOpen ? 'chevron-up' : 'chevron-down'" />
        </button>
        @if (isOpen) {
          <div class="line-in">
            @if (line.description) {
              <p dir="auto" [innerHTML]="line.description | editFont"></p>
            } @else {
              <p class="muted">{{ 'c.notAdded' | translate }}</p>
            }
            @if (line.isViewInPdf && line.items?.length) {
              <div class="sign-bundle"><estimate-sign-items [items]="line.items ?? []" /></div>
            }
            @if (line.files.length) {
              <photos [photos]="line.files" [galleryActions]="onlyToRead" />
            }
          </div>
        }
      </div>
    }
  `,
})
export class EstimateSignItemsComponent {
  private readonly config = inject(ConfigService);

  readonly items = input.required<ServiceModel[]>();

  /**
   * Holds the line objects themselves, not their ids. When the caller passes new objects for the
   * same lines, these show as folded.
   */
  protected readonly opened = signal<ReadonlySet<ServiceModel>>(new Set());
  /**
   * The template reaches just the members of its class, so the imported rules are repeated here as
   * fields.
   */
  protected readonly onlyToRead = onlyToRead;
  protected readonly uncountedAs = uncountedAs;

  /**
   * Works on a copy, since a signal that is given the same Set again would see no change and the
   * row would stay as it was.
   */
  protected toggle(line: ServiceModel): void {
    const opened = new Set(this.opened());
    // `delete` returns false for a line that wasn't in the set, which is the case in which it has
    // to be opened.
    if (!opened.delete(line)) opened.add(line);
    this.opened.set(opened);
  }

  protected quantityOf({ quantity }: ServiceModel): string {
    return writeQuantity(quantity, this.config.currency().separator);
  }
}
