import { Component, DestroyRef, inject, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../../core/ui/icon.component';
import { MoneyMaskDirective } from '../../../formengine/controls/money/money-mask.directive';
import { ServiceCatalogService } from '../../../company/catalogue/service-catalog.service';
import { ConfigService } from '../../../company/config.service';
import { MoneyPipe } from '../../../company/format/money.pipe';
import type { EquipmentSet } from '../../../company/models/service-equipment';
import { ServiceEquipmentsComponent } from '../equipment/service-equipments.component';
import { LinePart } from '../line-part.base';
import { AddonsComponent } from './addons.component';
import { AreasComponent } from './areas.component';
import { CostsComponent } from './costs.component';
import { FoldComponent } from './fold.component';

/** Prices a service from the work that it takes. */
@Component({
  selector: 'line-calculator',
  imports: [
    AddonsComponent,
    AreasComponent,
    CostsComponent,
    FoldComponent,
    IconComponent,
    MoneyMaskDirective,
    MoneyPipe,
    ServiceEquipmentsComponent,
    TranslatePipe,
  ],
  templateUrl: './calculator.component.html',
  host: { '(focusout)': 'estimates.isMHRFocused.set(false)' },
})
export class CalculatorComponent extends LinePart {
  protected readonly config = inject(ConfigService);
  protected readonly catalogue = inject(ServiceCatalogService);

  /** The markup that the line had when its editor was opened. */
  readonly defaultMarkup = input(0);

  /** Emits when the user has taken the suggested price for the line. */
  readonly used = output();

  protected readonly hoursFormat = { prefix: '', suffix: '' };
  private typedTravel = 0;

  constructor() {
    super();
    // the field may disappear while it has the focus
    inject(DestroyRef).onDestroy(() => this.estimates.isMHRFocused.set(false));
  }

  /** Sets the line's hours. A travel time that the user has typed outlasts hours that are deleted and typed anew. */
  protected changeHours(hours: number | null): void {
    const line = this.line();
    if (!hours && line.travelLock && line.travelTime) {
      this.typedTravel = line.travelTime;
      line.travelLock = false;
    } else if (hours && this.typedTravel) {
      Object.assign(line, { travelTime: this.typedTravel, travelLock: true });
      this.typedTravel = 0;
    }
    line.time = hours ?? 0;
    this.estimates.calculateTravelTime(line);
    this.change();
  }

  /** Sets the price of a man-hour, from which the markup follows. */
  protected calculateMhr(rate: number | null): void {
    this.change({ mhr: rate ?? 0 }, true);
  }

  protected use(): void {
    this.change({ price: this.line().suggested });
    this.estimates.calculateEstimate();
    this.used.emit();
  }

  protected addCrew(id: number): void {
    this.change({ crewIds: [...(this.line().crewIds ?? []), id] });
  }

  /** Removes a crew by its index, as the same crew may be there several times. */
  protected removeCrew(place: number): void {
    this.change({ crewIds: this.line().crewIds.filter((_, index) => index !== place) });
  }

  protected addEquipment(): void {
    this.change({ equipments: [...(this.line().equipments ?? []), {}] });
  }

  protected removeEquipment(set: EquipmentSet): void {
    this.change({ equipments: this.line().equipments.filter((other) => other !== set) });
  }

  protected clearCalculation(): void {
    this.typedTravel = 0;
    this.change({
      time: 0,
      travelTime: 0,
      travelLock: false,
      price: 0,
      mhr: 0,
      markup: this.defaultMarkup(),
      overheadRate: this.config.overheadRate(),
      crewIds: [],
      equipments: [],
      areas: [],
      addons: [],
      expenses: [],
    });
  }
}
