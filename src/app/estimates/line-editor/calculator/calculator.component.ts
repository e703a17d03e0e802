import { Component, DestroyRef, inject, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';
import { IconComponent } from '../../../core/ui/icon.component';
import { MoneyMaskDirective } from '../../../formengine/controls/money/money-mask.directive';
import { ServiceCatalogService } from '../../../signin/catalogue/service-catalog.service';
import { ConfigService } from '../../../signin/config.service';
import { MoneyPipe } from '../../../signin/format/money.pipe';
import type { EquipmentSet } from '../../../signin/models/service-equipment';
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

  /** The suggested price is the line's price now. */
  readonly used = output();

  protected readonly hoursFormat = { prefix: '', suffix: '' };
  private typedTravel = 0;

  constructor() {
    super();
    // the field may go with the focus in it
    inject(DestroyRef).onDestroy(() => this.estimates.isMHRFocused.set(false));
  }

  /** A travel time that the user has typed outlasts hours that are deleted and typed anew. */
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

  /** The markup follows. */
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

  /** The same crew may be there several times. */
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
