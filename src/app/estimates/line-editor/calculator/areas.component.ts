/*
 * Shows the areas of a line in a fold and lets the user type their cost and size or, with a
 * connection, measure them on a map. What is shown comes from `live()`, while changes are made to
 * `line()` and end in the inherited `change`. Typed values are written into the area's record;
 * adding and deleting replace the list. The map and the question before deleting answer later, so
 * both read the line again when the answer comes.
 */
import { Component, inject } from '@angular/core';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../../core/alert/alert.service';
import { ModalService } from '../../../core/modal/modal.service';
import { IconComponent } from '../../../core/ui/icon.component';
import { MoneyMaskDirective } from '../../../formengine/controls/money/money-mask.directive';
import type { LatLng } from '../../../maps/map-marker';
import { ConfigService } from '../../../company/config.service';
import type { ServiceModel } from '../../../company/models/service.model';
import { LinePart } from '../line-part.base';
import { FoldComponent } from './fold.component';

/**
 * Taken from the service model, so that it follows the model's own list of areas.
 */
type Area = ServiceModel['areas'][number];

/** The line's areas: pieces of ground that are paid by their size, which can be measured on the map. */
@Component({
  selector: 'line-areas',
  imports: [FoldComponent, IconComponent, MoneyMaskDirective, TranslatePipe],
  template: `@let areas = live().areas;
    <line-fold
      #fold
      id="servAreas"
      [title]="'e.area' | translate"
      [count]="areas.length"
      [amount]="live().totalForAreas"
    >
      @if (fold.isOpen()) {
        @for (area of areas; track area) {
          <div class="line-entry">
            <label class="form-label">
              <span>{{ 's.cost' | translate }}</span>
              <input
                [id]="'areaCost' + $index"
                [amount]="area.cost"
                (amountChange)="edit(area, { cost: $event ?? 0 })"
              />
            </label>
            <div class="form-label">
              @let unit = ' (' + (area.measure || config.unitOfMeasurement()) + ')';
              @if (config.online()) {
                <button type="button" class="link-btn" (click)="measure($index)">
                  {{ ('e.areaSize' | translate) + unit }}
                </button>
              } @else {
                <span>{{ ('e.areaSize' | translate) + unit }}</span>
              }
              <input
                [id]="'areaSize' + $index"
                [attr.aria-label]="('e.areaSize' | translate) + unit"
                [currencyMask]="sizeFormat"
                [amount]="area.size"
                (amountChange)="edit(area, { size: $event ?? 0 })"
              />
            </div>
            <button
              type="button"
              class="ibtn _danger"
              [attr.aria-label]="('c.delete' | translate) + ': ' + ($index + 1)"
              (click)="deleteArea($index)"
            >
              <app-icon name="trash" />
            </button>
          </div>
        }
        <button type="button" class="btn _light" (click)="addNewArea()">
          {{ 'e.addArea' | translate }}
        </button>
      }
    </line-fold>`,
})
export class AreasComponent extends LinePart {
  private readonly alert = inject(AlertService);
  private readonly modal = inject(ModalService);
  private readonly translate = inject(TranslateService);
  protected readonly config = inject(ConfigService);

  /**
   * The size isn't money, so its field gets a format with an empty prefix and suffix, while the
   * cost field sets no format of its own.
   */
  protected readonly sizeFormat = { prefix: '', suffix: '' };

  /**
   * Writes into the record and then reports the change, in this order, so that `change` finds the
   * new values on the line. The template passes 0 for an emptied field. The map uses this method
   * too, with the size and the points together.
   */
  protected edit(area: Area, changes: Partial<Area>): void {
    Object.assign(area, changes);
    this.change();
  }

  /** Adds an area. It keeps its unit of measurement, whatever the company's is later. */
  protected addNewArea(): void {
    const area = { cost: 0, size: 0, measure: this.config.unitOfMeasurement(), points: [] };
    // Builds a new list with the area at its end. The area has no points until it is measured, and
    // cost and size start at 0.
    this.change({ areas: [...this.line().areas, area] });
  }

  /** Measures an area, found by its index: the server's draft may replace the records while the map is open. */
  protected measure(place: number): void {
    // Without an open estimate or a lead both coordinates are undefined, which the dialog's data
    // below turns into -1.
    const { latitude, longitude } = this.estimates.estimate()?.lead ?? {};
    // The map gets numbers in any case: '43.5' becomes 43.5, while a missing, unreadable or zero
    // coordinate becomes -1. The points of an earlier measurement go along with them.
    this.modal.show({
      component: 'areaMap',
      class: '_area-modal _with-map',
      points: this.line().areas[place].points as LatLng[],
      latitude: Number(latitude) || -1,
      longitude: Number(longitude) || -1,
      // Looks the area up at the time of the answer instead of keeping the record from the
      // opening. If the list has become shorter and has nothing at this index, the measurement is
      // dropped.
      setAreaSize: (size: number, points: unknown[]) => {
        const area = this.line().areas[place];
        if (area) this.edit(area, { size, points });
      },
    });
  }

  protected async deleteArea(place: number): Promise<void> {
    this.alert.destroy();
    if (!(await this.alert.confirm(this.translate.instant('a.deleteArea'), { class: '_danger' })))
      return;
    // Reads the line after the user has confirmed, so the filter works on the list of that moment.
    // Index 1 of three areas leaves the first and the third.
    this.change({ areas: this.line().areas.filter((_, index) => index !== place) });
  }
}
